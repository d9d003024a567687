/** Writes and reads a record's two files: Markdown for people, and private metadata to restore the exact row from. */
import { posix } from 'node:path';
import { isLinkEntityType } from '../../shared/records';
import type { Value } from '../database/engine';
import { TAG_ENTITY_TABLES } from '../database/tags/rules';
import { type PortableData, RecordIndex, rowsOf } from './data';
import {
  camel,
  FILE_COLUMNS,
  fail,
  hash,
  idFor,
  isFilled,
  isRecord,
  isScalar,
  label,
  markdownLabel,
  type PortableRow,
  parsePortableYaml,
  snake,
  spec,
  specOf,
  titleFor,
  typeTable,
  unescapeText,
} from './format';
import { encodedPathFrom, type ResolvedLink } from './html';
import { portableTagNames } from './tags';

/** Where a field's text stands in the record's Markdown file, in UTF-16 code units. */
export interface FieldDescriptor {
  start: number;
  length: number;
  /** The file with the exact HTML of a formatted field. */
  html?: string;
}

/** A record's entry in the manifest. */
export interface RecordEntry {
  type: string;
  id: string;
  file: string;
  metadata?: string;
  resolvedLinks?: ResolvedLink[];
  unavailableLinks?: { href: string; notice: string }[];
  fields: Record<string, FieldDescriptor>;
}

export const sidecarPath = (id: string): string => `.lorewick/records/${hash(id).slice(0, 24)}.yaml`;
export const companionPath = (id: string, field: string): string =>
  `.lorewick/formatting/${hash(`${id}:${field}`).slice(0, 24)}.html`;

/** Whether a field's column holds HTML. It is exported as Markdown and, in another file, as exact HTML. */
export const isHtmlField = (table: string, field: string, row: PortableRow): boolean =>
  table === 'reference_entries'
    ? field === 'content' && row.content_format === 'html'
    : ['documents', 'document_revisions'].includes(table);

/** Columns that aren't exported, because an import calculates them from the rest of the row. */
export const DERIVED_COLUMNS: readonly string[] = ['word_count', 'search_text', 'display_sort'];

/** A row's values. Of a long text only whether it is null: the Markdown file has the text, but shows null as empty. */
export function privateMetadata(table: string, row: PortableRow): Record<string, unknown> {
  const { type, prose } = specOf(table);
  const columns = Object.entries(row).filter(
    ([column]) => !prose.includes(column) && !DERIVED_COLUMNS.includes(column),
  );
  return {
    type,
    lorewick_id: idFor(table, row),
    ...Object.fromEntries(
      columns.map(([column, value]) => [column === 'type' ? 'recordType' : camel(column), value]),
    ),
    ...Object.fromEntries(
      prose.filter((field) => field in row).map((field) => [`${camel(field)}IsNull`, row[field] === null]),
    ),
  };
}

/** The columns to show in the front matter of the Markdown file, by record type or document type. */
const SHOWN: Readonly<Record<string, string>> = {
  project: 'project_type',
  character: 'role age gender occupation pronouns',
  location: 'location_type color',
  event: 'event_type',
  organization: 'organization_type',
  contributor: 'role website',
  reference: 'source attribution',
  memory: 'category',
  media: 'mime_type',
  connection: 'relation label',
  manuscript: 'status subtitle manuscript_kind',
  article: 'status subtitle publication_target source_url source_type',
  chapter: 'status subtitle',
  scene: 'status subtitle',
  section: 'status subtitle section_kind',
  part: 'subtitle',
  note: 'status',
  research: 'status source_url source_type',
};

const SHOWN_FILES = ['file_path', 'source_path', 'cover_image_path'] as const;

/** The notices for files that could not be copied, by the path that the copy would have. */
type MissingFiles = ReadonlyMap<string, string>;

/** Creates the front matter of each record's Markdown file, and its links to other records. */
export class RecordWriter {
  readonly #data: PortableData;
  readonly #index: RecordIndex;
  readonly #files: ReadonlyMap<string, string>;
  readonly #missing: MissingFiles;
  readonly #named: ReadonlySet<string>;
  #children: Map<unknown, PortableRow[]> | null = null;

