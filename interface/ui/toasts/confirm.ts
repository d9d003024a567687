/**
 * Asks before something is removed or unsaved edits are dropped. The window's own question blocks, because leave
 * guards have to answer at once.
 */
export const confirmDestructiveAction = (message: string): boolean => window.confirm(message);
