/*
 * Reads the `tags` columns of five tables and turns each row into a source, with the book it
 * belongs to and whether it can take a tag. Rows with an empty column or a missing project are
 * included, since the plan decides what becomes of them. After an upgrade with exceptions, the
 * sources are narrowed down to the pending records, without the tags that were converted before.
 */
import { findBook, type PlacedDocument } from '../../../../shared/books/documentBooks';
import { DOCUMENT_TYPES, type DocumentType } from '../../../../shared/records/enumerations';
import type { Database, Row } from '../../engine';
import { type LegacyTagFormat, parseLegacyTags } from './parse';
import { type LegacySourceType, type LegacyUpgradeState, targetKey } from './state';

/** The free-text tags of one record, as older versions stored them. */
export interface LegacyTagSource {
  entityType: LegacySourceType;
  entityId: string;
  displayName: string;
  projectId: string;
  bookId: string | null;
  bookName?: string;
  documentType?: DocumentType;
  /**
   * The column as it was stored, or for the format "array" the pieces that are still to be
   * converted.
   */
  value: unknown;
  format: LegacyTagFormat;
  /**
   * False if the id is not text, the project is missing or a document has an unknown type. Valid
   * tags of such a record become conflicts.
   */
  targetExists: boolean;
}

/**
 * Only characters may also separate their tags by newlines. Events have a title, which the query
 * renames to `name`.
 */
const OTHER_SOURCES = [
  { entityType: 'character', table: 'characters', name: 'name', format: 'comma-newline' },
  { entityType: 'location', table: 'locations', name: 'name', format: 'comma' },
  { entityType: 'timeline_event', table: 'timeline_events', name: 'title', format: 'comma' },
  { entityType: 'item', table: 'items', name: 'name', format: 'comma' },
] as const;

type Document = PlacedDocument & { title: string };

export function collectLegacyTagSources(db: Database): LegacyTagSource[] {
  const projects = new Set(db.rows('SELECT id FROM projects').map((row) => row.id));
  const rows = db.rows('SELECT id, title, type, parent_id, project_id, tags FROM documents ORDER BY id');
  const documents = new Map(rows.map((row) => [String(row.id), readDocument(row)]));
  const bookOf = (document: Document) =>
    findBook(document, (id) => documents.get(id), { sameProject: false }) ?? undefined;
  // If `manuscript_id` leads to no document, or to one of another type, the record simply has no
  // book.
  const scopeOf = (row: Row) => {
    const document = documents.get(String(row.manuscript_id));
    return document?.type === 'manuscript' ? document : undefined;
  };
  return [
    ...rows.map((row) => ({
      ...readSource('document', row, row.title, bookOf(readDocument(row)), row.type as DocumentType),
      format: 'comma' as const,
      targetExists:
        typeof row.id === 'string' &&
        projects.has(row.project_id) &&
        (DOCUMENT_TYPES as readonly unknown[]).includes(row.type),
    })),
    ...OTHER_SOURCES.flatMap(({ entityType, table, name, format }) =>
      db
        .rows(`SELECT id, ${name} AS name, project_id, manuscript_id, tags FROM ${table} ORDER BY id`)
        .map((row) => ({
          ...readSource(entityType, row, row.name, scopeOf(row)),
          format,
          targetExists: typeof row.id === 'string' && projects.has(row.project_id),
        })),
    ),
  ];
}

/**
 * A null parent has to stay null, because `String` would turn it into the text "null", which looks
 * like an id.
 */
const readDocument = (row: Row): Document => ({
  id: String(row.id),
  title: String(row.title ?? ''),
  type: row.type as DocumentType,
  parentId: row.parent_id === null ? null : String(row.parent_id),
  projectId: String(row.project_id),
});

const readSource = (
  entityType: LegacySourceType,
  row: Row,
  name: unknown,
  book: Document | undefined,
  documentType?: DocumentType,
) => ({
  entityType,
  entityId: String(row.id),
  displayName: String(name ?? ''),
  projectId: String(row.project_id),
  bookId: book?.id ?? null,
  bookName: book?.title,
  documentType,
  // A string, because `JSON.stringify` throws for a bigint.
  value: typeof row.tags === 'bigint' ? String(row.tags) : row.tags,
});

/** The free-text tags still to be converted: at first all, after an upgrade only those that it could not convert. */
export function legacyUpgradeSources(
  sources: readonly LegacyTagSource[],
  state: LegacyUpgradeState | null,
): LegacyTagSource[] {
  if (!state) return [...sources];
  const pending = new Map(state.pending.map((entry) => [targetKey(entry), entry.processedNames]));
  return sources.flatMap((source) => {
    // A pending record with no processed names has an empty array here, which is truthy, so the
    // record is kept.
    const processed = pending.get(targetKey(source));
    return processed ? [withoutProcessed(source, processed)] : [];
  });
}

/**
 * With "groß" processed, "GROẞ, north, south" leaves the pieces " north" and " south". They stay
 * an array, so they need no joining and splitting again. If no piece is left, the empty array
 * counts as an empty value and not as a conflict.
 */
function withoutProcessed(source: LegacyTagSource, processed: readonly string[]): LegacyTagSource {
  const tokens = parseLegacyTags(source.value, source.format);
  // The tokens of such a value have lost its content: their authored text is empty. Passing them
  // on would turn the conflict into an empty value, so the source stays as it is.
  if (tokens.some(({ reason }) => reason === 'invalid-format' || reason === 'non-text-value')) return source;
  const value = tokens
    .filter(({ normalizedName }) => normalizedName === undefined || !processed.includes(normalizedName))
    .map(({ authored }) => authored);
  return { ...source, value, format: 'array' };
}
