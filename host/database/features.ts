import {
  applyWorkspaceFeatureToggle,
  getAllPluginIds,
  getDefaultEnabledPluginIds,
  getPackDefaultFeatureIds,
  isOlderSchemeId,
  migrateLegacyPluginIds,
  normalizeEnabledPluginIds,
  parsePluginKey,
} from '../../shared/features/rules';
import {
  extensionPlugins,
  getExtensionById,
  getPackById,
  getStandaloneById,
  resolveFeatureIdFromPluginId,
  standalonePlugins,
  subFeatureKey,
} from '../../shared/features/tables';
import { getWorkspaceSetting, writeWorkspaceSetting } from './settings';
import type { WorkspaceDatabase } from './workspaceDatabase';

/*
 * Which features are enabled. In the table `enabled_plugins`, a feature whose `enabled` is 0 was switched off. One
 * without a row is off too, but a later version may enable it. Until the author has chosen any, the defaults apply.
 */

interface PluginPreferences {
  enabledPluginIds: string[];
}

const getRawEnabledPluginIds = (ws: WorkspaceDatabase): string[] =>
  ws.database
    .rows('SELECT plugin_id FROM enabled_plugins WHERE enabled = 1 ORDER BY plugin_id')
    .map((row) => String(row.plugin_id));

const isPluginEnabledInDb = (ws: WorkspaceDatabase, pluginId: string): boolean =>
  ws.database.number('SELECT count(*) FROM enabled_plugins WHERE plugin_id = :id AND enabled = 1', {
    ':id': pluginId,
  }) > 0;

export const isPluginsConfigured = (ws: WorkspaceDatabase): boolean =>
  getWorkspaceSetting(ws, 'plugins_configured') === 'true';

export function getEnabledPluginIds(ws: WorkspaceDatabase): string[] {
  const stored = getRawEnabledPluginIds(ws);
  if (stored.length) return inCurrentScheme(ws, stored);
  return isPluginsConfigured(ws) ? [] : getDefaultEnabledPluginIds();
}

/**
 * Converts the stored ids of enabled features to today's. Packs are groups of features. The oldest version had none, so
 * a list without any pack is taken for one of that version, unless the author has switched all packs off.
 */
function inCurrentScheme(ws: WorkspaceDatabase, ids: string[]): string[] {
  const isChosen = isPluginsConfigured(ws) && !ids.some((id) => getPackById(id) || isOlderSchemeId(id));
  return isChosen ? normalizeEnabledPluginIds(ids) : migrateLegacyPluginIds(ids);
}

const getPluginPreferences = (ws: WorkspaceDatabase): PluginPreferences => ({
  enabledPluginIds: getEnabledPluginIds(ws),
});

export function writePluginRow(ws: WorkspaceDatabase, pluginId: string, enabled: boolean): void {
  ws.database.run(
    `INSERT INTO enabled_plugins (plugin_id, enabled, updated_at) VALUES (:id, :enabled, :now)
     ON CONFLICT (plugin_id) DO UPDATE SET enabled = excluded.enabled, updated_at = excluded.updated_at`,
    { ':id': pluginId, ':enabled': enabled ? 1 : 0, ':now': new Date().toISOString() },
  );
}

function replaceEnabledPluginIds(ws: WorkspaceDatabase, pluginIds: readonly string[]): void {
  ws.database.run('DELETE FROM enabled_plugins');
  for (const id of pluginIds) writePluginRow(ws, id, true);
}

async function setPluginEnabled(
  ws: WorkspaceDatabase,
  { pluginId, enabled }: { pluginId: string; enabled: boolean },
): Promise<PluginPreferences> {
  writeWorkspaceSetting(ws, 'plugins_configured', 'true');
  try {
    ws.database.savepoint(() => togglePlugin(ws, pluginId, enabled));
  } finally {
    await ws.persist(); // saves that the author has chosen features, even if `togglePlugin` throws
  }
  return getPluginPreferences(ws);
}

