import type { Database } from '../engine';

/** Numbers chapters, parts and sections that were written before books kept an order, by their age. */
export function backfillDocumentSortOrders(db: Database): void {
  const ordered = "type IN ('chapter', 'part', 'section')";
  // The first one answers: counting them all would read every text.
  if (db.first(`SELECT id FROM documents WHERE ${ordered} AND sort_order > 0 LIMIT 1`)) return;
  db.run(`
    UPDATE documents SET sort_order = position.number FROM (
      SELECT id, row_number() OVER (PARTITION BY parent_id ORDER BY created_at, rowid) - 1 AS number
      FROM documents WHERE ${ordered}
    ) AS position
    WHERE documents.id = position.id AND position.number > 0`);
}

/** Books of newsletters that were written before books had a kind. */
export function repairNewsletterManuscriptKinds(db: Database): void {
  db.run(`
    UPDATE documents SET manuscript_kind = 'newsletter'
    WHERE type = 'manuscript' AND coalesce(manuscript_kind, '') = '' AND (
      title GLOB 'Newsletter *'
      OR project_id IN (SELECT id FROM projects WHERE project_type = 'newsletter')
    )`);
}
