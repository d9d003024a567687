import type { RichEntityType } from '../../shared/records/richText';
import { writeWorkspaceSetting } from '../database/settings';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { removeEntityRichSidecarRows } from '../storybible/richText/sidecar';

const RICH_RECORDS: [table: string, entityType: RichEntityType][] = [
  ['characters', 'character'],
  ['timeline_events', 'timeline_event'],
  ['organizations', 'organization'],
];

/** What belongs to projects and books, each before what it refers to. */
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

/** Empties the workspace for an import that replaces its library. Whoever calls it has taken a copy. */
export async function resetWorkspaceForImport(ws: WorkspaceDatabase): Promise<void> {
  emptyWorkspace(ws);
  await ws.persist();
}

/** The same without writing it: the file keeps the old library until the new one is complete. */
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
