import {
  isOneOf,
  type PortableValidationDetails,
  portableValidationEntities,
} from '../../shared/portableFailures';
import { isLinkEntityType, type PortableAuthorPreferences } from '../../shared/records';
import type { Database } from '../database/engine';
import { OPTIONAL_REFERENCES } from '../database/schema/references';
import { TAG_ENTITY_TABLES } from '../database/tags/rules';
import { ENTITY_RICH_FIELDS, isRichEntityType } from '../storybible/richText/sidecar';
import { type PortableData, portableData, RecordIndex } from './data';
import { PortableValidationError, referenceTo } from './errors';
import { idFor, isFilled, isRecord, isScalar, type PortableRow, spec, specOf } from './format';
import { preferenceIssues } from './preferences';
import { findTagIssue } from './tags';

type Issue = PortableValidationDetails;
type Rule = Issue['rule'];
type State = Issue['state'];

const DOCUMENT_TYPES = ['manuscript', 'part', 'chapter', 'scene', 'section', 'note', 'research', 'article'];

/** The types of documents that may be the parent of each type. */
const PARENTS: Readonly<Record<string, readonly string[]>> = {
  part: ['manuscript'],
  chapter: ['manuscript', 'part'],
  scene: ['chapter', 'manuscript', 'part'],
  section: ['manuscript'],
  note: ['manuscript', 'chapter', 'scene', 'article'],
  research: ['manuscript', 'chapter', 'scene', 'article'],
  article: ['manuscript'],
};
const NEVER_ALONE = ['part', 'chapter', 'section', 'scene'];

const RELATIONS = ['related', 'appears_in', 'references', 'about', 'part_of'];
const REFERENCE_TYPES = ['word', 'phrase', 'dialogue', 'name', 'excerpt', 'general'];

const isCount = (value: unknown): boolean => Number.isSafeInteger(value) && Number(value) >= 0;
const isDateTime = (value: unknown): boolean => typeof value === 'string' && !Number.isNaN(Date.parse(value));

const parse = (text: unknown): unknown => {
  try {
    return JSON.parse(String(text));
  } catch {
    return undefined;
  }
};

/** Whether a link keeps to one book, if it must: an item may only be linked to notes and to records of its own book. */
export function keepsToBook(link: PortableRow, index: RecordIndex): boolean {
  const ends = [
    { type: link.source_type, id: link.source_id },
    { type: link.target_type, id: link.target_id },
  ];
  if (!ends.some(({ type }) => type === 'item')) return true;
  const books = ends.map(({ type, id }) => {
    const record = isLinkEntityType(type) ? index.find(TAG_ENTITY_TABLES[type], id) : undefined;
    if (!record || record.type === 'note') return undefined;
    return (type === 'document' ? index.bookOf(record)?.id : record.manuscript_id) || null;
  });
  return books.includes(undefined) || books[0] === books[1];
}

/** Finds malformed rows and invalid references, which would prevent an import. */
class RecordRules {
  readonly issues: Issue[] = [];
  readonly #reported = new Set<string>();
  readonly #data: PortableData;
  readonly #index: RecordIndex;
  readonly #allowDeletedRevisions: boolean;

