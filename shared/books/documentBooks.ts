import type { DocumentRecord } from '../records';

/** The part of a document that tells where it stands. */
export type PlacedDocument = Pick<DocumentRecord, 'id' | 'parentId' | 'type' | 'projectId'>;

/**
 * Walks up from a document to the book that holds it. Answers null when the walk ends at a document without
 * a parent, undefined when the chain is broken: a parent is missing, comes a second time or, with
 * `sameProject`, belongs to another project.
 */
export function findBook<Placed extends PlacedDocument>(
  document: Placed,
  find: (id: string) => Placed | undefined,
  { sameProject }: { sameProject: boolean },
): Placed | null | undefined {
  const met = new Set<string>();
  let current: Placed | undefined = document;
  while (current && !met.has(current.id)) {
    if (sameProject && current.projectId !== document.projectId) return undefined;
    if (current.type === 'manuscript') return current;
    if (!current.parentId) return null;
    met.add(current.id);
    current = find(current.parentId);
  }
  return undefined;
}

const indexes = new WeakMap<readonly PlacedDocument[], Map<string, PlacedDocument>>();

/** Looks documents up by id; the index is made once for each list. */
export function documentIndex<Placed extends PlacedDocument>(documents: readonly Placed[]) {
  let index = indexes.get(documents) as Map<string, Placed> | undefined;
  if (!index) {
    index = new Map();
    for (const document of documents) if (!index.has(document.id)) index.set(document.id, document);
    indexes.set(documents, index);
  }
  const found = index;
  return (id: string) => found.get(id);
}

/** The id of a document's book, wherever in the list it stands. */
export const resolveManuscriptId = (document: PlacedDocument, documents: readonly PlacedDocument[]) =>
  findBook(document, documentIndex(documents), { sameProject: false })?.id ?? null;

/** The id of a document's book, which must lie in the document's own project. */
export const resolveDocumentManuscriptId = (document: PlacedDocument, documents: readonly PlacedDocument[]) =>
  findBook(document, documentIndex(documents), { sameProject: true })?.id ?? null;

/** The book that a note or research document belongs to. */
export const researchBook = <Placed extends PlacedDocument>(document: Placed, documents: readonly Placed[]) =>
  findBook(document, documentIndex(documents), { sameProject: true }) ?? null;
