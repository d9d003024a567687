import type { Database } from '../../database/engine';

// The triggers do what the foreign keys declare: keys are not enforced while a workspace is open.
export const REFERENCE_SCHEMA = `
  CREATE TABLE IF NOT EXISTS reference_entries (
    id TEXT PRIMARY KEY,
    type TEXT NOT NULL,
    content TEXT NOT NULL,
    title TEXT NOT NULL DEFAULT '',
    source TEXT NOT NULL DEFAULT '',
    attribution TEXT NOT NULL DEFAULT '',
    context TEXT NOT NULL DEFAULT '',
    favorite INTEGER NOT NULL DEFAULT 0,
    search_text TEXT NOT NULL,
    display_sort TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS reference_books (
    reference_id TEXT NOT NULL REFERENCES reference_entries(id) ON DELETE CASCADE,
    manuscript_id TEXT NOT NULL REFERENCES documents(id) ON DELETE CASCADE,
    PRIMARY KEY (reference_id, manuscript_id)
  );
  CREATE INDEX IF NOT EXISTS idx_references_created ON reference_entries (created_at, id);
  CREATE INDEX IF NOT EXISTS idx_references_updated ON reference_entries (updated_at, id);
  CREATE INDEX IF NOT EXISTS idx_references_type_updated ON reference_entries (type, updated_at, id);
  CREATE INDEX IF NOT EXISTS idx_references_favorite_updated ON reference_entries (favorite, updated_at, id);
  CREATE INDEX IF NOT EXISTS idx_references_title ON reference_entries (display_sort, id);
  CREATE INDEX IF NOT EXISTS idx_reference_books_book ON reference_books (manuscript_id, reference_id);
  CREATE TRIGGER IF NOT EXISTS reference_book_deleted AFTER DELETE ON documents BEGIN
    DELETE FROM reference_books WHERE manuscript_id = OLD.id;
  END;
  CREATE TRIGGER IF NOT EXISTS reference_entry_deleted AFTER DELETE ON reference_entries BEGIN
    DELETE FROM reference_books WHERE reference_id = OLD.id;
  END;
`;

/** Creates what is missing of the reference library; the documents must exist already. */
export function initializeReferenceSchema(db: Database): void {
  db.run(REFERENCE_SCHEMA);
  const hasFormat = db
    .rows('PRAGMA table_info(reference_entries)')
    .some((row) => row.name === 'content_format');
  if (!hasFormat) {
    db.run("ALTER TABLE reference_entries ADD COLUMN content_format TEXT NOT NULL DEFAULT 'plain'");
  }
}
