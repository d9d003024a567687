/*
 * Turns rows of `tags` and `tag_assignments` into records, and holds the queries that read, list,
 * check and insert tags. The mappers convert most columns to text but validate the color and the
 * entity type, so a single row with an unknown one makes the whole read throw.
 */
import { randomUUID } from 'node:crypto';
import type {
  TagAssignmentRecord,
  TagEntityType,
  TagListEntry,
  TagRecord,
} from '../../../shared/records/tags';
import type { Database, Row } from '../engine';
import { tagColor, tagEntityType } from './rules';

export const mapTag = (row: Row): TagRecord => ({
  id: String(row.id),
  name: String(row.name),
  normalizedName: String(row.normalized_name),
  colorKey: tagColor(row.color_key),
  createdAt: String(row.created_at),
  updatedAt: String(row.updated_at),
});

export const mapAssignment = (row: Row): TagAssignmentRecord => ({
  tagId: String(row.tag_id),
  entityType: tagEntityType(row.entity_type),
  entityId: String(row.entity_id),
  createdAt: String(row.created_at),
});

export function readTag(db: Database, id: string): TagRecord | null {
  const row = db.first('SELECT * FROM tags WHERE id = :id', { ':id': id });
  return row && mapTag(row);
}

export function listTags(db: Database): TagListEntry[] {
  // The uses are counted in a query of their own, so that a tag without assignments is still
  // listed, with a count of 0.
  const counts = new Map<string, Partial<Record<TagEntityType, number>>>();
  for (const row of db.rows(
    'SELECT tag_id, entity_type, COUNT(*) AS uses FROM tag_assignments GROUP BY tag_id, entity_type',
  )) {
    const own = counts.get(String(row.tag_id)) ?? {};
    own[tagEntityType(row.entity_type)] = Number(row.uses);
    counts.set(String(row.tag_id), own);
  }
  return db.rows('SELECT * FROM tags ORDER BY normalized_name, id').map((row) => {
    const tag = mapTag(row);
    const typeCounts = counts.get(tag.id) ?? {};
    // A tag on two characters and one item has the counts 2 and 1 by type, and 3 in all.
    const usageCount = Object.values(typeCounts).reduce((sum, uses) => sum + uses, 0);
    return { ...tag, usageCount, typeCounts };
  });
}

/**
 * Throws if another tag has this normalized name. The tag with the id `except` isn't counted, so
 * that it doesn't collide with itself.
 */
export function requireUnique(db: Database, normalizedName: string, except = ''): void {
  const others = db.number('SELECT COUNT(*) FROM tags WHERE normalized_name = :name AND id <> :except', {
    ':name': normalizedName,
    ':except': except,
  });
  if (others) throw new Error('TAGS_DUPLICATE_NAME');
}

/** Inserts a tag and returns its id. */
export function insertTag(
  db: Database,
  tag: Pick<TagRecord, 'name' | 'normalizedName' | 'colorKey'>,
  now: string,
): string {
  // Doesn't look for the name first: if it is taken, the UNIQUE column of the table makes the
  // insert fail. The normalized name must belong to the name, as nothing here compares the two.
  const id = randomUUID();
  db.run(
    `INSERT INTO tags (id, name, normalized_name, color_key, created_at, updated_at)
     VALUES (:id, :name, :normalizedName, :colorKey, :now, :now)`,
    {
      ':id': id,
      ':name': tag.name,
      ':normalizedName': tag.normalizedName,
      ':colorKey': tag.colorKey,
      ':now': now,
    },
  );
  return id;
}
