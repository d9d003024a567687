import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';

interface Edit {
  at: number;
  length: number;
  text: string;
}

// Only matches what is wrong in every language: French has a space before "?", and Finnish a letter right after ":".
// Japanese and Chinese paragraphs are indented with wide spaces (U+3000).
const STRAY = [
  /^[^\S\n\u3000]+/u,
  /[^\S\n\u3000]+(?=$|,)/u,
  /(?<![.\s])[^\S\n\u3000]+(?=\.(?![.\p{L}\p{N}]|\s\.))/u, // a space before a full stop, but not in " .38" or ". . ."
];
const DOUBLED = [/[^\S\n\u3000]{2,}/u, /\t/u];
const MISSING = [
  /(?<=,)(?<!\d,(?=\d)|[όΌΟ],(?=τι|ΤΙ))(?=[\p{L}\p{N}])/u, // no space after a comma, except in 1,000 and Greek "ό,τι"
  /(?=[\p{L}\p{N}])(?<=\S[;!?]|[\p{L}\p{N}!?]\.{2,})/u, // no space after ";", "!", "?" or dots, but not in "...and"
  /(?<=\p{Ll}{2}\.)(?=\p{Lu}(?!\.))/u, // no space before a new sentence, except in p.m. and J.R.R.
];
const anyOf = (patterns: RegExp[]) => `(?:${patterns.map(({ source }) => source).join('|')})`;
/** Web and e-mail addresses: their punctuation is not corrected. */
const ADDRESS = /(?<!\S)[^\s@/]*[@/]\S*/u.source;
const FLAW = new RegExp(
  `(?<address>${ADDRESS})|(?<stray>${anyOf(STRAY)})|${anyOf([...DOUBLED, ...MISSING])}`,
  'gmu',
);

/** The corrections for missing and superfluous spaces in a text. */
const findFlaws = (text: string): Edit[] =>
  [...text.matchAll(FLAW)]
    .filter(({ groups }) => groups?.address === undefined)
    .map(({ 0: { length }, index: at, groups }) => ({
      at,
      length,
      text: groups?.stray === undefined ? ' ' : '',
    }));

/**
 * Corrects the spaces in the text and removes empty paragraphs, except the one with the caret. This is one undo step;
 * formatting, comments and images stay. Returns false if there was nothing to correct.
 */
export function cleanUpText(editor: Editor): boolean {
  const { tr } = editor.state;
  const blocks: [block: Node, position: number][] = [];
  tr.doc.descendants((node, position) => {
    if (node.isTextblock && !node.type.spec.code) blocks.push([node, position]);
  });
  // From the last block to the first, so that no change shifts the positions of the remaining blocks.
  for (const [block, position] of blocks.reverse()) cleanBlock(tr, block, position);
  if (!tr.docChanged) return false;
  editor.view.dispatch(tr);
  return true;
}

function cleanBlock(tr: Transaction, block: Node, position: number): void {
  const { code, link } = block.type.schema.marks;
  const text = block.textBetween(0, block.content.size, undefined, '\n');
  const isWrittenIn = tr.selection.$head.parent === block;
  if (text.trim() === '' && !isWrittenIn && removeBlock(tr, position)) return;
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