  /** `files`: each record's file, by portable id. `named`: ids of records whose titles links show, not file names. */
  constructor(
    data: PortableData,
    files: ReadonlyMap<string, string>,
    missing: MissingFiles,
    named: ReadonlySet<string>,
  ) {
    this.#data = data;
    this.#index = new RecordIndex(data);
    this.#files = files;
    this.#missing = missing;
    this.#named = named;
  }

  /** The metadata that people see at the top of a record's file. File paths in `row` are those in the folder. */
  frontMatter(table: string, row: PortableRow, file: string): Record<string, unknown> {
    const type = table === 'documents' ? String(row.type) : specOf(table).type;
    const shown =
      type === 'manuscript' && row.manuscript_status ? { ...row, status: row.manuscript_status } : row;
    const listed = ['tags', 'aliases'].map((column) => [column, partsOf(row[column])]);
    const plain = ['created_at', 'updated_at', ...(SHOWN[type] ?? '').split(' ')];
    return {
      title: titleFor(row),
      type,
      ...Object.fromEntries(listed.filter(([, parts]) => parts?.length)),
      ...Object.fromEntries(
        plain
          .filter((column) => column && (shown[column] ?? '') !== '')
          .map((column) => [camel(column), shown[column]]),
      ),
      ...this.#tagsAndParents(table, row),
      ...this.#fileLinks(row, file),
    };
  }

  #tagsAndParents(table: string, row: PortableRow): Record<string, unknown> {
    const tags = portableTagNames(table, row, this.#data);
    const parent = this.#index.find('documents', row.parent_id);
    const book = row.manuscript_id
      ? this.#index.find('documents', row.manuscript_id)
      : this.#index.bookOf(parent);
    const above =
      table === 'locations'
        ? this.#index.find('locations', row.parent_location_id)
        : ['part', 'chapter', 'scene'].includes(String(parent?.type))
          ? parent
          : undefined;
    return {
      ...(tags.length && { canonicalTags: tags }),
      ...(book && { book: titleFor(book) }),
      ...(above && { parent: titleFor(above) }),
    };
  }

  #fileLinks(row: PortableRow, file: string): Record<string, string> {
    const links: Record<string, string> = {};
    for (const column of SHOWN_FILES) {
      const copy = row[column];
      if (!isFilled(copy)) continue;
      const notice = this.#missing.get(copy);
      links[camel(column)] = encodedPathFrom(file, notice ?? copy);
      if (notice)
        links[column === 'source_path' ? 'sourceAttachment' : 'originalFile'] =
          'unavailable — see linked notice';
    }
    return links;
  }

  /** The "Connections" section of a record's file, with links to related records and copied files. */
  connections(table: string, row: PortableRow, file: string): string {
    const lines = [...this.#recordLines(table, row, file), ...this.#copiedFileLines(row, file)];
    return lines.length ? `\n## Connections\n\n${lines.join('\n')}\n` : '';
  }

  #recordLines(table: string, row: PortableRow, file: string): string[] {
    const to = (caption: string, target: string, id: unknown): string[] => {
      const found = id ? this.#index.find(target, id) : undefined;
      return found ? this.#line(caption, target, found, file) : [];
    };
    if (table === 'projects') return this.#projectLines(row, file);
    return [
      ...to('Document', 'documents', row.document_id),
      ...to('Parent', 'documents', table === 'documents' && row.parent_id),
      ...to('Book', 'documents', row.manuscript_id),
      ...to('Parent location', 'locations', row.parent_location_id),
      ...(table === 'documents'
        ? this.#childrenOf(row.id).flatMap((child) => this.#line('Contains', 'documents', child, file))
        : []),
      ...(table === 'links'
        ? [
            ...to('From', tableOf(row.source_type), row.source_id),
            ...to(String(row.label ?? row.relation), tableOf(row.target_type), row.target_id),
          ]
        : []),
      ...to('Reference', 'reference_entries', row.reference_id),
      ...to('Contributor', 'authors', row.author_id),
    ];
  }

  #projectLines(project: PortableRow, file: string): string[] {
    return spec.flatMap(({ table, folder }) =>
      rowsOf(this.#data, table)
        .filter((row) => row.project_id === project.id && !(table === 'documents' && row.parent_id))
        .flatMap((row) => this.#line(folder || String(row.type), table, row, file)),
    );
  }

  #childrenOf(id: unknown): PortableRow[] {
    this.#children ??= childrenByParent(rowsOf(this.#data, 'documents'));
    return this.#children.get(id) ?? [];
  }

  #line(caption: string, table: string, target: PortableRow, file: string): string[] {
    const id = idFor(table, target);
    const targetFile = this.#files.get(id);
    if (!targetFile) return [];
    const title = (this.#named.has(id) && titleFor(target)) || posix.basename(targetFile, '.md');
    return [`- ${markdownLabel(caption)}: [${markdownLabel(title)}](${encodedPathFrom(file, targetFile)})`];
  }

  #copiedFileLines(row: PortableRow, file: string): string[] {
    return FILE_COLUMNS.map((column) => row[column])
      .filter(isFilled)
      .map((copy) => {
        const notice = this.#missing.get(copy);
        const name = markdownLabel(posix.basename(copy)) + (notice ? ' — unavailable original' : '');
        return `- [${name}](${encodedPathFrom(file, notice ?? copy)})`;
      });
  }
}

