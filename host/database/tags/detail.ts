import { findBook, type PlacedDocument } from '../../../shared/books/documentBooks';
import { DOCUMENT_TYPES, type DocumentType } from '../../../shared/records/enumerations';
import type { TagAssignmentRecord, TagEntityType, TaggedEntity } from '../../../shared/records/tags';
import type { Database, Row } from '../engine';
import { TAG_ENTITY_TABLES, TAG_ENTITY_TYPES } from './rules';

interface Book {
  id: string;
  title: string;
}

interface TaggedKind {
  group: string;
  title: 'name' | 'title';
  picture?: string;
  /** The table that links records of this type to books, with its columns for the ids of both. */
  books?: { table: string; entity: string; document: string };
}

const KINDS: Readonly<Record<TagEntityType, TaggedKind>> = {
  document: { group: 'manuscript', title: 'title', picture: 'cover_image_path' },
  character: { group: 'characters', title: 'name', picture: 'portrait_media_id' },
  location: { group: 'locations', title: 'name', picture: 'image_media_id' },
  timeline_event: { group: 'events', title: 'title', picture: 'image_media_id' },
  item: { group: 'items', title: 'name', picture: 'image_media_id' },
  organization: { group: 'organizations', title: 'name' },
  secret: { group: 'secrets', title: 'title' },
  author: {
    group: 'authors',
    title: 'name',
    books: { table: 'document_authors', entity: 'author_id', document: 'document_id' },
  },
  reference: {
    group: 'references',
    title: 'title',
    books: { table: 'reference_books', entity: 'reference_id', document: 'manuscript_id' },
  },
};

const DOCUMENT_GROUPS: Partial<Record<string, string>> = {
  manuscript: 'books',
  note: 'notes',
  research: 'research',
  article: 'articles',
};

type TitledDocument = PlacedDocument & Book;

/** Finds the books that documents belong to. Reads all documents, once for each loading of a tag's page. */
class BookFinder {
  readonly #documents: Map<string, TitledDocument>;
  readonly #projects: Set<string>;

  constructor(db: Database) {
    const rows = db.rows('SELECT id, title, type, parent_id, project_id FROM documents');
    this.#documents = new Map(rows.map((row) => [String(row.id), readDocument(row)]));
    this.#projects = new Set(db.rows('SELECT id FROM projects').map((row) => String(row.id)));
  }

  hasProject(id: unknown): id is string {
    return typeof id === 'string' && this.#projects.has(id);
  }

  /** The book that contains the document, or the document itself if it is a book. Otherwise null or undefined. */
  #findBook(documentId: string): TitledDocument | null | undefined {
    const document = this.#documents.get(documentId);
    return document && findBook(document, (id) => this.#documents.get(id), { sameProject: true });
  }

  /** The book of a document. If a `projectId` is given, the book must belong to that project. */
  bookOf(documentId: string, projectId?: string): Book | null {
    const book = this.#findBook(documentId);
    if (!book || !this.hasProject(book.projectId)) return null;
    if (projectId !== undefined && book.projectId !== projectId) return null;
    return { id: book.id, title: book.title };
  }

  /** Whether the interface can show the document: no ancestor is missing, and its book, if any, is at the top level. */
  isReachable(documentId: string): boolean {
    const book = this.#findBook(documentId);
    return book !== undefined && !book?.parentId;
  }

  isBook(documentId: string): boolean {
    return this.#documents.get(documentId)?.type === 'manuscript';
  }

