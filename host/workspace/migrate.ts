import type { Database } from '../database/engine';
import { backfillDocumentSortOrders, repairNewsletterManuscriptKinds } from '../database/schema/repairs';
import { initializeTagSchema } from '../database/tags/schema';
import { initializeReferenceSchema } from '../storybible/references/schema';

/** Brings a database that `applySchema` completed to its final state. A second run changes nothing. */
export function migrateSchema(db: Database): void {
  initializeReferenceSchema(db);
  repairNewsletterManuscriptKinds(db);
  backfillDocumentSortOrders(db);
  initializeTagSchema(db);
}
