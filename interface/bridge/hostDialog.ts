import type { HostDialog, HostDialogResult } from './shell';

// The host's dialogs have their own styles, because they also show before the interface's stylesheet loads.
const styles = `
  ::backdrop { background: rgb(7 8 13 / .72); }
  dialog { box-sizing: border-box; width: min(440px, calc(100vw - 32px)); padding: 24px; border-radius: 14px;
    font: 14px/1.45 Inter, system-ui, sans-serif;
    color: rgb(var(--slate-300, 203 213 225)); background: rgb(var(--ink-800, 21 25 37));
    border: 1px solid rgb(var(--color-white, 255 255 255) / .16); }
  h1 { margin: 0 0 12px; font-size: 20px; color: rgb(var(--slate-100, 241 245 249)); }
  p { margin: 0 0 12px; white-space: pre-line; overflow-wrap: anywhere; }
  input { box-sizing: border-box; width: 100%; height: 32px; padding: 0 8px; border-radius: 6px; font: inherit;
    color: rgb(var(--slate-100, 241 245 249)); background: rgb(var(--ink-950, 7 8 13));
    border: 1px solid rgb(var(--color-white, 255 255 255) / .16); }
  div { display: flex; flex-wrap: wrap; justify-content: end; gap: 8px; margin-top: 24px; }
  button { min-height: 40px; padding: 0 12px; border-radius: 6px; font: inherit; color: inherit; cursor: pointer;
    background: none; border: 1px solid rgb(var(--color-white, 255 255 255) / .16); }
  button:hover { background: rgb(var(--color-white, 255 255 255) / .05); }
  :focus-visible { outline: 2px solid rgb(var(--aurora-400, 167 139 250)); outline-offset: 2px; }
`;

function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  text = '',
): HTMLElementTagNameMap[Name] {
  const made = document.createElement(name);
  made.textContent = text;
  return made;
}

/** Shows a dialog of the host over the page. Escape counts as the cancel button. */
export function showHostDialog(options: HostDialog): Promise<HostDialogResult> {
  return new Promise((resolve) => {
    const host = element('div');
    const root = host.attachShadow({ mode: 'open' });
    const dialog = element('dialog');
    dialog.role = 'alertdialog';
    dialog.ariaLabel = options.title;
    const form = element('form');
    dialog.append(form);
    form.append(element('h1', options.title));
    if (options.message !== options.title) form.append(element('p', options.message));
    if (options.detail) form.append(element('p', options.detail));

    const path = element('input');
    path.value = options.path ?? '';
    path.ariaLabel = options.message;
    if (options.path !== undefined) form.append(path);

    const close = (button: number) => {
      dialog.close(); // also returns the focus to the page
      host.remove();
      resolve({ button, path: path.value });
    };
    const row = element('div');
    const buttons = options.buttons.map((label, index) => {
      const button = element('button', label);
      button.type = 'button';
      button.addEventListener('click', () => close(index));
      return button;
    });
    row.append(...buttons);
    form.append(row);
    form.addEventListener('submit', (event) => {
      event.preventDefault();
      close(options.defaultButton);
    });
    dialog.addEventListener('cancel', () => close(options.cancelButton));
    host.addEventListener('keydown', (event) => event.stopPropagation()); // keys must not reach the page's shortcuts
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(styles);
    root.adoptedStyleSheets = [sheet];
    root.append(dialog);
    document.documentElement.append(host);
    dialog.showModal();
    (options.path === undefined ? buttons[options.defaultButton] : path)?.focus();
  });
}