  constructor(data: PortableData, allowDeletedRevisions: boolean) {
    this.#data = data;
    this.#allowDeletedRevisions = allowDeletedRevisions;
    this.#index = new RecordIndex(
      Object.fromEntries(
        Object.entries(data).map(([table, rows]) => [
          table,
          Array.isArray(rows) ? rows.filter(isRecord) : [],
        ]),
      ) as PortableData,
    );
  }

  run(): Issue[] {
    const records = spec.flatMap(({ table }) => this.#shapeOf(table).map((row) => ({ table, row })));
    for (const { table, row } of records) this.#record(table, row);
    const tagIssue = findTagIssue(this.#data);
    return tagIssue ? [...this.issues, tagIssue] : this.issues;
  }

  #add(table: string | null, row: PortableRow, field: string, rule: Rule, state: State): void {
    const type = table && (table === 'documents' ? String(row.type) : specOf(table).type);
    const entity = type === null ? 'snapshot' : isOneOf(portableValidationEntities, type) ? type : 'document';
    const subject = [row.id, row.document_id, row.reference_id].find(isFilled) ?? 'snapshot';
    const issue = { entity, reference: referenceTo(subject), field, rule, state };
    const key = JSON.stringify(issue);
    if (this.#reported.has(key)) return;
    this.#reported.add(key);
    this.issues.push(issue);
  }

  /** Reports malformed rows of a table, and returns those that can be checked further. */
  #shapeOf(table: string): PortableRow[] {
    const rows: unknown = this.#data[table];
    if (!Array.isArray(rows)) {
      this.#add(null, {}, 'records', 'record-shape', 'malformed');
      return [];
    }
    const seen = new Set<string>();
    return rows.filter((row): row is PortableRow => {
      if (!isRecord(row)) {
        this.#add(null, {}, 'record', 'record-shape', 'malformed');
        return false;
      }
      const record = row as PortableRow;
      const id = idFor(table, record);
      if (seen.has(id)) this.#add(table, record, 'id', 'duplicate-id', 'duplicate');
      seen.add(id);
      if ('id' in record && !isFilled(record.id)) this.#add(table, record, 'id', 'required-id', 'missing');
      const isPlain = Object.entries(record).every(
        ([column, value]) => /^[a-z][a-z\d_]*$/.test(column) && isScalar(value),
      );
      if (!isPlain) this.#add(table, record, 'fields', 'scalar-field', 'malformed');
      return true;
    });
  }

  /** Reports an `id` that isn't in the table `target`, or belongs to another project. */
  #mustName(
    table: string,
    row: PortableRow,
    field: string,
    target: string,
    id: unknown = row[field],
    hasScope = true,
  ): PortableRow | undefined {
    const found = this.#index.find(target, id);
    if (!found) this.#add(table, row, field, 'required-reference', 'dangling');
    else if (hasScope && found.project_id !== row.project_id)
      this.#add(table, row, field, 'required-reference', 'wrong-scope');
    return found;
  }

  #record(table: string, row: PortableRow) {
    if ('project_id' in row) this.#mustName(table, row, 'project_id', 'projects', row.project_id, false);
    if (row.manuscript_id && table !== 'reference_books') this.#book(table, row, 'project_id' in row);
    for (const [column, target] of Object.entries(OPTIONAL_REFERENCES))
      if (row[column]) this.#mustName(table, row, column, target);
    switch (table) {
      case 'documents':
        return this.#document(row);
      case 'locations':
        return this.#location(row);
      case 'links':
        return this.#link(row);
      case 'document_comments':
        return this.#mustName(table, row, 'document_id', 'documents');
      case 'document_revisions':
        return this.#revision(row);
      case 'document_authors':
        return this.#assignment(row);
      case 'reference_books':
        this.#mustName(table, row, 'reference_id', 'reference_entries', row.reference_id, false);
        return this.#book(table, row, false);
      case 'reference_entries':
        return this.#reference(row);
    }
  }

  #book(table: string, row: PortableRow, hasScope: boolean) {
    const book = this.#mustName(table, row, 'manuscript_id', 'documents', row.manuscript_id, hasScope);
    if (book && book.type !== 'manuscript')
      this.#add(table, row, 'manuscript_id', 'document-type', 'unsupported');
  }

  #document(row: PortableRow) {
    const add = (field: string, rule: Rule, state: State) => this.#add('documents', row, field, rule, state);
    const type = String(row.type);
    if (!DOCUMENT_TYPES.includes(type)) add('type', 'document-type', 'unsupported');
    if (row.parent_id) {
      const parent = this.#mustName('documents', row, 'parent_id', 'documents');
      if (parent && !PARENTS[type]?.includes(String(parent.type)))
        add('parent_id', 'parent-type', 'unsupported');
    } else if (NEVER_ALONE.includes(type)) add('parent_id', 'required-parent', 'missing');
    this.#documentChain(row);
    if ('sort_order' in row && !isCount(row.sort_order)) add('sort_order', 'sort-order', 'malformed');
    if (row.layout_settings) this.#layoutSettings(row);
  }

  #documentChain(row: PortableRow) {
    const seen = new Set([row.id]);
    let current = row;
    while (current.type !== 'manuscript' && current.parent_id) {
      const parent = this.#index.find('documents', current.parent_id);
      if (!parent) return this.#add('documents', row, 'parent_id', 'required-reference', 'dangling');
      if (parent.project_id !== current.project_id)
        this.#add('documents', row, 'parent_id', 'required-reference', 'wrong-scope');
      if (seen.has(parent.id))
        return this.#add('documents', row, 'parent_id', 'hierarchy-cycle', 'malformed');
      seen.add(parent.id);
      current = parent;
    }
  }

  #layoutSettings(row: PortableRow) {
    const settings = parse(row.layout_settings);
    if (!isRecord(settings))
      return this.#add('documents', row, 'layout_settings', 'json-object', 'malformed');
    for (const id of Object.values(isRecord(settings.bookCovers) ? settings.bookCovers : {}))
      if (id !== null) this.#mustName('documents', row, 'layout_settings.book_covers', 'media_assets', id);
  }

  #location(row: PortableRow) {
    const seen = new Set([row.id]);
    for (let current = row; current.parent_location_id; ) {
      const parent = this.#index.find('locations', current.parent_location_id);
      if (!parent) {
        this.#add('locations', row, 'parent_location_id', 'required-reference', 'dangling');
        break;
      }
      if (parent.project_id !== row.project_id)
        this.#add('locations', row, 'parent_location_id', 'required-reference', 'wrong-scope');
      if ((parent.manuscript_id || null) !== (row.manuscript_id || null))
        this.#add('locations', row, 'parent_location_id', 'location-scope', 'wrong-scope');
      if (seen.has(parent.id)) {
        this.#add('locations', row, 'parent_location_id', 'hierarchy-cycle', 'malformed');
        break;
      }
      seen.add(parent.id);
      current = parent;
    }
    if (!row.timeline_event_ids) return;
    const events = parse(row.timeline_event_ids);
    if (!Array.isArray(events))
      return this.#add('locations', row, 'timeline_event_ids', 'json-array', 'malformed');
    for (const id of events) this.#mustName('locations', row, 'timeline_event_ids', 'timeline_events', id);
  }

  #link(row: PortableRow) {
    const { source_type: source, target_type: target } = row;
    if (!isLinkEntityType(source) || !isLinkEntityType(target))
      return this.#add('links', row, 'entity_types', 'connection-type', 'unsupported');
    this.#mustName('links', row, 'source_id', TAG_ENTITY_TABLES[source]);
    this.#mustName('links', row, 'target_id', TAG_ENTITY_TABLES[target]);
    if (!keepsToBook(row, this.#index))
      this.#add('links', row, 'book_scope', 'connection-scope', 'wrong-scope');
    if (!RELATIONS.includes(String(row.relation)))
      this.#add('links', row, 'relation', 'connection-relation', 'unsupported');
  }

  #revision(row: PortableRow) {
    const isOfDeleted =
      this.#allowDeletedRevisions &&
      isFilled(row.document_id) &&
      !this.#index.find('documents', row.document_id) &&
      this.#index.find('projects', row.project_id);
    if (!isOfDeleted) return this.#mustName('document_revisions', row, 'document_id', 'documents');
    const isWhole =
      typeof row.content === 'string' &&
      typeof row.title === 'string' &&
      isDateTime(row.created_at) &&
      isCount(row.word_count);
    if (!isWhole) this.#add('document_revisions', row, 'fields', 'record-shape', 'malformed');
  }

  #assignment(row: PortableRow) {
    const document = this.#mustName(
      'document_authors',
      row,
      'document_id',
      'documents',
      row.document_id,
      false,
    );
    const author = this.#mustName('document_authors', row, 'author_id', 'authors', row.author_id, false);
    if (document && author && author.project_id !== document.project_id)
      this.#add('document_authors', row, 'author_id', 'required-reference', 'wrong-scope');
  }

  #reference(row: PortableRow) {
    if (!REFERENCE_TYPES.includes(String(row.type)))
      this.#add('reference_entries', row, 'type', 'reference-type', 'unsupported');
    if (!['plain', 'html'].includes(String(row.content_format)))
      this.#add('reference_entries', row, 'content_format', 'reference-format', 'unsupported');
  }
}