const partsOf = (value: Value | undefined): string[] =>
  String(value ?? '')
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);

const tableOf = (type: unknown): string => (isLinkEntityType(type) ? TAG_ENTITY_TABLES[type] : fail());

/** The documents in each parent, by its id, in the author's order. */
export function childrenByParent(documents: readonly PortableRow[]): Map<unknown, PortableRow[]> {
  const children = new Map<unknown, PortableRow[]>();
  for (const document of documents) {
    if (!document.parent_id) continue;
    const siblings = children.get(document.parent_id);
    if (siblings) siblings.push(document);
    else children.set(document.parent_id, [document]);
  }
  const compare = (one: unknown, other: unknown) =>
    String(one ?? '') < String(other ?? '') ? -1 : Number(one !== other);
  for (const siblings of children.values())
    siblings.sort(
      (one, other) =>
        Number(one.sort_order ?? 0) - Number(other.sort_order ?? 0) ||
        compare(one.created_at, other.created_at) ||
        compare(one.id, other.id),
    );
  return children;
}

export const fieldHead = (field: string): string => `\n## ${label(field)}\n\n`;

// Reading

/** Reads the front matter at the top of a file. `end` is the position after it. */
export function readFrontMatter(text: string): { values: Record<string, unknown>; end: number } {
  const close = text.startsWith('---\n') ? text.indexOf('\n---\n', 4) : -1;
  if (close < 0) fail();
  return { values: parsePortableYaml(text.slice(4, close)), end: close + 5 };
}

/** Restores a row from its private metadata, without its prose. */
export function rowFromMetadata(entry: RecordEntry, metadata: Record<string, unknown>): PortableRow {
  const { type, lorewick_id: id, ...rest } = metadata;
  if (type !== entry.type || id !== entry.id) fail();
  const row: PortableRow = {};
  for (const [name, value] of Object.entries(rest)) {
    if (name.endsWith('IsNull')) continue;
    if (!isScalar(value)) fail();
    row[name === 'recordType' ? 'type' : snake(name)] = value;
  }
  return row;
}

/** Reads a field's text from the Markdown file. Null if it was null in the exported row. */
export function readField(
  text: string,
  bodyStart: number,
  field: string,
  descriptor: unknown,
  metadata: Record<string, unknown>,
): string | null {
  if (!isRecord(descriptor)) fail();
  const { start, length } = descriptor;
  const isInText =
    Number.isSafeInteger(start) &&
    Number.isSafeInteger(length) &&
    Number(start) >= bodyStart &&
    Number(length) >= 0 &&
    Number(start) + Number(length) <= text.length;
  if (!isInText) fail();
  if (metadata[`${camel(field)}IsNull`] === true) return null;
  return unescapeText(text.slice(Number(start), Number(start) + Number(length)));
}

export function requireEntry(value: unknown): RecordEntry {
  const isEntry =
    isRecord(value) && [value.type, value.id, value.file].every(isFilled) && isRecord(value.fields);
  if (!isEntry) fail();
  typeTable(String(value.type));
  return value as unknown as RecordEntry;
}
