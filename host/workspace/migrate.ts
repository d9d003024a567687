import type { Database } from '../database/engine';
import { forgetLostReferences, imageColumns } from '../database/schema/references';
import {
  backfillDocumentSortOrders,
  joinEditsInARow,
  repairNewsletterManuscriptKinds,
} from '../database/schema/repairs';

/** Brings a database that `applySchema` completed to its final state. A second run changes nothing. */
export function migrateSchema(db: Database): void {
  repairNewsletterManuscriptKinds(db);
  backfillDocumentSortOrders(db);
  joinEditsInARow(db);
  forgetLostReferences(db, imageColumns); // an earlier rescue left them, and no backup could be made
}
