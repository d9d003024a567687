/*
 * Builds the SQL for the tag tables, their index and the triggers that delete assignments along
 * with a tag or a tagged record. All statements have IF NOT EXISTS, so they can run again on a
 * workspace that already has them.
 */
import { TAG_COLOR_KEYS } from '../../../shared/records/enumerations';
import type { Database } from '../engine';
import { validateTagIntegrity } from './integrity';
import { TAG_ENTITY_TABLES } from './rules';

/**
 * Goes into the CHECK of `color_key`. A table that exists already keeps the check it was created
 * with.
 */
const COLORS = TAG_COLOR_KEYS.map((key) => `'${key}'`).join(', ');

// The triggers do what the foreign key declares: keys are not enforced while a workspace is open.
export const TAG_SCHEMA = `
  CREATE TABLE IF NOT EXISTS tags (
    id TEXT PRIMARY KEY NOT NULL,
    name TEXT NOT NULL,
    normalized_name TEXT NOT NULL UNIQUE,
    color_key TEXT NOT NULL CHECK (color_key IN (${COLORS})),
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS tag_assignments (
    tag_id TEXT NOT NULL REFERENCES tags(id) ON DELETE CASCADE,
    entity_type TEXT NOT NULL,
    entity_id TEXT NOT NULL,
    created_at TEXT NOT NULL,
    PRIMARY KEY (tag_id, entity_type, entity_id)
  );
  CREATE INDEX IF NOT EXISTS idx_tag_assignments_entity ON tag_assignments (entity_type, entity_id, tag_id);
  CREATE TRIGGER IF NOT EXISTS tags_deleted AFTER DELETE ON tags BEGIN
    DELETE FROM tag_assignments WHERE tag_id = OLD.id;
  END;
  ${Object.entries(TAG_ENTITY_TABLES)
    .map(
      ([kind, table]) => `
  CREATE TRIGGER IF NOT EXISTS tags_${kind}_deleted AFTER DELETE ON ${table} BEGIN
    DELETE FROM tag_assignments WHERE entity_type = '${kind}' AND entity_id = OLD.id;
  END;`,
    )
    .join('')}
`;

/** Every table that can be tagged must exist already. */
export function initializeTagSchema(db: Database): void {
  // Existing tags are checked first, so an error here leaves the schema untouched. The savepoint
  // then groups all the statements into one step.
  validateTagIntegrity(db);
  db.savepoint(() => db.run(TAG_SCHEMA));
}