  books(): Book[] {
    return [...this.#documents.values()]
      .filter((document) => document.type === 'manuscript' && this.hasProject(document.projectId))
      .map(({ id, title }) => ({ id, title }))
      .sort((one, other) => one.title.localeCompare(other.title) || one.id.localeCompare(other.id));
  }
}

const readDocument = (row: Row): TitledDocument => ({
  id: String(row.id),
  title: String(row.title ?? ''),
  type: row.type as DocumentType,
  parentId: row.parent_id === null ? null : String(row.parent_id),
  projectId: String(row.project_id),
});

/** All records with a tag, as the tag's page shows them, and all books, by which the page can filter them. */
export function resolveTaggedEntities(
  db: Database,
  tag: string,
  assignments: readonly TagAssignmentRecord[],
): { entities: TaggedEntity[]; books: Book[] } {
  const bookFinder = new BookFinder(db);
  const entities = TAG_ENTITY_TYPES.flatMap((kind) => {
    const ofKind = assignments.filter((assignment) => assignment.entityType === kind);
    if (!ofKind.length) return [];
    const rows = readTagged(db, tag, kind);
    const linked = readLinkedDocuments(db, tag, kind);
    return ofKind.map(({ entityId }) =>
      describe(kind, entityId, rows.get(entityId), linked.get(entityId) ?? [], bookFinder),
    );
  });
  return { entities, books: bookFinder.books() };
}

const TAGGED_IDS = 'SELECT entity_id FROM tag_assignments WHERE tag_id = :tag AND entity_type = :kind';

function readTagged(db: Database, tag: string, kind: TagEntityType): Map<string, Row> {
  const { title, picture, books } = KINDS[kind];
  const columns = [
    'id',
    `${title} AS name`,
    `${picture ?? 'NULL'} AS picture`,
    kind === 'reference' ? 'NULL AS project_id' : 'project_id',
    kind === 'document' ? 'type' : 'NULL AS type',
    kind === 'document' || books ? 'NULL AS manuscript_id' : 'manuscript_id',
  ];
  const rows = db.rows(
    `SELECT ${columns.join(', ')} FROM ${TAG_ENTITY_TABLES[kind]} WHERE id IN (${TAGGED_IDS})`,
    { ':tag': tag, ':kind': kind },
  );
  return new Map(rows.map((row) => [String(row.id), row]));
}

/** For contributors and references: the ids of the documents that each record is linked to. */
function readLinkedDocuments(db: Database, tag: string, kind: TagEntityType): Map<string, string[]> {
  const linked = new Map<string, string[]>();
  const { books } = KINDS[kind];
  if (!books) return linked;
  const rows = db.rows(
    `SELECT ${books.entity} AS entity, ${books.document} AS document FROM ${books.table}
     WHERE ${books.entity} IN (${TAGGED_IDS})`,
    { ':tag': tag, ':kind': kind },
  );
  for (const row of rows) {
    const id = String(row.entity);
    linked.set(id, [...(linked.get(id) ?? []), String(row.document)]);
  }
  return linked;
}

function describe(
  kind: TagEntityType,
  entityId: string,
  row: Row | undefined,
  linkedDocuments: string[],
  bookFinder: BookFinder,
): TaggedEntity {
  const entity = { entityType: kind, entityId, group: groupOf(kind, row) };
  if (!row) return { ...entity, name: '', projectId: null, books: [], available: false };
  const { books, isValid } = findBooks(kind, entityId, row, linkedDocuments, bookFinder);
  const available = isValid && (kind === 'reference' || bookFinder.hasProject(row.project_id));
  return {
    ...entity,
    name: String(row.name ?? ''),
    projectId: typeof row.project_id === 'string' ? row.project_id : null,
    books,
    available,
    ...(available && typeof row.picture === 'string'
      ? { [kind === 'document' ? 'coverImagePath' : 'imageMediaId']: row.picture }
      : {}),
    ...(kind === 'document' ? { documentType: row.type as DocumentType } : {}),
  };
}

const groupOf = (kind: TagEntityType, row: Row | undefined): string =>
  (kind === 'document' && DOCUMENT_GROUPS[String(row?.type)]) || KINDS[kind].group;

/** The books of a record, and whether all its references to them are valid. */
function findBooks(
  kind: TagEntityType,
  entityId: string,
  row: Row,
  linkedDocuments: string[],
  bookFinder: BookFinder,
): { books: Book[]; isValid: boolean } {
  const projectId = kind === 'reference' ? undefined : String(row.project_id);
  if (kind === 'document') {
    const book = bookFinder.bookOf(entityId, projectId);
    const isKnown = (DOCUMENT_TYPES as readonly unknown[]).includes(row.type);
    return { books: book ? [book] : [], isValid: isKnown && bookFinder.isReachable(entityId) };
  }
  const scope = typeof row.manuscript_id === 'string' ? [row.manuscript_id] : linkedDocuments;
  const found = scope.map((id) => bookFinder.bookOf(id, projectId));
  const isValid = found.every((book) => book !== null);
  // A record can belong to a book, but not to a chapter or another document in it.
  if (row.manuscript_id !== null && !scope.every((id) => bookFinder.isBook(id))) {
    return { books: [], isValid: false };
  }
  const books = new Map(found.filter((book) => book !== null).map((book) => [book.id, book]));
  return { books: [...books.values()], isValid };
}
