import type { DocumentRecord } from '../../../shared/records';
import { foldText } from '../../../shared/text/fold';
import { htmlToText } from '../../../shared/text/htmlToText';

type Text = Pick<DocumentRecord, 'id' | 'content'>;

/** Each document's text as searches compare it, worked out once for each version of its content. */
const plainTextCache = new Map<string, { content: string; folded: string }>();

const NO_TEXT = { content: '', folded: '' };

function readText({ id, content }: Text) {
  if (content === '') return NO_TEXT;
  const held = plainTextCache.get(id);
  if (held?.content === content) {
    // The same text may have come anew from the host: the next comparison then looks at no letter.
    held.content = content;
    return held;
  }
  const entry = { content, folded: foldText(htmlToText(content)) };
  plainTextCache.set(id, entry);
  return entry;
}

/** `query` is folded already. */
export const bodyIncludes = (document: Text, query: string): boolean =>
  readText(document).folded.includes(query);

/** Asks no document for its content that was never read: the texts of a large library are made only when asked for. */
export function isTextRead(document: Text): boolean {
  const held = plainTextCache.get(document.id);
  return held !== undefined && held.content === document.content;
}

/** How long a letter that is typed meanwhile may have to wait. */
const SLICE_MS = 8;

/**
 * Reads the documents' texts while nothing else is to be done: the first search over a large library would otherwise
 * hold the typing up for half a second. Answers how to stop.
 */
export function readTextsWhenIdle(documents: readonly Text[], onRead: () => void): () => void {
  let next = 0;
  let handle = 0;
  const readSome = () => {
    const end = performance.now() + SLICE_MS;
    for (let document = documents[next]; document && performance.now() < end; document = documents[next]) {
      readText(document);
      next += 1;
    }
    if (next < documents.length) readOn();
    else onRead();
  };
  const readOn = () => {
    handle = requestIdleCallback(readSome, { timeout: 100 });
  };
  readOn();
  return () => cancelIdleCallback(handle);
}
