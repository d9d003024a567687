import type { LinkEntityType } from '../../shared/records';
import { TAG_ENTITY_TABLES } from '../database/tags/rules';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { removeLinksOf } from './links';
import { isRichEntityType, removeEntityRichSidecarRows } from './richText/sidecar';

/** Removes a record of the story with its links and its formatted field. */
export function removeRecord(
  { database }: WorkspaceDatabase,
  entityType: Exclude<LinkEntityType, 'document'>,
  entityId: string,
): void {
  if (isRichEntityType(entityType)) removeEntityRichSidecarRows(database, { entityType, entityId });
  database.run(`DELETE FROM ${TAG_ENTITY_TABLES[entityType]} WHERE id = :id`, { ':id': entityId });
  removeLinksOf(database, entityType, entityId);
}
