import { writePluginRow } from '../database/features';
import { getWorkspacePreferences } from '../database/preferences';
import { reconcileReferenceLibraryNavigation } from '../database/schema/navigation';
import { getWorkspaceSetting, writeWorkspaceSetting } from '../database/settings';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';

export function introduceReferenceLibraryIfNeeded(ws: WorkspaceDatabase): void {
  introduceFeatureOnce(ws, 'reference-library', 'reference_library_default_v1');
  if (getWorkspaceSetting(ws, 'reference_library_navigation_v1') === 'true') return;
  const { navLayout, navOrderMode } = getWorkspacePreferences(ws);
  if (navLayout && navOrderMode === 'default') {
    const reconciled = reconcileReferenceLibraryNavigation(navLayout);
    if (reconciled !== navLayout) writeWorkspaceSetting(ws, 'nav_layout', JSON.stringify(reconciled));
  }
  writeWorkspaceSetting(ws, 'reference_library_navigation_v1', 'true');
}

export const introduceTagsIfNeeded = (ws: WorkspaceDatabase): void =>
  introduceFeatureOnce(ws, 'tags', 'tags_feature_default_v1');

/** Switches a new feature on, unless the author has already decided about it. */
function introduceFeatureOnce(ws: WorkspaceDatabase, feature: string, flag: string): void {
  if (getWorkspaceSetting(ws, flag) === 'true') return;
  const decided = ws.database.first('SELECT 1 FROM enabled_plugins WHERE plugin_id = :id', {
    ':id': feature,
  });
  if (!decided) writePluginRow(ws, feature, true);
  writeWorkspaceSetting(ws, flag, 'true');
}

/** Marks the onboarding of a used workspace as complete. Skipped while `ws.database` may be a copy for reading only. */
export function ensureOnboardingBackfill(ws: WorkspaceDatabase): void {
  if (ws.writesArePending || getWorkspaceSetting(ws, 'onboarding_complete') === 'true') return;
  const established = ws.database.number(`
    SELECT EXISTS (SELECT 1 FROM reference_entries)
      OR EXISTS (SELECT 1 FROM characters)
      OR EXISTS (SELECT 1 FROM locations)
      OR EXISTS (SELECT 1 FROM activity_events)
      OR (SELECT coalesce(sum(word_count), 0) > 0 OR count(*) > 2 FROM documents)
      OR (SELECT count(*) > 1 FROM projects)`);
  if (established) writeWorkspaceSetting(ws, 'onboarding_complete', 'true');
}
