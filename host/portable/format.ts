import { createHash } from 'node:crypto';
import { escapeText } from '../../shared/text/htmlFragment';
import type { Row, Value } from '../database/engine';

export type PortableRow = Row;

interface TableSpecification {
  table: string;
  /** The first part of the records' portable ids, as in "character:1". */
  type: string;
  /** The folder for the table's records. For projects and documents, `layout.ts` chooses the folders. */
  folder: string;
  /** Columns that are written as readable text, each under a heading. */
  prose: readonly string[];
}

const table = (name: string, type: string, folder: string, prose = ''): TableSpecification => ({
  table: name,
  type,
  folder,
  prose: prose.split(' ').filter(Boolean),
});

/** The tables whose records become files, in the order in which they are checked and written. */
export const spec: readonly TableSpecification[] = [
  table('projects', 'project', '', 'description'),
  table('documents', 'document', '', 'content'),
  table(
    'characters',
    'character',
    'Characters',
    'description biography personality appearance goals fears flaws arc pov_notes need wound lie strengths ' +
      'secrets dialogue_sample mannerisms wardrobe languages_culture continuity_notes',
  ),
  table(
    'locations',
    'location',
    'Locations',
    'description atmosphere rules climate_terrain time_of_day_mood story_function threats access_requirements ' +
      'economy points_of_interest interior_layout real_world_inspiration continuity_notes',
  ),
  table('timeline_events', 'event', 'Events', 'description cause outcome public_version true_version'),
  table('items', 'item', 'Items', 'description'),
  table('authors', 'contributor', 'Contributors', 'bio'),
  table('secrets', 'secret', 'Secrets', 'description'),
  table('organizations', 'organization', 'Organizations', 'purpose resources'),
  table('ai_memories', 'memory', 'Story Memory', 'content'),
  table('reference_entries', 'reference', 'References', 'content context'),
  table('document_comments', 'comment', 'Comments', 'body excerpt'),
  table('document_revisions', 'revision', 'History', 'content'),
  table('media_assets', 'media', 'Media'),
  table('links', 'connection', 'Connections'),
  table('document_authors', 'assignment', 'Connections/Contributors'),
  table('reference_books', 'membership', 'Connections/References'),
];

/** Tables that aren't exported as records. Some of their content is: deleted texts in the activity log become notes. */
export const excludedTables: readonly string[] = [
  'style_profiles',
  'ai_providers',
  'enabled_plugins',
  'activity_events',
  'workspace_settings',
];

const MIB = 2 ** 20;

export const LIMIT = {
  /** The maximum size of a text file, in bytes. */
  text: 16 * MIB,
  /** The maximum size of the manifest. With long titles, that of a large library exceeds the limit for texts. */
  manifest: 64 * MIB,
  /** The maximum size of a picture or attachment, in bytes. */
  file: 512 * MIB,
  total: 8192 * MIB,
  files: 50_000,
} as const;

export const FORMAT = 'the-lorewick-portable';
export const MANIFEST_PATH = '.lorewick/manifest.yaml';
export const PORTABLE_TAGS_PATH = '.lorewick/tags.json';
export const SOURCE_PROVENANCE_KEY = 'portable_source_provenance_v1';
/** The columns with paths of files, in the order in which the files are copied and linked. */
export const FILE_COLUMNS = ['file_path', 'cover_image_path', 'source_path'] as const;

