import type { Node } from '@tiptap/pm/model';
import { countWords } from '../../../shared/text/countWords';

interface Contents {
  text: string;
  words: number;
}

// A cache: ProseMirror's nodes are immutable, so after a key press only the changed paragraph is counted again.
const cache = new WeakMap<Node, Contents>();

function contentsOf(block: Node): Contents {
  let contents = cache.get(block);
  if (!contents) {
    contents = block.isTextblock ? readTextblock(block) : readChildren(block);
    cache.set(block, contents);
  }
  return contents;
}

function readTextblock(block: Node): Contents {
  const text = block.textBetween(0, block.content.size, undefined, '\n');
  return { text, words: block.attrs.sceneBreak ? 0 : countWords(text) };
}

function readChildren(block: Node): Contents {
  const children: Contents[] = [];
  block.forEach((child) => {
    if (!child.isAtom) children.push(contentsOf(child));
  });
  return {
    text: children.map(({ text }) => text).join('\n\n'),
    words: children.reduce((sum, { words }) => sum + words, 0),
  };
}

/** The words that the author wrote: the text of a scene break is not among them. */
export const countEditorDocumentWords = (document: Node): number => contentsOf(document).words;

/** The plain text, with a blank line between blocks and a line feed for a line break. */
export const getEditorDocumentText = (document: Node): string => contentsOf(document).text;
