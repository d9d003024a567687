import type { KeyboardEvent } from 'react';

/** Arrow keys walk through the bars or days of a chart, so that Tab passes it in one step. */
export function walkWithArrows(event: KeyboardEvent<HTMLElement>, buttonsInRow = 1): void {
  const step = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: buttonsInRow, ArrowUp: -buttonsInRow }[event.key];
  const buttons = [...event.currentTarget.querySelectorAll('button')];
  const next = step && buttons[buttons.indexOf(event.target as HTMLButtonElement) + step];
  if (!next) return;
  event.preventDefault();
  next.focus();
}
