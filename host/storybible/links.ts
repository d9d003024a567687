import type { LinkRecord } from '../../shared/records';
import { mapLink } from '../database/rows/mappers';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { itemLinkRule } from './itemLinks';

/** The project's relationships, newest first, without those that name something unknown or break the item rule. */
export function getProjectLinks(ws: WorkspaceDatabase, projectId: string): LinkRecord[] {
  const keepsItemRule = itemLinkRule(ws.database, projectId);
  return ws.database
    .rows('SELECT * FROM links WHERE project_id = :projectId ORDER BY created_at DESC', {
      ':projectId': projectId,
    })
    .map(mapLink)
    .filter((link) => link !== null)
    .filter(keepsItemRule);
}

export const linkReaders = {
  coordinated: {},
  direct: { getProjectLinks },
};
