import { UndoRedo } from '@tiptap/extensions';
import { isHistoryTransaction } from '@tiptap/pm/history';

/**
 * Undo and redo of every text. They bring it back as it was: an emptied paragraph keeps its form, which the framework
 * would clear, and with it move the places of the steps that are still to be undone or redone.
 */
export const Undo = UndoRedo.extend({
  dispatchTransaction({ transaction, next }) {
    if (isHistoryTransaction(transaction)) transaction.setMeta('preventClearDocument', true);
    next(transaction);
  },
  // Also with nothing left to redo: with Caps Lock on, the key would go on to be an undo.
  addKeyboardShortcuts() {
    const shortcuts = Object.entries(this.parent?.() ?? {});
    return Object.fromEntries(shortcuts.map(([key, run]) => [key, (keys) => run(keys) || true]));
  },
});
