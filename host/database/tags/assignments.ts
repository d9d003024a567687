import type { TagAssignmentEdit, TagEntityType, TagOwner } from '../../../shared/records/tags';
import type { Database } from '../engine';
import { ASSIGNMENT_TYPES, assignmentIds, sameTagIds, TAG_ENTITY_TABLES, tagId } from './rules';

const TAGGABLE_DOCUMENTS = "('manuscript', 'note', 'research')";

/** Throws if the record doesn't exist in its project, or is a document of a type without tags. */
export function requireOwner(db: Database, { entityType, projectId, entityId }: TagOwner): void {
  if (!db.number('SELECT COUNT(*) FROM projects WHERE id = :id', { ':id': tagId(projectId) })) {
    throw new Error('TAGS_TARGET_MISSING');
  }
  if (entityId === null) return;
  const found = db.number(
    `SELECT COUNT(*) FROM ${TAG_ENTITY_TABLES[entityType]} WHERE id = :id AND project_id = :projectId
     ${entityType === 'document' ? `AND type IN ${TAGGABLE_DOCUMENTS}` : ''}`,
    { ':id': tagId(entityId), ':projectId': projectId },
  );
  if (!found) throw new Error('TAGS_TARGET_MISSING');
}

export const isOwner = (owner: TagOwner | null | undefined): owner is TagOwner =>
  typeof owner?.projectId === 'string' && ASSIGNMENT_TYPES.includes(owner.entityType);

export const assignedTagIds = (db: Database, entityType: TagEntityType, entityId: string): string[] =>
  db
    .rows('SELECT tag_id FROM tag_assignments WHERE entity_type = :type AND entity_id = :id', {
      ':type': entityType,
      ':id': entityId,
    })
    .map((row) => String(row.tag_id))
    .sort();

/** Replaces the tags of a record. Throws if they have changed since the editor read them (optimistic locking). */
export function writeAssignments(
  db: Database,
  edit: TagAssignmentEdit,
  entityType: TagEntityType,
  entityId: string,
): void {
  const expected = assignmentIds(edit.expectedIds);
  const selected = assignmentIds(edit.tagIds);
  if (!sameTagIds(expected, assignedTagIds(db, entityType, entityId))) {
    throw new Error('TAGS_ASSIGNMENT_CONFLICT');
  }
  const now = new Date().toISOString();
  db.savepoint(() => {
    for (const id of selected) {
      if (!db.number('SELECT COUNT(*) FROM tags WHERE id = :id', { ':id': id })) {
        throw new Error('TAGS_TAG_MISSING');
      }
      if (expected.includes(id)) continue;
      assign(db, id, entityType, entityId, now);
    }
    for (const id of expected.filter((id) => !selected.includes(id))) {
      db.run(
        'DELETE FROM tag_assignments WHERE tag_id = :tag AND entity_type = :type AND entity_id = :entity',
        { ':tag': id, ':type': entityType, ':entity': entityId },
      );
    }
  });
}

export function assign(db: Database, tag: string, type: TagEntityType, entity: string, now: string): void {
  db.run(
    `INSERT INTO tag_assignments (tag_id, entity_type, entity_id, created_at)
     VALUES (:tag, :type, :entity, :now)`,
    { ':tag': tag, ':type': type, ':entity': entity, ':now': now },
  );
}
