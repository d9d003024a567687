import { isAbsolute, join, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type DefaultTreeAdapterMap, parseFragment } from 'parse5';
import { parseAuthorMediaFilePath } from '../../shared/authorImage';
import { type Database, MemoryDatabase } from '../database/engine';
import { validateTagIntegrity } from '../storybible/tags/integrity';
import { NATIVE_FOLDERS, ownedRelative, safe } from './bundleRules';
import { bytes, fingerprint } from './files';

/** A private copy of a database file, which the caller closes. */
export const openNativeDatabase = async (path: string): Promise<MemoryDatabase> =>
  MemoryDatabase.open(await bytes(path));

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
  const verdict = Object.values(db.first('PRAGMA quick_check') ?? {})[0];
  if (verdict !== 'ok') throw new Error('The backup could not be read safely.');
  if (!['projects', 'documents', 'workspace_settings'].every((table) => hasTable(db, table))) {
    throw new Error('This is not a supported workspace backup.');
  }
  if (db.number('PRAGMA user_version') !== 0) {
    throw new Error('This backup needs a different application version.');
  }
  validateTagIntegrity(db);
}

const IMAGE_COLUMNS = [
  ['characters', 'portrait_media_id'],
  ['locations', 'image_media_id'],
  ['timeline_events', 'image_media_id'],
  ['items', 'image_media_id'],
  ['authors', 'portrait_media_id'],
] as const;

/** Every file that the database names, as it names it. */
export function assetReferences(db: Database): string[] {
  assertImagesExist(db);
  return [
    ...textsOf(db, 'media_assets', 'file_path'),
    ...textsOf(db, 'documents', 'cover_image_path'),
    ...importSources(db),
    ...textsOf(db, 'documents', 'content').flatMap(embeddedFiles),
    ...textsOf(db, 'document_revisions', 'content').flatMap(embeddedFiles),
    ...richTexts(db).flatMap(embeddedFiles),
  ];
}

function assertImagesExist(db: Database): void {
  if (!hasTable(db, 'media_assets')) return;
  for (const [table, column] of IMAGE_COLUMNS) {
    if (!hasColumn(db, table, column)) continue;
    const lost = db.number(
      `SELECT COUNT(*) FROM ${table} WHERE ${column} <> '' AND ${column} NOT IN (SELECT id FROM media_assets)`,
    );
    if (lost > 0) throw new Error('A workspace image reference is missing its original asset.');
  }
}

const textsOf = (db: Database, table: string, column: string): string[] =>
  hasColumn(db, table, column)
    ? db.rows(`SELECT ${column} AS text FROM ${table} WHERE ${column} <> ''`).map(({ text }) => String(text))
    : [];

const IMPORT_EXTENSIONS: Record<string, string> = {
  markdown: '.md',
  text: '.txt',
  docx: '.docx',
  pdf: '.pdf',
};

/** An imported library article has its original beside it, whatever path it once came from. */
function importSources(db: Database): string[] {
  if (!hasColumn(db, 'documents', 'source_path')) return [];
  return db.rows('SELECT * FROM documents WHERE source_path IS NOT NULL').flatMap((row) => {
    const extension = row.type === 'article' && IMPORT_EXTENSIONS[String(row.source_type)];
    return extension ? `imports/${row.id}${extension}` : String(row.source_path) || [];
  });
}

/** A setting that is damaged names no files; it is carried along as it is. */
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

function embeddedFiles(html: string): string[] {
  if (!/src|data-file-path/i.test(html)) return []; // most chapters hold no picture
  const found: string[] = [];
  const nodes: Node[] = [parseFragment(html)];
  for (let node = nodes.pop(); node; node = nodes.pop()) {
    if ('attrs' in node) {
      for (const { name, value } of node.attrs) {
        if (name === 'src' || name === 'data-file-path') found.push(filePathOf(value));
      }
    }
    if ('content' in node) nodes.push(node.content);
    if ('childNodes' in node) nodes.push(...node.childNodes);
  }
  return found;
}

function filePathOf(address: string): string {
  const path = parseAuthorMediaFilePath(address);
  return path.startsWith('file://') ? fileURLToPath(path) : path;
}

/**
 * Fails at the first file of the workspace at `sourceRoot` that the database names and `directory` lacks. `missing`
 * lists the entries that were gone already when the backup was made.
 */
export async function assertAssets(
  db: Database,
  directory: string,
  sourceRoot: string,
  missing: readonly string[] = [],
): Promise<void> {
  const names = assetReferences(db).map((reference) =>
    reference.startsWith('imports/') && safe(reference) ? reference : ownedRelative(reference, sourceRoot),
  );
  for (const name of new Set(names)) {
    if (name && !missing.includes(name)) await fingerprint(join(directory, name));
  }
}

/** The workspace that an old backup without a manifest came from, as its absolute paths tell. */
export function inferNativeRoot(db: Database, fallback: string): string {
  const roots = new Set<string>();
  for (const reference of assetReferences(db).filter((path) => isAbsolute(path))) {
    const segments = reference.split(sep);
    const at = segments.findLastIndex((segment) => (NATIVE_FOLDERS as readonly string[]).includes(segment));
    if (at > 0) roots.add(segments.slice(0, at).join(sep) || sep);
  }
  if (roots.size > 1) {
    throw new Error('This older backup has ambiguous file ownership and needs recovery assistance.');
  }
  return [...roots][0] ?? fallback;
}
