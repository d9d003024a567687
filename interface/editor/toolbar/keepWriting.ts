import type { MouseEvent } from 'react';

/** The `onMouseDown` of a toolbar: a click on it leaves the focus in the text. */
export function keepWriting(event: MouseEvent<HTMLElement>): void {
  const isInMenu = !event.currentTarget.contains(event.target as Node); // React bubbles clicks in a menu to its toolbar
  if (!isInMenu) event.preventDefault();
}
