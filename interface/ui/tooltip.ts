import styles from './tooltip.module.css';

const DELAY_MS = 400;

/** Attributes that give an element a tooltip, shown on hover and on keyboard focus. */
export const tooltip = (text: string | undefined, shortcut?: string) => ({
  'data-tooltip': text,
  'data-tooltip-keys': shortcut,
});

/** Shows the tooltip above the element, so that it doesn't cover a name below it. */
export const tooltipAbove = (text: string) => ({ ...tooltip(text), 'data-tooltip-above': true });

// One tooltip element and one set of listeners serve the whole window, so that buttons need no state.
let box: HTMLElement | null = null;
let timer = 0;

function hide(): void {
  clearTimeout(timer);
  box?.remove();
  box = null;
}

function show(target: HTMLElement): void {
  hide();
  const text = target.dataset.tooltip;
  if (!text || !target.isConnected || showsFullText(target)) return;
  box = document.createElement('div');
  box.className = styles.tooltip ?? '';
  box.setAttribute('aria-hidden', 'true'); // screen readers read the element's own label
  box.append(text);
  if (target.dataset.tooltipKeys) {
    const keys = document.createElement('kbd');
    keys.textContent = target.dataset.tooltipKeys;
    box.append(keys);
  }
  document.body.append(box);
  const at = target.getBoundingClientRect();
  const { width, height } = box.getBoundingClientRect();
  const above = at.top - 6 - height;
  const below = at.bottom + 6;
  const isAbove = target.dataset.tooltipAbove ? above >= 8 : below + height > window.innerHeight - 8;
  box.style.top = `${isAbove ? above : below}px`;
  box.style.left = `${Math.max(8, Math.min(at.left + (at.width - width) / 2, window.innerWidth - 8 - width))}px`;
}

/** Whether the element itself shows the tooltip's text in full. Then the tooltip would only cover what is below. */
function showsFullText(target: HTMLElement): boolean {
  const { tooltip: text = '', tooltipKeys } = target.dataset;
  // The first line of a row is its title, mostly. A narrow page hides the labels of some buttons.
  // biome-ignore lint/performance/useDomNodeTextContent: only `innerText` leaves out what is hidden
  if (tooltipKeys || !target.innerText?.trim().split('\n').includes(text)) return false;
  const parts = [target.parentElement, target, ...target.querySelectorAll('*')];
  return !parts.some((part) => part && cutsText(part));
}

const cutsText = (element: Element): boolean =>
  element.clientWidth > 0 &&
  element.scrollWidth > element.clientWidth &&
  getComputedStyle(element).overflowX !== 'visible';

const owner = (event: Event): HTMLElement | null =>
  event.target instanceof Element ? event.target.closest<HTMLElement>('[data-tooltip]') : null;

if (typeof document !== 'undefined') {
  document.addEventListener('pointerover', (event) => {
    const target = owner(event);
    hide();
    if (target && event.pointerType !== 'touch') timer = window.setTimeout(() => show(target), DELAY_MS);
  });
  document.addEventListener('focusin', (event) => {
    const target = owner(event);
    if (target?.matches(':focus-visible')) show(target);
    else hide();
  });
  for (const gone of ['pointerdown', 'keydown', 'scroll', 'focusout'] as const)
    document.addEventListener(gone, hide, { capture: true, passive: true });
}
