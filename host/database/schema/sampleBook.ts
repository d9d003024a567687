import { removeEntityRichSidecarRows } from '../../storybible/richText/sidecar';
import { tryGetActiveProject } from '../projects';
import { getWorkspaceSetting, writeWorkspaceSetting } from '../settings';
import type { WorkspaceDatabase } from '../workspaceDatabase';

/** By this name the clean-up below knows the cast that the sample book was given. */
export const SAMPLE_PROTAGONIST = 'Rezuv Doduviza';

const PLACEHOLDER_NAMES = ['john', 'maria', 'new character', 'unnamed character'];

/**
 * Old workspaces came with a sample book. One that still holds it keeps the flag unset, so that the book can be
 * brought up to date; every other workspace is never looked at again.
 */
export function migrateProfessionalDemoIfNeeded(ws: WorkspaceDatabase): void {
  if (getWorkspaceSetting(ws, 'professional_demo_v1')) return;
  if (!findOldSampleBook(ws)) writeWorkspaceSetting(ws, 'professional_demo_v1', 'skipped');
}

/** The id of the book in the active project. */
export function findOldSampleBook(ws: WorkspaceDatabase): string | null {
  const project = tryGetActiveProject(ws);
  if (!project) return null;
  const books = ws.database.rows(
    `SELECT id, title FROM documents WHERE project_id = :project AND type = 'manuscript'
     ORDER BY sort_order, created_at`,
    { ':project': project.id },
  );
  const sample = books.find((book) => String(book.title).toLowerCase().includes('glass orchard'));
  return sample ? String(sample.id) : null;
}

/** Removes the nameless characters that the old sample book had beside its cast. */
export function migrateDemoPlaceholderCleanup(ws: WorkspaceDatabase): void {
  if (getWorkspaceSetting(ws, 'professional_demo_v1_cleanup')) return;
  if (getWorkspaceSetting(ws, 'professional_demo_v1') !== 'true') return;
  const project = tryGetActiveProject(ws);
  if (!project) throw new Error('No project exists.');
  const characters = ws.database
    .rows('SELECT id, name FROM characters WHERE project_id = :project', { ':project': project.id })
    .map(({ id, name }) => ({ id: String(id), name: String(name).trim().toLowerCase() }));
  const isSampleCast = characters.some(({ name }) => name === SAMPLE_PROTAGONIST.toLowerCase());
  if (isSampleCast) {
    const placeholders = characters.filter(({ name }) => PLACEHOLDER_NAMES.includes(name));
    for (const { id } of placeholders) ws.database.savepoint(() => removeCharacter(ws, id));
  }
  writeWorkspaceSetting(ws, 'professional_demo_v1_cleanup', isSampleCast ? 'true' : 'skipped');
}

function removeCharacter(ws: WorkspaceDatabase, id: string): void {
  ws.database.run(
    `DELETE FROM links WHERE (source_type = 'character' AND source_id = :id)
       OR (target_type = 'character' AND target_id = :id)`,
    { ':id': id },
  );
  removeEntityRichSidecarRows(ws.database, { entityType: 'character', entityId: id });
  ws.database.run('DELETE FROM characters WHERE id = :id', { ':id': id });
}
