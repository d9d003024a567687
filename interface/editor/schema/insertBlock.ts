import { type CommandProps, getNodeType } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { Selection } from '@tiptap/pm/state';
import { besideBlock } from './selectedBlock';

/**
 * Replaces the selection with a block without text: an image, a page break or a separator. A selected image or break,
 * or a scene break with the caret in it, isn't replaced: the block goes beside it. The caret moves into the text after
 * it, so that the author can go on writing.
 */
export const insertBlock =
  (createNode: () => Node) =>
  ({ tr, dispatch }: CommandProps): boolean => {
    if (!dispatch) return true;
    const block = createNode();
    const beside = besideBlock(tr.selection);
    if (beside === null) tr.replaceSelectionWith(block, false);
    else tr.insert(beside, block);
    const end = endOf(block, tr.doc);
    if (end === null) return false;
    const next = tr.doc.resolve(end).nodeAfter;
    if (!next || next.isAtom) tr.insert(end, getNodeType('paragraph', tr.doc.type.schema).create());
    tr.setSelection(Selection.near(tr.doc.resolve(end), 1)).scrollIntoView();
    return true;
  };

function endOf(block: Node, doc: Node): number | null {
  let end: number | null = null;
  doc.descendants((node, position) => {
    if (node === block) end = position + node.nodeSize;
    return end === null;
  });
  return end;
}
