import { normalizeTagName } from '../../../shared/library/tagNames';
import type { Database, Row } from '../engine';
import { TAG_ENTITY_TABLES, tagColor, tagEntityType, tagId } from './rules';

export const hasTagSchema = (db: Database): boolean =>
  db.number(
    "SELECT COUNT(*) FROM sqlite_master WHERE type = 'table' AND name IN ('tags', 'tag_assignments')",
  ) > 0;

/** Caches each database's change count at the last successful check. Without changes, no new check is needed. */
const soundAt = new WeakMap<Database, number>();

export const TAGS_UNSOUND = 'TAGS_INTEGRITY_INVALID';

/** Throws `TAGS_UNSOUND` if a stored tag or assignment is invalid. */
export function validateTagIntegrity(db: Database): void {
  if (soundAt.get(db) === db.changes || !hasTagSchema(db)) return;
  if (!isSound(db)) throw new Error(TAGS_UNSOUND);
  soundAt.set(db, db.changes);
}

function isSound(db: Database): boolean {
  try {
    const tags = db.rows('SELECT * FROM tags');
    const assignments = db.rows('SELECT * FROM tag_assignments');
    return (
      tags.every(isSoundTag) &&
      areDistinct(tags.map((tag) => tag.normalized_name)) &&
      assignments.every(isSoundAssignment) &&
      areDistinct(assignments.map((row) => JSON.stringify([row.tag_id, row.entity_type, row.entity_id]))) &&
      !hasDanglingAssignments(db)
    );
  } catch {
    return false;
  }
}

/** Deletes invalid tags and assignments of a damaged library: a single one would keep it from opening. */
export function dropUnsoundTags(db: Database): void {
  const breaks = (rule: (row: Row) => boolean) => (row: Row) => {
    try {
      return !rule(row);
    } catch {
      return true;
    }
  };
  for (const { at = null } of db.rows('SELECT rowid AS at, * FROM tags').filter(breaks(isSoundTag)))
    db.run('DELETE FROM tags WHERE rowid = :at', { ':at': at });
  for (const { at = null } of db
    .rows('SELECT rowid AS at, * FROM tag_assignments')
    .filter(breaks(isSoundAssignment)))
    db.run('DELETE FROM tag_assignments WHERE rowid = :at', { ':at': at });
  for (const [kind, table] of Object.entries(TAG_ENTITY_TABLES))
    db.run(`
      DELETE FROM tag_assignments WHERE tag_id NOT IN (SELECT id FROM tags)
        OR (entity_type = '${kind}' AND entity_id NOT IN (SELECT id FROM ${table}))`);
}

function isSoundTag(tag: Row): boolean {
  const { name, normalizedName } = normalizeTagName(tag.name);
  tagId(tag.id);
  tagColor(tag.color_key);
  return (
    name === tag.name &&
    normalizedName === tag.normalized_name &&
    isDateTime(tag.created_at) &&
    isDateTime(tag.updated_at)
  );
}

function isSoundAssignment(row: Row): boolean {
  tagEntityType(row.entity_type);
  tagId(row.entity_id);
  tagId(row.tag_id);
  return isDateTime(row.created_at);
}

/** Whether an assignment refers to a missing tag or record. */
function hasDanglingAssignments(db: Database): boolean {
  const isDangling = (table: string, column: string, where = '') =>
    db.number(
      `SELECT EXISTS (SELECT 1 FROM tag_assignments a WHERE ${where}
         NOT EXISTS (SELECT 1 FROM ${table} t WHERE t.id = a.${column}))`,
    ) === 1;
  const kinds = db.rows('SELECT DISTINCT entity_type FROM tag_assignments');
  return (
    isDangling('tags', 'tag_id') ||
    kinds
      .map((row) => tagEntityType(row.entity_type))
      .some((kind) => isDangling(TAG_ENTITY_TABLES[kind], 'entity_id', `a.entity_type = '${kind}' AND`))
  );
}

const areDistinct = (values: unknown[]): boolean => new Set(values).size === values.length;

const isDateTime = (value: unknown): boolean => typeof value === 'string' && !Number.isNaN(Date.parse(value));
