import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { parseFragment, serialize } from 'parse5';
import { toAuthorMediaUrl } from '../../shared/text/authorImage';
import type { Database } from '../database/engine';
import { attributesOf, filePathOf, IS_LIBRARY_IMPORT, workspaceOf } from './bundleDatabase';
import { NATIVE_FOLDERS, ownedRelative } from './bundleRules';

type Rewrite = (text: string) => string;

/** The columns with paths of workspace files. Not an imported article's `source_path`: that is the author's file. */
const COLUMNS: [table: string, column: string, kind: 'path' | 'html' | 'json', condition?: string][] = [
  ['documents', 'cover_image_path', 'path'],
  ['documents', 'source_path', 'path', `NOT (${IS_LIBRARY_IMPORT})`],
  ['documents', 'content', 'html'],
  ['documents', 'layout_settings', 'json'],
  ['document_revisions', 'content', 'html'],
  ['media_assets', 'file_path', 'path'],
  ['activity_events', 'restore_payload', 'json'],
  ['workspace_settings', 'value', 'json', "key LIKE 'entity_rich_text%'"],
  ['workspace_settings', 'value', 'json', "key = 'portable_author_preferences_v1'"],
];

/** Changes the paths of all files in the workspace at `oldRoot` to those of the same files at `newRoot`. */
export function rebaseNativeDatabase(db: Database, oldRoot: string, newRoot: string): void {
  const path: Rewrite = (value) => {
    const name = ownedRelative(filePathOf(value), oldRoot);
    if (name === null) return value;
    const moved = join(newRoot, name);
    if (value.startsWith('lorewick-media:')) return toAuthorMediaUrl(moved);
    return value.startsWith('file:') ? pathToFileURL(moved).href : moved;
  };
  const rewrites = { path, html: inHtml(path), json: inJson(path) };
  for (const [table, column, kind, condition = 'true'] of COLUMNS) {
    // The path of a workspace file contains the name of a data folder. Most chapters don't, and needn't be parsed.
    const hasPath = NATIVE_FOLDERS.map((folder) => `instr(${column}, '${folder}')`).join(' OR ');
    const rows = db.rows(
      `SELECT rowid AS row, ${column} AS text FROM ${table} WHERE (${condition}) AND (${hasPath})`,
    );
    for (const { row = null, text } of rows) {
      const rewritten = rewrites[kind](String(text));
      if (rewritten === text) continue;
      db.run(`UPDATE ${table} SET ${column} = :text WHERE rowid = :row`, { ':text': rewritten, ':row': row });
    }
  }
}

/**
 * Corrects the full paths under which pictures are stored, after the author has moved or copied the workspace. The old
 * paths lead out of the workspace, and pictures there aren't shown.
 */
export function followMovedWorkspace(db: Database, workspacePath: string): void {
  const named = db.rows(
    // Only the covers of books and articles: those of sections are in `media_assets` too, and to get them from
    // `documents`, SQLite would read each section's whole text.
    `SELECT file_path AS path FROM media_assets
     UNION SELECT cover_image_path FROM documents WHERE type IN ('manuscript', 'article')
     UNION SELECT restore_payload ->> '$.image.asset.filePath' FROM activity_events
       WHERE document_type IS NULL AND json_valid(restore_payload)
     UNION SELECT restore_payload ->> '$.bookCoverPaths.spine' FROM activity_events
       WHERE document_type = 'manuscript' AND json_valid(restore_payload)
     UNION SELECT restore_payload ->> '$.bookCoverPaths.back' FROM activity_events
       WHERE document_type = 'manuscript' AND json_valid(restore_payload)`,
  );
  const formerRoots = named.flatMap(({ path }) => {
    const file = filePathOf(String(path ?? ''));
    const root = ownedRelative(file, workspacePath) === null ? workspaceOf(file) : null;
    const name = root && ownedRelative(file, root);
    return name && (existsSync(join(workspacePath, name)) || isNotHere(root)) ? root : [];
  });
  for (const root of new Set(formerRoots)) rebaseNativeDatabase(db, root, workspacePath);
}

/**
 * Whether a former workspace folder is missing on this computer. Its paths are then corrected even if the pictures are
 * missing too: a sync program may bring them later. Network paths count as missing: to check one, Windows would log in.
 */
const isNotHere = (root: string): boolean => root.startsWith('\\\\') || !existsSync(root);

const PATH_ATTRIBUTES = ['src', 'data-file-path', 'href'];

/** Rewrites the file paths in HTML. A text without any stays as it is: serializing it could change its spelling. */
const inHtml =
  (rebase: Rewrite): Rewrite =>
  (html) => {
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
      figure: inHtml(rebase),
      filePath: rebase,
      file_path: rebase,
      coverImagePath: rebase,
      cover_image_path: rebase,
      // in `bookCoverPaths` of a deleted book
      spine: rebase,
      back: rebase,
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
      return text; // damaged JSON stays as it is
    }
  };
