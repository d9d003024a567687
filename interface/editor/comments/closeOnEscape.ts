import type { KeyboardEvent } from 'react';

/** An `onKeyDown` handler around a comment's text field: Escape closes the field, unless text would be lost. */
export const closeOnEscape = (close: () => void, isFilled: boolean) => (event: KeyboardEvent) => {
  if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
  event.preventDefault();
  if (!isFilled) close();
};
