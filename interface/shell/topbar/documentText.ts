import type { DocumentRecord } from '../../../shared/records';
import { foldText } from '../../../shared/text/fold';
import { htmlToText } from '../../../shared/text/htmlToText';

type Text = Pick<DocumentRecord, 'id' | 'content'>;

/** A cache of each document's text without case and accents (`foldText`), and the content that it was made from. */
const plainTextCache = new Map<string, { content: string; folded: string }>();

const NO_TEXT = { content: '', folded: '' };

function cacheText({ id, content }: Text) {
  if (content === '') return NO_TEXT;
  const cached = plainTextCache.get(id);
  if (cached?.content === content) {
    // The host may have sent an equal text again. Comparing the same string object next time takes no time.
    cached.content = content;
    return cached;
  }
  const entry = { content, folded: foldText(htmlToText(content)) };
  plainTextCache.set(id, entry);
  return entry;
}

/** `query` must be without case and accents too (`foldText`). */
export const bodyIncludes = (document: Text, query: string): boolean =>
  cacheText(document).folded.includes(query);

/** Whether the text is in the cache. For an unknown document, it doesn't read `content`, which may be loaded lazily. */
export function isTextCached(document: Text): boolean {
  const cached = plainTextCache.get(document.id);
  return cached !== undefined && cached.content === document.content;
}

/** Filling the cache pauses after this time, so that it doesn't block typing. */
const SLICE_MS = 8;

/**
 * Fills the cache while the window is idle: otherwise the first search in a large library would block typing for half a
 * second. Returns a function that stops this.
 */
export function cacheTextsWhenIdle(documents: readonly Text[], onCached: () => void): () => void {
  let next = 0;
  let handle = 0;
  const cacheSome = () => {
    const end = performance.now() + SLICE_MS;
    for (let document = documents[next]; document && performance.now() < end; document = documents[next]) {
      cacheText(document);
      next += 1;
    }
    if (next < documents.length) scheduleNext();
    else onCached();
  };
  const scheduleNext = () => {
    handle = requestIdleCallback(cacheSome, { timeout: 100 });
  };
  scheduleNext();
  return () => cancelIdleCallback(handle);
}