function togglePlugin(ws: WorkspaceDatabase, pluginId: string, enabled: boolean): void {
  const featureId = resolveFeatureIdFromPluginId(pluginId);
  if (featureId) {
    const current = normalizeEnabledPluginIds(getEnabledPluginIds(ws));
    replaceEnabledPluginIds(ws, applyWorkspaceFeatureToggle(current, featureId, enabled));
    return;
  }
  const { packId, subFeatureId } = parsePluginKey(pluginId);
  if (subFeatureId === undefined) toggleWholePlugin(ws, pluginId, enabled);
  else toggleSubFeature(ws, packId, subFeatureId, enabled);
}

function toggleWholePlugin(ws: WorkspaceDatabase, pluginId: string, enabled: boolean): void {
  const standalone = getStandaloneById(pluginId);
  if (!getPackById(pluginId) && !standalone && !getExtensionById(pluginId)) {
    const kind = pluginId.startsWith('feature:') ? 'workspace feature' : 'plugin';
    throw new Error(`Unknown ${kind}: ${pluginId}`);
  }
  writePluginRow(ws, pluginId, enabled);
  if (enabled) for (const id of getPackDefaultFeatureIds(pluginId)) writePluginRow(ws, id, true);
  else
    for (const sub of standalone?.subFeatures ?? [])
      writePluginRow(ws, subFeatureKey(pluginId, sub.id), false);
}

function toggleSubFeature(ws: WorkspaceDatabase, ownerId: string, subId: string, enabled: boolean): void {
  const key = subFeatureKey(ownerId, subId);
  const owner = getPackById(ownerId) ?? getStandaloneById(ownerId);
  if (!owner?.subFeatures?.some((sub) => sub.id === subId)) {
    throw new Error(`Unknown plugin sub-feature: ${key}`);
  }
  if (enabled && !isPluginEnabledInDb(ws, ownerId)) writePluginRow(ws, ownerId, true);
  writePluginRow(ws, key, enabled);
}

/** Enables exactly these features. Unknown ids are ignored. */
export function writeEnabledPluginIds(ws: WorkspaceDatabase, pluginIds: readonly string[]): void {
  const known = new Set(getAllPluginIds());
  writeWorkspaceSetting(ws, 'plugins_configured', 'true');
  replaceEnabledPluginIds(ws, normalizeEnabledPluginIds(pluginIds.filter((id) => known.has(id))));
}

async function setEnabledPluginIds(
  ws: WorkspaceDatabase,
  pluginIds: readonly string[],
): Promise<PluginPreferences> {
  writeEnabledPluginIds(ws, pluginIds);
  await ws.persist();
  return getPluginPreferences(ws);
}

/** Called when a workspace is opened: converts the ids of an earlier version. An id that was switched off stays off. */
export function migratePluginPreferencesIfNeeded(ws: WorkspaceDatabase): void {
  const stored = getRawEnabledPluginIds(ws);
  if (!stored.length) return;
  const migrated = inCurrentScheme(ws, stored);
  if (migrated.length === stored.length && migrated.every((id) => stored.includes(id))) return;
  ws.database.run('DELETE FROM enabled_plugins WHERE enabled = 1');
  const off = new Set(ws.database.rows('SELECT plugin_id FROM enabled_plugins').map((row) => row.plugin_id));
  for (const id of migrated) if (!off.has(id)) writePluginRow(ws, id, true);
}

/** Called when a workspace is opened: enables new default plugins, unless the author has ever chosen features. */
export function migrateExtensionPluginsIfNeeded(ws: WorkspaceDatabase): void {
  if (isPluginsConfigured(ws)) return;
  const known = new Set(
    ws.database.rows('SELECT plugin_id FROM enabled_plugins').map((row) => row.plugin_id),
  );
  for (const plugin of [...extensionPlugins, ...standalonePlugins]) {
    if (plugin.defaultEnabled && !known.has(plugin.id)) writePluginRow(ws, plugin.id, true);
  }
}

export const featureOperations = {
  coordinated: { setPluginEnabled, setEnabledPluginIds },
  direct: { getEnabledPluginIds, getPluginPreferences, isPluginEnabledInDb, isPluginsConfigured },
};