const collectDataValidation = (data: PortableData, allowDeletedRevisions = false): Issue[] =>
  new RecordRules(data, allowDeletedRevisions).run();

export function validateData(data: PortableData, allowDeletedRevisions = false): void {
  const [first] = collectDataValidation(data, allowDeletedRevisions);
  if (first) throw new PortableValidationError(first);
}

/** The issues for which an export is refused before it writes anything. */
export function validatePortableSnapshot(
  db: Database,
  preferences: PortableAuthorPreferences,
  data = portableData(db),
): Issue[] {
  const index = new RecordIndex(data);
  return [
    ...collectDataValidation(data, true),
    ...preferenceIssues(preferences, data),
    ...richTextIssues(db, index),
    ...archiveIssues(db, index),
  ];
}

const snapshotIssue = (subject: unknown, field: string, rule: Rule, state: State): Issue => ({
  entity: 'snapshot',
  reference: referenceTo(subject),
  field,
  rule,
  state,
});

/** Formatted texts of story records are stored as settings. Returns the record that such a setting's key names. */
export function richOwnerOf(
  key: string,
): { type: keyof typeof ENTITY_RICH_FIELDS; id: string; parts: number } | null {
  const identity = parse(key.slice(key.indexOf(':') + 1));
  if (!Array.isArray(identity) || identity.length < 3) return null;
  const [type, id, field] = identity;
  return isRichEntityType(type) && ENTITY_RICH_FIELDS[type].fieldKey === field && isFilled(id)
    ? { type, id, parts: identity.length }
    : null;
}

