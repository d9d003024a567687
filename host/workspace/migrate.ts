import type { Database } from '../database/engine';
import { clearDanglingReferences, imageColumns } from '../database/schema/references';
import {
  backfillDocumentSortOrders,
  joinEditsInARow,
  repairNewsletterManuscriptKinds,
} from '../database/schema/repairs';

/** Migrates the rows of a database after `applySchema` has upgraded its tables. A second run changes nothing. */
export function migrateSchema(db: Database): void {
  repairNewsletterManuscriptKinds(db);
  backfillDocumentSortOrders(db);
  joinEditsInARow(db);
  clearDanglingReferences(db, imageColumns); // an old repair may have left references that prevent backups
}
