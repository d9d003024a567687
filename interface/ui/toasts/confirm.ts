/**
 * Asks before something is removed or unsaved edits are dropped. The window's own question blocks, because
 * whoever leaves a page needs the answer at once.
 */
export const confirmDestructiveAction = (message: string): boolean => window.confirm(message);

/** For a form that its author leaves. Answers whether it was given up. */
export function confirmDiscard(question: string, discard: () => void): boolean {
  const isGivenUp = confirmDestructiveAction(question);
  if (isGivenUp) discard();
  return isGivenUp;
}
