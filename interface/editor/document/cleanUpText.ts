import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';

interface Edit {
  at: number;
  length: number;
  text: string;
}

// Blanks, or the place where one is missing: behind a punctuation mark, but not inside 3.14, 10:30 and 1,000.
const FLAW = /[^\S\n]+|(?<=[.!?;:,])(?<!\d[.:,])(?=[A-Za-z0-9])|(?<=\d[.:,])(?=[A-Za-z])/g;

/** What is wrong with the blanks of a text, line by line. */
function findFlaws(text: string): Edit[] {
  const flaws: Edit[] = [];
  for (const { 0: blanks, index: at } of text.matchAll(FLAW)) {
    const before = text[at - 1] ?? '\n';
    const after = text[at + blanks.length] ?? '\n';
    const belongsThere = before !== '\n' && !/[\n,.!?;:]/.test(after);
    const right = belongsThere ? ' ' : '';
    if (blanks !== right) flaws.push({ at, length: blanks.length, text: right });
  }
  return flaws;
}

/** One blank between words, none before a punctuation mark, one behind it, and no more than one empty line. */
export function normalizeDraftText(text: string): string {
  const lines = text.replaceAll('\r\n', '\n');
  let clean = '';
  let end = 0;
  for (const { at, length, text: right } of findFlaws(lines)) {
    clean += lines.slice(end, at) + right;
    end = at + length;
  }
  return (clean + lines.slice(end)).replace(/\n{3,}/g, '\n\n').trim();
}

/**
 * Cleans the text inside its blocks, as one undo step: blocks, formatting, comments and images stay. Empty paragraphs
 * go. False when there was nothing to clean.
 */
export function cleanUpText(editor: Editor): boolean {
  const { tr } = editor.state;
  const blocks: [block: Node, position: number][] = [];
  tr.doc.descendants((node, position) => {
    if (node.isTextblock && !node.type.spec.code) blocks.push([node, position]);
  });
  // From the end, so that the positions of what comes before still hold.
  for (const [block, position] of blocks.reverse()) cleanBlock(tr, block, position);
  if (!tr.docChanged) return false;
  editor.view.dispatch(tr);
  return true;
}

function cleanBlock(tr: Transaction, block: Node, position: number): void {
  const { code, link } = block.type.schema.marks;
  const text = block.textBetween(0, block.content.size, undefined, '\n');
  if (text.trim() === '' && removeBlock(tr, position)) return;
  for (const { at, length, text: right } of findFlaws(text).reverse()) {
    const from = position + 1 + at;
    const around = [
      Math.max(from - 1, position + 1),
      Math.min(from + length + 1, position + 1 + text.length),
    ] as const;
    if ([code, link].some((mark) => mark && tr.doc.rangeHasMark(...around, mark))) continue;
    tr.insertText(right, from, from + length);
  }
}

function removeBlock(tr: Transaction, position: number): boolean {
  const at = tr.doc.resolve(position);
  const index = at.index();
  if (at.parent.childCount === 1 || !at.parent.canReplace(index, index + 1)) return false;
  tr.delete(position, position + at.parent.child(index).nodeSize);
  return true;
}