export function fail(
  message = 'This portable backup is incomplete, unsafe, or has been edited. Importing edited backups is not supported yet.',
): never {
  throw new Error(message);
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const isFilled = (value: unknown): value is string => typeof value === 'string' && value !== '';

export const hash = (content: string | Uint8Array): string =>
  createHash('sha256').update(content).digest('hex');

// Records

const specOfTable = new Map(spec.map((entry) => [entry.table, entry]));
const tableOfType = new Map(spec.map((entry) => [entry.type, entry.table]));

export const specOf = (name: string): TableSpecification => specOfTable.get(name) ?? fail();
export const typeTable = (type: string): string => tableOfType.get(type) ?? fail();

export function idFor(name: string, row: PortableRow): string {
  const { type } = specOf(name);
  if (name === 'document_authors') return `${type}:${row.document_id}:${row.author_id}`;
  if (name === 'reference_books') return `${type}:${row.reference_id}:${row.manuscript_id}`;
  return `${type}:${row.id}`;
}

export const titleFor = (row: PortableRow): string =>
  String(row.title ?? row.name ?? row.category ?? row.relation ?? 'Entry');

export const order = (row: PortableRow): string => String(Number(row.sort_order ?? 0) + 1).padStart(3, '0');

// Texts

/** Turns "&lt;", "&gt;" and "&amp;" back into the characters that `escapeText` has replaced. */
export const unescapeText = (text: string): string =>
  text.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&');

export const markdownLabel = (text: string): string => escapeText(text).replace(/[[\]\\]/g, '\\$&');

export const label = (column: string): string => {
  const text = column.replaceAll('_', ' ');
  return text.slice(0, 1).toUpperCase() + text.slice(1);
};

export const camel = (column: string): string =>
  column.replace(/_([a-z])/g, (_, letter: string) => letter.toUpperCase());

export const snake = (name: string): string => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

export const encodePortableComponent = (text: string): string =>
  encodeURIComponent(text).replace(
    /[!'()*]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  );

// Names and paths

const RESERVED = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/i;
// URL-encoded ".", "/", "\" and NUL. `safePath` refuses them: a reader might decode them into another path.
const ENCODED = /%(?=2e|2f|5c|00)/gi;

/** Turns a title into a file name, without the characters, endings and reserved names that Windows refuses. */
export function portableName(value: string, limit = 200): string {
  const name = value
    .normalize('NFC')
    .replace(/\s+/g, ' ')
    .trim()
    // biome-ignore lint/suspicious/noControlCharactersInRegex: file names may not hold control characters
    .replace(/[<>:"/\\|?*\u0000-\u001f\u007f]/g, '-')
    .replace(ENCODED, '-')
    .replace(/(?<![. ])[. ]+$/, '')
    .slice(0, limit)
    .replace(/[\ud800-\udbff]$/, '')
    .replace(/(?<![. ])[. ]+$/, '');
  if (!name) return 'Untitled';
  return RESERVED.test(name) ? `_${name}` : name;
}

const LONGEST_NAME_BYTES = 240;

/** As `portableName`, but shortened until name and `rest` together fit into the limit of file systems. */
export function portableFileName(value: string, limit: number, rest: string): string {
  let name = portableName(value, limit);
  while (Buffer.byteLength(name + rest) > LONGEST_NAME_BYTES) name = portableName(value, name.length - 1);
  return name;
}

export const LONGEST_PATH = 220;

export function safePath(path: unknown): asserts path is string {
  const isSafe =
    isFilled(path) &&
    path.length <= LONGEST_PATH &&
    // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters hide where a path leads
    !/[\\:\u0000-\u001f]|%(?:2e|2f|5c|00)/i.test(path) &&
    path.split('/').every((part) => part !== '' && !/[. ]$/.test(part) && !RESERVED.test(part));
  if (!isSafe) fail();
}

/** Two paths with the same key are one file on some systems. */
export const pathKey = (path: string): string => path.normalize('NFC').toLowerCase();

export function sourceProvenance(value: unknown): Record<string, string> {
  const isValid =
    isRecord(value) &&
    Object.entries(value).every(
      ([id, path]) => id !== '' && typeof path === 'string' && path.length <= 32_768 && !path.includes('\0'),
    );
  return isValid ? (value as Record<string, string>) : fail('Imported source provenance is malformed.');
}

// Manifest, metadata and front matter have one key a line, with a JSON value: this is YAML without aliases and tags.

const toJson = (value: unknown): string =>
  JSON.stringify(value).replaceAll('\u2028', '\\u2028').replaceAll('\u2029', '\\u2029');

export const portableYaml = (record: object): string =>
  Object.entries(record)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => `${key}: ${toJson(value)}\n`)
    .join('');

const YAML_LINE = /^([a-zA-Z][a-zA-Z0-9_]*): ([^\r\u2028\u2029]+)$/;
const FORBIDDEN_KEYS: readonly string[] = ['__proto__', 'constructor', 'prototype'];
const DEEPEST = 32;

export function parsePortableYaml(text: string): Record<string, unknown> {
  const map: Record<string, unknown> = Object.create(null);
  for (const line of text.trimEnd().split('\n')) {
    const [, key, json] = YAML_LINE.exec(line) ?? fail();
    if (!key || json === undefined || FORBIDDEN_KEYS.includes(key) || key in map) fail();
    map[key] = parseJson(json);
    requireHarmless(map[key], 1);
  }
  return map;
}

export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return fail();
  }
}

function requireHarmless(value: unknown, level: number): void {
  if (typeof value !== 'object' || value === null) {
    if (level > DEEPEST) fail();
    return;
  }
  if (level > DEEPEST || Object.keys(value).some((key) => FORBIDDEN_KEYS.includes(key))) fail();
  for (const part of Object.values(value)) requireHarmless(part, level + 1);
}

export const isScalar = (value: unknown): value is Value =>
  value === null || typeof value === 'string' || (typeof value === 'number' && Number.isFinite(value));
