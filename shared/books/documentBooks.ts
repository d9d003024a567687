import type { DocumentRecord } from '../records';

/** The fields of a document that determine its position in the tree of documents. */
export type PlacedDocument = Pick<DocumentRecord, 'id' | 'parentId' | 'type' | 'projectId'>;

/**
 * Returns the book that contains a document, or null if there is none. Returns undefined if the chain of parents is
 * broken: a parent is missing, is its own ancestor or, with `sameProject`, belongs to another project.
 */
export function findBook<Placed extends PlacedDocument>(
  document: Placed,
  find: (id: string) => Placed | undefined,
  { sameProject }: { sameProject: boolean },
): Placed | null | undefined {
  const visited = new Set<string>();
  let current: Placed | undefined = document;
  while (current && !visited.has(current.id)) {
    if (sameProject && current.projectId !== document.projectId) return undefined;
    if (current.type === 'manuscript') return current;
    if (!current.parentId) return null;
    visited.add(current.id);
    current = find(current.parentId);
  }
  return undefined;
}

const indexes = new WeakMap<readonly PlacedDocument[], Map<string, PlacedDocument>>();

/** Returns a function that finds a document by its id. The index is built once for each list, and cached. */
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

/** The id of a document's book, even if the book belongs to another project. */
export const resolveManuscriptId = (document: PlacedDocument, documents: readonly PlacedDocument[]) =>
  findBook(document, documentIndex(documents), { sameProject: false })?.id ?? null;

/** The id of a document's book, or null if the book belongs to another project. */
export const resolveDocumentManuscriptId = (document: PlacedDocument, documents: readonly PlacedDocument[]) =>
  findBook(document, documentIndex(documents), { sameProject: true })?.id ?? null;

/** The book that a document belongs to, or null if the book belongs to another project. */
export const researchBook = <Placed extends PlacedDocument>(document: Placed, documents: readonly Placed[]) =>
  findBook(document, documentIndex(documents), { sameProject: true }) ?? null;
