import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type DefaultTreeAdapterMap, parseFragment } from 'parse5';
import { pushAll } from '../../shared/lists';
import { parseAuthorMediaFilePath } from '../../shared/text/authorImage';
import type { Database } from '../database/engine';
import { clearDanglingReferences, imageColumns, isDangling } from '../database/schema/references';
import { validateTagIntegrity } from '../database/tags/integrity';
import { NATIVE_FOLDERS, ownedRelative, rulesOf, safe } from './bundleRules';
import { fingerprint } from './files';
import { isOccupied } from './paths';

const hasTable = (db: Database, table: string): boolean =>
  db.number("SELECT COUNT(*) FROM sqlite_master WHERE type = 'table' AND name = :table", {
    ':table': table,
  }) > 0;

const hasColumn = (db: Database, table: string, column: string): boolean =>
  db.number('SELECT COUNT(*) FROM pragma_table_info(:table) WHERE name = :column', {
    ':table': table,
    ':column': column,
  }) > 0;

export function assertDatabase(db: Database): void {
  if (!['projects', 'documents', 'workspace_settings'].every((table) => hasTable(db, table))) {
    throw new Error('This is not a supported workspace backup.');
  }
  if (db.number('PRAGMA user_version') !== 0) {
    throw new Error('This backup needs a different application version.');
  }
  validateTagIntegrity(db);
}

/** The paths or web addresses of the pictures, covers and imported files that a database refers to. */
function assetReferences(db: Database): string[] {
  assertImageRecordsExist(db);
  return [
    ...textsOf(db, 'media_assets', 'file_path'),
    ...textsOf(db, 'documents', 'cover_image_path'),
    ...importSources(db),
    ...textsOf(db, 'documents', 'content', WITH_FILES).flatMap(embeddedFiles),
    ...textsOf(db, 'document_revisions', 'content', WITH_FILES).flatMap(embeddedFiles),
    ...richTexts(db).flatMap(embeddedFiles),
  ];
}

function assertImageRecordsExist(db: Database): void {
  for (const { table, column, target } of imageColumnsOf(db)) {
    const lost = db.number(`SELECT COUNT(*) FROM ${table} WHERE ${isDangling(column, target)}`);
    if (lost > 0) throw new Error('A workspace image reference is missing its original asset.');
  }
}

/** The columns that refer to pictures, without those that the database of an older version lacks. */
const imageColumnsOf = (db: Database) =>
  hasTable(db, 'media_assets')
    ? imageColumns.filter(({ table, column }) => hasColumn(db, table, column))
    : [];

/** Clears the references to deleted pictures that older versions left: with one of them, no backup is possible. */
export const clearLostPictures = (db: Database): void => clearDanglingReferences(db, imageColumnsOf(db));

/** Selects texts that may contain pictures. Most chapters don't, and needn't be parsed. */
const WITH_FILES = "text LIKE '%src%' OR text LIKE '%data-file-path%'";

const textsOf = (db: Database, table: string, column: string, condition = "text <> ''"): string[] =>
  hasColumn(db, table, column)
    ? db
        .rows(`SELECT text FROM (SELECT ${column} AS text FROM ${table}) WHERE ${condition}`)
        .map(({ text }) => String(text))
    : [];

/** The extensions under which the workspace keeps the original files of imported articles, by source type. */
export const IMPORT_EXTENSIONS: Readonly<Record<string, string>> = {
  markdown: '.md',
  text: '.txt',
  docx: '.docx',
  pdf: '.pdf',
};

const IMPORT_TYPES = Object.keys(IMPORT_EXTENSIONS).map((type) => `'${type}'`);
/** SQL: whether a document is an imported article. Its `source_path` is the author's file, not the workspace's copy. */
export const IS_LIBRARY_IMPORT = `coalesce(type = 'article' AND source_type IN (${IMPORT_TYPES}), 0)`;

function importSources(db: Database): string[] {
  if (!hasColumn(db, 'documents', 'source_path')) return [];
  return db
    .rows(
      `SELECT CASE WHEN ${IS_LIBRARY_IMPORT} THEN id END AS import, source_type, source_path
       FROM documents WHERE source_path IS NOT NULL`,
    )
    .map((row) =>
      row.import
        ? `imports/${row.import}${IMPORT_EXTENSIONS[String(row.source_type)]}`
        : String(row.source_path),
    )
    .filter(Boolean);
}

