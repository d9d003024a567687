import { UndoRedo } from '@tiptap/extensions';
import { isHistoryTransaction } from '@tiptap/pm/history';

/**
 * Undo and redo. If they empty a document while all of it is selected, Tiptap would also reset its last paragraph, and
 * shift the positions of the steps that are still to be undone or redone. `preventClearDocument` switches that off.
 */
export const Undo = UndoRedo.extend({
  dispatchTransaction({ transaction, next }) {
    if (isHistoryTransaction(transaction)) transaction.setMeta('preventClearDocument', true);
    next(transaction);
  },
  // Handles the keys even if there is nothing to redo. With Caps Lock on, the redo shortcut would otherwise undo.
  addKeyboardShortcuts() {
    const shortcuts = Object.entries(this.parent?.() ?? {});
    return Object.fromEntries(shortcuts.map(([key, run]) => [key, (keys) => run(keys) || true]));
  },
  // Each pause while typing begins a new step: the default of 100 steps is gone after a few minutes.
}).configure({ depth: 10_000 });
