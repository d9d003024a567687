import type { MouseEvent } from 'react';

/** For a bar beside a text: a press on it leaves the focus there, and a menu that closes gives it back. */
export function keepWriting(event: MouseEvent<HTMLElement>): void {
  const isInMenu = !event.currentTarget.contains(event.target as Node); // React hands its events up
  if (!isInMenu) event.preventDefault();
}
