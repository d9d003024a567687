import {
  extensionPlugins,
  getDefaultWorkspaceFeatureIds,
  getExtensionById,
  getPackById,
  getStandaloneById,
  getWorkspaceFeatureById,
  getWorkspaceFeatureIds,
  type PluginSubFeature,
  pluginPacks,
  resolveFeatureIdFromPluginId,
  standalonePlugins,
  subFeatureKey,
  WORKSPACE_SCOPED_STANDALONE_IDS,
} from './tables';

const unique = (ids: Iterable<string>): string[] => [...new Set(ids)];

const keysOf = (owner: { id: string; subFeatures?: readonly PluginSubFeature[] }, only?: 'on by default') =>
  (owner.subFeatures ?? [])
    .filter((sub) => !only || sub.defaultEnabled)
    .map((sub) => subFeatureKey(owner.id, sub.id));

/** Converts ids of older versions to those of today's features, and removes duplicates. Unknown ids are kept. */
export const normalizeEnabledPluginIds = (enabledPluginIds: readonly string[]): string[] =>
  unique(enabledPluginIds.map((id) => resolveFeatureIdFromPluginId(id) ?? id));

export function applyWorkspaceFeatureToggle(
  enabledPluginIds: readonly string[],
  featureId: string,
  enabled: boolean,
): string[] {
  const feature = getWorkspaceFeatureById(featureId);
  if (!feature) return [...enabledPluginIds];
  const others = normalizeEnabledPluginIds(enabledPluginIds).filter((id) => id !== featureId);
  return enabled ? [...others, featureId] : others;
}

/** The features that are enabled together with a pack. */
export const getPackDefaultFeatureIds = (packId: string): string[] => {
  const pack = getPackById(packId);
  const keys = pack ? keysOf(pack, 'on by default') : [];
  return unique(keys.flatMap((key) => resolveFeatureIdFromPluginId(key) ?? []));
};

interface PluginKeyParts {
  packId: string;
  subFeatureId?: string;
}

export function parsePluginKey(pluginId: string): PluginKeyParts {
  const colon = pluginId.indexOf(':');
  if (colon < 0 || pluginId.startsWith('feature:')) return { packId: pluginId };
  return { packId: pluginId.slice(0, colon), subFeatureId: pluginId.slice(colon + 1) };
}

/** The ids of all features and plugins, by which the host recognizes unknown ones. Some are of older versions. */
export const getAllPluginIds = (): string[] =>
  unique([
    ...getWorkspaceFeatureIds(),
    ...pluginPacks.flatMap((pack) => [pack.id, ...keysOf(pack)]),
    ...standalonePlugins.flatMap((plugin) => [plugin.id, ...keysOf(plugin)]),
    ...extensionPlugins.map((plugin) => plugin.id),
  ]);

export const getDefaultEnabledPluginIds = (): string[] =>
  unique([
    ...pluginPacks.filter((pack) => pack.defaultEnabled).map((pack) => pack.id),
    ...getDefaultWorkspaceFeatureIds(),
    ...standalonePlugins
      .filter((plugin) => plugin.defaultEnabled)
      .flatMap((plugin) => [plugin.id, ...keysOf(plugin, 'on by default')]),
    ...extensionPlugins.filter((plugin) => plugin.defaultEnabled).map((plugin) => plugin.id),
  ]);

/** Whether a plugin is a tool. Tools are enabled for the whole installation, all others for a single workspace. */
export const isAppLevelToolPluginId = (pluginId: string): boolean =>
  getExtensionById(pluginId) !== undefined ||
  standalonePlugins
    .filter((plugin) => !WORKSPACE_SCOPED_STANDALONE_IDS.has(plugin.id))
    .some((plugin) => plugin.id === pluginId || keysOf(plugin).includes(pluginId));

export const getDefaultAppToolPluginIds = (): string[] =>
  getDefaultEnabledPluginIds().filter(isAppLevelToolPluginId);

interface PluginIdScopes {
  tools: string[];
  workspace: string[];
}

export const splitPluginIdsByScope = (pluginIds: readonly string[]): PluginIdScopes => ({
  tools: pluginIds.filter(isAppLevelToolPluginId),
  workspace: pluginIds.filter((id) => !isAppLevelToolPluginId(id)),
});

export const mergePluginIds = (workspaceIds: readonly string[], toolIds: readonly string[]): string[] =>
  normalizeEnabledPluginIds([...workspaceIds, ...toolIds]);

/** The ids of sections in the oldest version, still without a prefix. It had modes such as "blog-mode", not packs. */
const OLDEST_SECTIONS = new Set([
  'manuscripts',
  'worldbuilding',
  'characters',
  'authors',
  'timeline',
  'research',
  'notes',
]);
const OLDEST_MODES = new Map([
  ['blog-mode', 'blog'],
  ['newsletter-mode', 'newsletter'],
  ['serial-mode', 'serial-fiction'],
]);
const AUTHOR_PACK_ID = 'author-worldbuilder';

/** Whether the id occurs only in lists that an older version has stored. */
export const isOlderSchemeId = (id: string): boolean =>
  OLDEST_SECTIONS.has(id) ||
  OLDEST_MODES.has(id) ||
  id === 'nonfiction-mode' ||
  (resolveFeatureIdFromPluginId(id) ?? id) !== id;

/**
 * Converts a stored list of enabled ids to the ids of this version. A list without any pack counts as one of the
 * oldest version, which had none, even if the author has only switched all packs off.
 */
export function migrateLegacyPluginIds(enabledPluginIds: readonly string[]): string[] {
  // These two ids may have been added to a list of any version, so they don't show how old the list is.
  const isSetAside = (id: string) => id === 'reference-library' || id === 'tags';
  const setAside = enabledPluginIds.filter(isSetAside);
  const others = enabledPluginIds.filter((id) => !isSetAside(id));
  if (setAside.length > 0 && others.length === 0) return unique(setAside);

  const mapped = normalizeEnabledPluginIds(others);
  const migrated = mapped.some(getPackById) ? keepNotesWithResearch(mapped) : migrateOldestScheme(others);
  return unique([...migrated, ...setAside]);
}

/** In older versions the Research section also listed notes, so a workspace with Research needs Notes too. */
function keepNotesWithResearch(ids: string[]): string[] {
  const needsNotes = ids.includes(AUTHOR_PACK_ID) && ids.includes('feature:research');
  return needsNotes ? unique([...ids, 'feature:notes']) : ids;
}

function migrateOldestScheme(ids: readonly string[]): string[] {
  const kept = ids.flatMap((id) => {
    if (OLDEST_SECTIONS.has(id)) return subFeatureKey(AUTHOR_PACK_ID, id);
    const pack = getPackById(OLDEST_MODES.get(id) ?? '');
    if (pack) return [pack.id, ...keysOf(pack)];
    return getStandaloneById(id) || getExtensionById(id) ? id : [];
  });
  if (ids.some((id) => OLDEST_SECTIONS.has(id) || id === 'nonfiction-mode')) kept.push(AUTHOR_PACK_ID);
  if (kept.length === 0) return getDefaultEnabledPluginIds();
  if (!kept.some(getPackById)) {
    const pack = pluginPacks.find((candidate) => candidate.defaultEnabled) ?? pluginPacks[0];
    if (pack) kept.push(pack.id, ...keysOf(pack, 'on by default'));
  }
  return normalizeEnabledPluginIds(kept);
}
