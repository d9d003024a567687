import type { KeyboardEvent } from 'react';

/** Roving tabindex: arrow keys move the focus between the buttons of a chart, which is a single tab stop. */
export function moveFocusWithArrows(event: KeyboardEvent<HTMLElement>, buttonsInRow = 1): void {
  const step = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: buttonsInRow, ArrowUp: -buttonsInRow }[event.key];
  const buttons = [...event.currentTarget.querySelectorAll('button')];
  const next = step && buttons[buttons.indexOf(event.target as HTMLButtonElement) + step];
  if (!next) return;
  event.preventDefault();
  next.focus();
}
