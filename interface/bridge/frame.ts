import { swallowBrowserKeys } from './browserKeys';
import { ask } from './requests';
import type { ShellSettings } from './shell';

const isEditable = (target: EventTarget | null) =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement);

function openOutside(address: string): void {
  ask('shell:open-window', [address]).catch(() => {});
}

/** A link, a window of its own or a dropped file would each open a browser window beside ours. */
function keepOneWindow(): void {
  for (const type of ['click', 'auxclick'] as const)
    addEventListener(
      type,
      (event) => {
        const link = event
          .composedPath()
          .find((node) => node instanceof HTMLAnchorElement && node.hasAttribute('href'));
        if (!(link instanceof HTMLAnchorElement) || event.button === 2) return;
        if (link.isContentEditable) return; // no live link: a click there sets the cursor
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

/** The browser's menu serves in editable fields, where it knows the misspelt word; elsewhere it offers "Reload". */
function keepMenuToFields(): void {
  addEventListener('contextmenu', (event) => {
    if (!event.composedPath().some(isEditable)) event.preventDefault();
  });
}

/**
 * On Linux the middle button pastes what was marked last, wherever it is pressed: on a tool that leaves the text its
 * focus, over the selected passage.
 */
function keepPastingToFields(): void {
  addEventListener('mouseup', (event) => {
    if (event.button === 1 && !event.composedPath().some(isEditable)) event.preventDefault();
  });
}

/** As much of a window's title bar as a mouse can take hold of. */
const GRIP = 60;

/** No minimum can be set for a browser window: a smaller one is widened again. */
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

/** The window opens where it was closed, and that screen may be unplugged by now. */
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
