import { initializeReferenceSchema } from '../../storybible/references/schema';
import { initializeTagSchema } from '../../storybible/tags/schema';
import type { Database } from '../engine';
import { backfillDocumentSortOrders, repairNewsletterManuscriptKinds } from './repairs';

/** Brings a database that `applySchema` completed to its final state. A second run changes nothing. */
export function migrateSchema(db: Database): void {
  initializeReferenceSchema(db);
  repairNewsletterManuscriptKinds(db);
  backfillDocumentSortOrders(db);
  initializeTagSchema(db);
}
