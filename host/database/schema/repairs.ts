import type { Database } from '../engine';

/** Numbers chapters, parts and sections by age if all have `sort_order` 0, as after a version without that column. */
export function backfillDocumentSortOrders(db: Database): void {
  const ordered = "type IN ('chapter', 'part', 'section')";
  // LIMIT 1 stops at the first match. Counting would read all texts.
  if (db.first(`SELECT id FROM documents WHERE ${ordered} AND sort_order > 0 LIMIT 1`)) return;
  db.run(`
    UPDATE documents SET sort_order = position.number FROM (
      SELECT id, row_number() OVER (PARTITION BY parent_id ORDER BY created_at, rowid) - 1 AS number
      FROM documents WHERE ${ordered}
    ) AS position
    WHERE documents.id = position.id AND position.number > 0`);
}

/** Merges consecutive edits in the activity log. Earlier versions logged each single save, which made saving slow. */
export function joinEditsInARow(db: Database): void {
  db.run(`
    DELETE FROM activity_events WHERE rowid IN (
      SELECT entry FROM (
        SELECT rowid AS entry, kind, document_id, lead(kind) OVER later AS next_kind,
          lead(document_id) OVER later AS next_id
        FROM activity_events WINDOW later AS (PARTITION BY project_id ORDER BY rowid)
      ) WHERE kind = 'edited' AND next_kind = 'edited' AND document_id = next_id
    )`);
}

/** Sets the kind of newsletters that older versions created without one. */
export function repairNewsletterManuscriptKinds(db: Database): void {
  db.run(`
    UPDATE documents SET manuscript_kind = 'newsletter'
    WHERE type = 'manuscript' AND coalesce(manuscript_kind, '') = '' AND (
      title GLOB 'Newsletter *'
      OR project_id IN (SELECT id FROM projects WHERE project_type = 'newsletter')
    )`);
}
