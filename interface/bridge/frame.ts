import { swallowBrowserKeys } from './browserKeys';
import { sendRequest } from './requests';
import type { ShellSettings } from './shell';

const isEditable = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement);

function openOutside(address: string): void {
  sendRequest('shell:open-window', [address]).catch(() => {});
}

/** Links, `window.open` and dropped files could open a second browser window or replace the page. */
function keepOneWindow(): void {
  for (const type of ['click', 'auxclick'] as const)
    addEventListener(
      type,
      (event) => {
        const link = event
          .composedPath()
          .find((node) => node instanceof HTMLAnchorElement && node.hasAttribute('href'));
        if (!(link instanceof HTMLAnchorElement) || event.button === 2) return;
        if (link.isContentEditable) return; // in the editor, a click on a link sets the caret
        const isOwn =
          link.origin === location.origin || link.protocol === 'blob:' || link.protocol === 'data:';
        if (isOwn && (link.hasAttribute('download') || link.getAttribute('href')?.startsWith('#'))) return;
        event.preventDefault();
        if (!isOwn) openOutside(link.href);
      },
      true,
    );
  window.open = (address) => {
    if (address) openOutside(String(address));
    return null;
  };
  for (const type of ['dragover', 'drop'] as const)
    addEventListener(type, (event) => {
      const isText = !event.dataTransfer?.types.includes('Files') && event.composedPath().some(isEditable);
      if (!isText) event.preventDefault();
    });
}

/** The browser's context menu is kept in editable fields, where it corrects spelling. Elsewhere it offers "Reload". */
function keepMenuToFields(): void {
  addEventListener('contextmenu', (event) => {
    if (!event.composedPath().some(isEditable)) event.preventDefault();
  });
}

/**
 * On Linux the middle button pastes the last selection wherever it is pressed: on a toolbar button, which leaves the
 * focus in the editor, it would replace the selected passage.
 */
function keepPastingToFields(): void {
  addEventListener('mouseup', (event) => {
    if (event.button === 1 && !event.composedPath().some(isEditable)) event.preventDefault();
  });
}

/** So many pixels of a window must be on the screen, or the mouse can't grab its title bar. */
const GRIP = 60;

/** Browser windows can't have a minimum size: one that gets too small is enlarged again. */
function keepMinimumSize({ minWidth, minHeight }: ShellSettings): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  addEventListener('resize', () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      if (outerWidth < minWidth || outerHeight < minHeight)
        resizeTo(Math.max(outerWidth, minWidth), Math.max(outerHeight, minHeight));
    }, 200);
  });
}

/** Moves the window back if it opens on a screen that has been unplugged since. */
function keepOnScreen(): void {
  const {
    availLeft: left,
    availTop: top,
    availWidth,
    availHeight,
  } = screen as Screen & Record<'availLeft' | 'availTop', number>;
  const [right, bottom] = [left + availWidth, top + availHeight];
  const isReachable =
    screenX + outerWidth > left + GRIP &&
    screenX < right - GRIP &&
    screenY > top - GRIP &&
    screenY < bottom - GRIP;
  if (isReachable) return;
  resizeTo(Math.min(outerWidth, availWidth), Math.min(outerHeight, availHeight));
  moveTo(left, top);
}

export function installFrame(settings: ShellSettings): void {
  keepOneWindow();
  swallowBrowserKeys(settings.platform === 'darwin');
  keepMenuToFields();
  keepPastingToFields();
  keepMinimumSize(settings);
  addEventListener('load', keepOnScreen);
}