/** The formatted texts of characters and the like, which are stored as settings. Damaged ones are skipped. */
function richTexts(db: Database): string[] {
  return db
    .rows("SELECT value FROM workspace_settings WHERE key LIKE 'entity_rich_text:%'")
    .flatMap(({ value }) => {
      try {
        const { richHtml } = JSON.parse(String(value)) ?? {};
        return typeof richHtml === 'string' ? richHtml : [];
      } catch {
        return [];
      }
    });
}

type Node = DefaultTreeAdapterMap['node'];

/** The attributes of all elements in a parsed text. They aren't copies: changing one changes the text. */
export function attributesOf(fragment: Node): { name: string; value: string }[] {
  const found: { name: string; value: string }[] = [];
  const nodes = [fragment];
  for (let node = nodes.pop(); node; node = nodes.pop()) {
    if ('attrs' in node) pushAll(found, node.attrs);
    if ('content' in node) nodes.push(node.content);
    if ('childNodes' in node) pushAll(nodes, node.childNodes);
  }
  return found;
}

const embeddedFiles = (html: string): string[] =>
  attributesOf(parseFragment(html))
    .filter(({ name }) => name === 'src' || name === 'data-file-path')
    .map(({ value }) => filePathOf(value));

export function filePathOf(address: string): string {
  const path = parseAuthorMediaFilePath(address);
  try {
    // In a Windows address, "file://" is followed by "/C:" or by the name of another computer.
    const windows = /^file:\/\/(\/[a-z]:|[^/])/i.test(path);
    return path.startsWith('file://') ? fileURLToPath(path, { windows }) : path;
  } catch {
    return path; // an invalid address, as with "%2F" in a file's name, stays as it is
  }
}

/** The files in the workspace at `sourceRoot` that its database refers to, by relative path, as "media/map.png". */
function ownedAssets(db: Database, sourceRoot: string): string[] {
  const names = assetReferences(db).map((reference) =>
    reference.startsWith('imports/') && safe(reference) ? reference : ownedRelative(reference, sourceRoot),
  );
  return [...new Set(names)].filter((name) => name !== null);
}

/**
 * Fails if `directory` lacks a file of the workspace at `sourceRoot` that the database refers to. `settled` lists files
 * that need no check: they have just been read, or were missing already when the backup was made.
 */
export async function assertAssets(
  db: Database,
  directory: string,
  sourceRoot: string,
  settled: readonly string[] = [],
): Promise<void> {
  const known = new Set(settled);
  for (const name of ownedAssets(db, sourceRoot)) {
    if (!known.has(name)) await fingerprint(join(directory, name));
  }
}

/** As `assertAssets`, but returns the missing files: backups must stay possible after a picture was lost. */
export const missingAssets = (db: Database, directory: string, sourceRoot: string): string[] =>
  ownedAssets(db, sourceRoot).filter((name) => !isOccupied(join(directory, name)));

/** The folder above "media", "covers" or the like in a file's path, probably that of a workspace. Otherwise null. */
export function workspaceOf(path: string): string | null {
  const rules = rulesOf(path);
  const segments = path.split(rules.sep);
  const at = segments.findLastIndex((segment) => (NATIVE_FOLDERS as readonly string[]).includes(segment));
  return rules.isAbsolute(path) && at > 0
    ? rules.resolve(segments.slice(0, at).join(rules.sep) + rules.sep)
    : null;
}

/**
 * Guesses which workspace a backup without a manifest was made of: `ownRoot` if a file path in the database leads there
 * or none leads anywhere, otherwise the folder that most lead to. A few may lead to other workspaces.
 */
export function inferNativeRoot(db: Database, ownRoot: string): string {
  const counts = new Map<string, number>();
  for (const root of assetReferences(db).flatMap((path) => workspaceOf(path) ?? []))
    counts.set(root, (counts.get(root) ?? 0) + 1);
  if (counts.size === 0 || counts.has(ownRoot)) return ownRoot;
  return [...counts].sort(([, one], [, other]) => other - one)[0]?.[0] ?? ownRoot;
}

/** Deletes the API keys of older versions from a copy of the database, so that no page of its file still has them. */
export function stripLegacyCredentials(db: Database): void {
  db.run('PRAGMA secure_delete = ON');
  if (hasTable(db, 'ai_providers')) db.run('UPDATE ai_providers SET api_key_ref = NULL');
  // Without a rollback journal: it would be a third copy of the database in memory, too much for a large one.
  db.run('PRAGMA journal_mode = OFF; VACUUM; PRAGMA journal_mode = MEMORY');
}
