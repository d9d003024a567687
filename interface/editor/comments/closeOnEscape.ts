import type { KeyboardEvent } from 'react';

/** For the element around the words: Escape closes it only from inside, and only while no words would be lost. */
export const closeOnEscape = (close: () => void, isFilled: boolean) => (event: KeyboardEvent) => {
  if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
  event.preventDefault();
  if (!isFilled) close();
};
