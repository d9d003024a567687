import { researchBook } from '../../../shared/books/documentBooks';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';
import { foldText } from '../../../shared/text/fold';
import { replaceTags } from '../../../shared/text/htmlToText';

type Documents = readonly DocumentRecord[];
type Links = readonly LinkRecord[];

/** Returns a function that finds a research document's books: the one that contains it, and those linked to it. */
export function researchBookFinder(documents: Documents, links: Links) {
  const linked = new Map<string, LinkRecord[]>();
  for (const link of links) {
    if (link.sourceType !== 'document' || link.targetType !== 'document') continue;
    for (const end of [link.sourceId, link.targetId]) {
      const others = linked.get(end);
      if (others) others.push(link);
      else linked.set(end, [link]);
    }
  }
  const books = documents.filter(({ type }) => type === 'manuscript');

  return (document: DocumentRecord): DocumentRecord[] => {
    const ids = new Set([researchBook(document, documents)?.id]);
    for (const link of linked.get(document.id) ?? [])
      if (link.projectId === document.projectId)
        ids.add(link.sourceId === document.id ? link.targetId : link.sourceId);
    return books.filter(({ id, projectId }) => projectId === document.projectId && ids.has(id));
  };
}

/** A cache of the searchable texts, because a search runs on every keystroke. Records are never changed in place. */
const searchTexts = new WeakMap<DocumentRecord, string>();

function searchText(document: DocumentRecord): string {
  let text = searchTexts.get(document);
  if (text === undefined) {
    const tags = (document.canonicalTags ?? []).map(({ name }) => name);
    text = foldText([document.title, replaceTags(document.content, /<[^>]*>/g, ' '), ...tags].join(' '));
    searchTexts.set(document, text);
  }
  return text;
}

/** Returns the entries that contain the query and, if a book is chosen, belong to it. */
export function filterResearch(
  entries: Documents,
  documents: Documents,
  query: string,
  book: string,
  links: Links,
): DocumentRecord[] {
  const needle = foldText(query.trim());
  const booksOf = researchBookFinder(documents, links);
  return entries.filter(
    (entry) =>
      (!book || booksOf(entry).some(({ id }) => id === book)) &&
      (!needle || searchText(entry).includes(needle)),
  );
}
