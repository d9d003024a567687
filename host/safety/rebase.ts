import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseFragment, serialize } from 'parse5';
import { toAuthorMediaUrl } from '../../shared/authorImage';
import type { Database, Row } from '../database/engine';
import { attributesOf, filePathOf, hasTable, isLibraryImport } from './bundleDatabase';
import { ownedRelative } from './bundleRules';

type Rewrite = (text: string) => string;

const TABLES = ['documents', 'document_revisions', 'media_assets', 'activity_events', 'workspace_settings'];

/** Moves every path into the workspace at `oldRoot` to the same file of the workspace at `newRoot`. */
export function rebaseNativeDatabase(db: Database, oldRoot: string, newRoot: string): void {
  const rebase: Rewrite = (value) => {
    const name = ownedRelative(filePathOf(value), oldRoot);
    if (name === null) return value;
    const path = join(newRoot, name);
    if (value.startsWith('lorewick-media:')) return toAuthorMediaUrl(path);
    return value.startsWith('file:') ? pathToFileURL(path).href : path;
  };
  for (const table of TABLES.filter((name) => hasTable(db, name))) {
    for (const row of db.rows(`SELECT rowid AS row_id, * FROM ${table}`)) rebaseRow(db, table, row, rebase);
  }
}

function rebaseRow(db: Database, table: string, row: Row, rebase: Rewrite): void {
  for (const [column, value] of Object.entries(row)) {
    if (typeof value !== 'string') continue;
    const text = rewriteOf(table, column, row, rebase)?.(value) ?? value;
    if (text === value) continue;
    db.run(`UPDATE ${table} SET ${column} = :text WHERE rowid = :row`, {
      ':text': text,
      ':row': row.row_id ?? null,
    });
  }
}

/** How the paths in a column are found, for a column that holds any. */
function rewriteOf(table: string, column: string, row: Row, rebase: Rewrite): Rewrite | null {
  if (table === 'workspace_settings') {
    const holdsPaths = /^(entity_rich_text|portable_author_preferences_v1$)/.test(String(row.key));
    return column === 'value' && holdsPaths ? inJson(rebase) : null;
  }
  switch (column) {
    case 'file_path':
    case 'cover_image_path':
      return rebase;
    case 'source_path':
      return isLibraryImport(row) ? null : rebase; // where the author's own file lay
    case 'content':
      return inHtml(rebase);
    case 'layout_settings':
    case 'restore_payload':
      return inJson(rebase);
    default:
      return null;
  }
}

const PATH_ATTRIBUTES = ['src', 'data-file-path', 'href'];

/** A text without such a path stays as it is, to the letter. */
const inHtml =
  (rebase: Rewrite): Rewrite =>
  (html) => {
    if (!/src|data-file-path|href/i.test(html)) return html;
    const fragment = parseFragment(html);
    let isChanged = false;
    for (const attribute of attributesOf(fragment)) {
      if (!PATH_ATTRIBUTES.includes(attribute.name)) continue;
      const value = rebase(attribute.value);
      isChanged ||= value !== attribute.value;
      attribute.value = value;
    }
    return isChanged ? serialize(fragment) : html;
  };

const inJson =
  (rebase: Rewrite): Rewrite =>
  (text) => {
    const rewrites: Record<string, Rewrite> = {
      content: inHtml(rebase),
      richHtml: inHtml(rebase),
      html: inHtml(rebase),
      filePath: rebase,
      file_path: rebase,
      coverImagePath: rebase,
      cover_image_path: rebase,
    };
    const walk = (value: unknown, name: string): unknown => {
      if (typeof value === 'string') return Object.hasOwn(rewrites, name) ? rewrites[name]?.(value) : value;
      if (Array.isArray(value)) return value.map((item) => walk(item, name));
      if (typeof value !== 'object' || value === null) return value;
      return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, walk(member, key)]));
    };
    try {
      return JSON.stringify(walk(JSON.parse(text), ''));
    } catch {
      return text; // what is no JSON names no files
    }
  };
