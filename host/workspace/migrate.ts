import type { Database } from '../database/engine';
import {
  backfillDocumentSortOrders,
  joinEditsInARow,
  repairNewsletterManuscriptKinds,
} from '../database/schema/repairs';
import { initializeTagSchema, TAG_SCHEMA } from '../database/tags/schema';
import { initializeReferenceSchema, REFERENCE_SCHEMA } from '../storybible/references/schema';

/** Brings a database that `applySchema` completed to its final state. A second run changes nothing. */
export function migrateSchema(db: Database): void {
  dropForeignTriggers(db);
  initializeReferenceSchema(db);
  repairNewsletterManuscriptKinds(db);
  backfillDocumentSortOrders(db);
  joinEditsInARow(db);
  initializeTagSchema(db);
}

/** A library brings texts, never instructions: with one that deletes, the next save would empty the book. */
function dropForeignTriggers(db: Database): void {
  const own = REFERENCE_SCHEMA + TAG_SCHEMA;
  for (const { name, sql } of db.rows("SELECT name, sql FROM sqlite_master WHERE type = 'trigger'")) {
    const isOwn = own.includes(String(sql).replace('CREATE TRIGGER', 'CREATE TRIGGER IF NOT EXISTS'));
    if (!isOwn) db.run(`DROP TRIGGER "${String(name).replaceAll('"', '""')}"`);
  }
}
