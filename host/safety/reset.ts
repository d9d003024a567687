import type { RichEntityType } from '../../shared/records/richText';
import { writeWorkspaceSetting } from '../database/settings';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { removeEntityRichSidecarRows } from '../storybible/richText/sidecar';

const RICH_RECORDS: [table: string, entityType: RichEntityType][] = [
  ['characters', 'character'],
  ['timeline_events', 'timeline_event'],
  ['organizations', 'organization'],
];

/** The tables with the content of projects and books, each before those that it has foreign keys to. */
const TABLES = [
  'items',
  'links',
  'activity_events',
  'timeline_events',
  'characters',
  'locations',
  'media_assets',
  'style_profiles',
  'secrets',
  'organizations',
  'document_authors',
  'authors',
  'document_comments',
  'document_revisions',
  'ai_memories',
  'reference_books',
  'documents',
  'projects',
];

export async function resetWorkspaceForImport(ws: WorkspaceDatabase): Promise<void> {
  emptyWorkspace(ws);
  await ws.persist();
}

/** Deletes all projects and books in memory. Until the caller saves, the workspace's file keeps them. */
export function emptyWorkspace(ws: WorkspaceDatabase): void {
  const db = ws.database;
  db.savepoint(() => {
    for (const [table, entityType] of RICH_RECORDS) {
      for (const { id } of db.rows(`SELECT id FROM ${table}`)) {
        removeEntityRichSidecarRows(db, { entityType, entityId: String(id) });
      }
    }
    for (const table of TABLES) db.run(`DELETE FROM ${table}`);
    writeWorkspaceSetting(ws, 'professional_demo_v1', 'skipped');
    writeWorkspaceSetting(ws, 'professional_demo_v1_cleanup', 'skipped');
    writeWorkspaceSetting(ws, 'onboarding_complete', 'true');
  });
}
