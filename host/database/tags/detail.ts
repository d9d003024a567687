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
  /** The table that ties the entity to its books, and the column that names the entity there. */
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

type ShelvedDocument = PlacedDocument & Book;

/** Where the documents of the workspace belong, read once for a whole tag. */
class Shelves {
  readonly #documents: Map<string, ShelvedDocument>;
  readonly #projects: Set<string>;

  constructor(db: Database) {
    const rows = db.rows('SELECT id, title, type, parent_id, project_id FROM documents');
    this.#documents = new Map(rows.map((row) => [String(row.id), readShelved(row)]));
    this.#projects = new Set(db.rows('SELECT id FROM projects').map((row) => String(row.id)));
  }

  hasProject(id: unknown): id is string {
    return typeof id === 'string' && this.#projects.has(id);
  }

  /** The book that holds the document or is it; null outside every book, undefined for a broken chain. */
  #walkUp(documentId: string): ShelvedDocument | null | undefined {
    const document = this.#documents.get(documentId);
    return document && findBook(document, (id) => this.#documents.get(id), { sameProject: true });
  }

  /** The book of a document; within one project when that is given. */
  bookOf(documentId: string, projectId?: string): Book | null {
    const book = this.#walkUp(documentId);
    if (!book || !this.hasProject(book.projectId)) return null;
    if (projectId !== undefined && book.projectId !== projectId) return null;
    return { id: book.id, title: book.title };
  }

  /** Whether the author can get to the document from the top: nothing above it is missing or goes in a circle. */
  isReachable(documentId: string): boolean {
    const book = this.#walkUp(documentId);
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

const readShelved = (row: Row): ShelvedDocument => ({
  id: String(row.id),
  title: String(row.title ?? ''),
  type: row.type as DocumentType,
  parentId: row.parent_id === null ? null : String(row.parent_id),
  projectId: String(row.project_id),
});

/** Everything that carries the tag, with what its page shows of it, and the books to filter by. */
export function resolveTaggedEntities(
  db: Database,
  tag: string,
  assignments: readonly TagAssignmentRecord[],
): { entities: TaggedEntity[]; books: Book[] } {
  const shelves = new Shelves(db);
  const entities = TAG_ENTITY_TYPES.flatMap((kind) => {
    const ofKind = assignments.filter((assignment) => assignment.entityType === kind);
    if (!ofKind.length) return [];
    const rows = readTagged(db, tag, kind);
    const linked = readLinkedDocuments(db, tag, kind);
    return ofKind.map(({ entityId }) =>
      describe(kind, entityId, rows.get(entityId), linked.get(entityId) ?? [], shelves),
    );
  });
  return { entities, books: shelves.books() };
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

/** For contributors and references: the documents that each is tied to. */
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
  shelves: Shelves,
): TaggedEntity {
  const entity = { entityType: kind, entityId, group: groupOf(kind, row) };
  if (!row) return { ...entity, name: '', projectId: null, books: [], available: false };
  const { books, isPlaced } = place(kind, entityId, row, linkedDocuments, shelves);
  const available = isPlaced && (kind === 'reference' || shelves.hasProject(row.project_id));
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

/** The entity's books, and whether all that ties it to them is sound. */
function place(
  kind: TagEntityType,
  entityId: string,
  row: Row,
  linkedDocuments: string[],
  shelves: Shelves,
): { books: Book[]; isPlaced: boolean } {
  const projectId = kind === 'reference' ? undefined : String(row.project_id);
  if (kind === 'document') {
    const book = shelves.bookOf(entityId, projectId);
    const isKnown = (DOCUMENT_TYPES as readonly unknown[]).includes(row.type);
    return { books: book ? [book] : [], isPlaced: isKnown && shelves.isReachable(entityId) };
  }
  const scope = typeof row.manuscript_id === 'string' ? [row.manuscript_id] : linkedDocuments;
  const found = scope.map((id) => shelves.bookOf(id, projectId));
  const isPlaced = found.every((book) => book !== null);
  // A record belongs to a whole book, never to a part of one.
  if (row.manuscript_id !== null && !scope.every((id) => shelves.isBook(id))) {
    return { books: [], isPlaced: false };
  }
  const books = new Map(found.filter((book) => book !== null).map((book) => [book.id, book]));
  return { books: [...books.values()], isPlaced };
}
