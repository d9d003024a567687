import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { onTestFinished } from 'vitest';
import { isAppThemeMode } from '../../shared/themes';
import { LocaleProvider, loadLocale } from '../i18n';
import { Questions } from '../session/questions';
import { ThemeProvider } from '../ui/theme/ThemeProvider';
import { ToastProvider } from '../ui/toasts';

// jsdom has no layout and no system theme, so the functions for them are mocked.
Object.assign(globalThis, {
  IS_REACT_ACT_ENVIRONMENT: true,
  ResizeObserver: class {
    observe() {}
    disconnect() {}
  },
  matchMedia: () => ({ matches: false, addEventListener() {}, removeEventListener() {} }),
});
Object.assign(Range.prototype, { getClientRects: () => [], getBoundingClientRect: () => new DOMRect() });

await loadLocale('el');

let root: Root | null = null;

const clear = async () => {
  await act(async () => root?.unmount());
  document.body.replaceChildren();
};

/** Renders a view within the application's providers. It is unmounted when the test ends. */
export async function drawPage(view: ReactNode): Promise<void> {
  await clear();
  onTestFinished(clear);
  root = createRoot(document.body.appendChild(document.createElement('div')));
  await redraw(view);
}

/** Renders the same view again, with other properties. */
export const redraw = (view: ReactNode): Promise<void> =>
  act(async () =>
    root?.render(
      <LocaleProvider>
        <ToastProvider>
          <Questions />
          <ThemeProvider isSelectable={isAppThemeMode}>{view}</ThemeProvider>
        </ToastProvider>
      </LocaleProvider>,
    ),
  );

const nameOf = (element: Element) => element.getAttribute('aria-label') ?? element.textContent?.trim();

/** The button, tab or menu item of this name. */
export function button(name: string): HTMLButtonElement {
  const found = [...document.querySelectorAll('button')].find((element) => nameOf(element) === name);
  if (!found) throw new Error(`There is no button "${name}".`);
  return found;
}

/** The text field, select or checkbox with this label. */
export function field(label: string): HTMLInputElement {
  const labels = [...document.querySelectorAll('label')];
  const named = labels.find((element) => nameOf(element) === label)?.control;
  const found = named ?? document.querySelector(`[aria-label="${label}"]`);
  if (!found) throw new Error(`There is no field "${label}".`);
  return found as HTMLInputElement;
}

export const click = (element: HTMLElement): Promise<void> =>
  act(async () => {
    element.focus();
    element.click();
  });

/** Clicks a button of the open confirmation dialog, and returns the dialog's text. */
export async function answerQuestion(isAgreed: boolean): Promise<string | null> {
  const dialog = [...document.querySelectorAll('[role="dialog"]')].at(-1);
  const [cancel, agree] = dialog?.querySelectorAll('button') ?? [];
  if (!dialog || !cancel || !agree) throw new Error('Nothing is asked.');
  await click(isAgreed ? agree : cancel);
  return dialog.querySelector('p')?.textContent ?? null;
}

/** Types a text into a field, or selects an option. */
export const enter = (element: HTMLElement, text: string): Promise<void> =>
  act(async () => {
    // Not `element.value = text`: React replaces that setter, and would then ignore the event below.
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(element), 'value')?.set?.call(element, text);
    element.dispatchEvent(new Event(element.tagName === 'SELECT' ? 'change' : 'input', { bubbles: true }));
  });

/** Presses a key on the focused element. */
export const press = (key: string, modifiers: KeyboardEventInit = {}): Promise<void> =>
  act(async () => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...modifiers });
    (document.activeElement ?? document.body).dispatchEvent(event);
  });
