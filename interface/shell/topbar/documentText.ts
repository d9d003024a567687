import type { DocumentRecord } from '../../../shared/records';
import { foldText } from '../../../shared/text/fold';
import { htmlToText } from '../../../shared/text/htmlToText';

type Text = Pick<DocumentRecord, 'id' | 'content'>;

/** A cache of each document's text without case and accents (`foldText`), and the content that it was made from. */
const plainTextCache = new Map<string, { content: string; folded: string }>();

const NO_TEXT = { content: '', folded: '' };

function readText({ id, content }: Text) {
  if (content === '') return NO_TEXT;
  const held = plainTextCache.get(id);
  if (held?.content === content) {
    // The host may have sent an equal text again. Comparing the same string object next time takes no time.
    held.content = content;
    return held;
  }
  const entry = { content, folded: foldText(htmlToText(content)) };
  plainTextCache.set(id, entry);
  return entry;
}

/** `query` must be without case and accents too (`foldText`). */
export const bodyIncludes = (document: Text, query: string): boolean =>
  readText(document).folded.includes(query);

/** Whether the text is in the cache. For an unknown document, it doesn't read `content`, which may be loaded lazily. */
export function isTextRead(document: Text): boolean {
  const held = plainTextCache.get(document.id);
  return held !== undefined && held.content === document.content;
}

/** Reading pauses after this time, so that it doesn't block typing. */
const SLICE_MS = 8;

/**
 * Fills the cache while the window is idle: otherwise the first search in a large library would block typing for half a
 * second. Returns a function that stops this.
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