export const retainedRichTexts = (db: Database): PortableRow[] =>
  db.rows(
    `SELECT key, value, updated_at FROM workspace_settings
     WHERE key LIKE 'entity\\_rich\\_text:%' ESCAPE '\\' OR key LIKE 'entity\\_rich\\_text\\_recovery:%' ESCAPE '\\'
     ORDER BY rowid`,
  );

const richTextIssues = (db: Database, index: RecordIndex): Issue[] =>
  retainedRichTexts(db).flatMap(({ key }) => {
    const identity = parse(String(key).slice(String(key).indexOf(':') + 1));
    if (!Array.isArray(identity) || identity.length < 3)
      return [snapshotIssue(key, 'rich-owner', 'record-shape', 'malformed')];
    const owner = richOwnerOf(String(key));
    const isOwned = owner && index.find(ENTITY_RICH_FIELDS[owner.type].table, owner.id);
    return isOwned ? [] : [snapshotIssue(key, 'rich-owner', 'required-reference', 'dangling')];
  });

export const archivedActivities = (db: Database): PortableRow[] =>
  db.rows("SELECT * FROM activity_events WHERE restore_payload <> '' ORDER BY rowid");

const archiveIssues = (db: Database, index: RecordIndex): Issue[] =>
  archivedActivities(db).flatMap(({ id, project_id, restore_payload }) => {
    if (!index.find('projects', project_id))
      return [snapshotIssue(id, 'archive.project_id', 'required-reference', 'dangling')];
    const payload = parse(restore_payload);
    const isWhole = isRecord(payload) && ['undefined', 'string'].includes(typeof payload.content);
    return isWhole ? [] : [snapshotIssue(id, 'archive.payload', 'record-shape', 'malformed')];
  });
