/*
 * Answers what a list of enabled ids means for the user interface: which sections, packs and
 * plugins are on, and which kind of writing they make up. It also offers the choices of onboarding
 * and turns the answer into such a list. The functions keep no state and take the list as an
 * argument. Questions about features normalise it first and so accept older ids, while packs and
 * plugins are looked up by their exact id.
 */
import { getPackDefaultFeatureIds, normalizeEnabledPluginIds } from './rules';
import {
  extensionPlugins,
  getStandaloneById,
  pluginPacks,
  resolveFeatureIdFromPluginId,
  standalonePlugins,
  subFeatureKey,
  type WorkflowMode,
  type WorkspaceFeature,
  workspaceFeatures,
} from './tables';

/** The sections that can be switched off, in their default order, each with the name of its icon in lucide-react. */
export const navIcons = {
  manuscripts: 'BookOpen',
  characters: 'Users',
  items: 'Box',
  worldbuilding: 'Map',
  timeline: 'Clock',
  authors: 'PenLine',
  'writing-stats': 'ChartLine',
  notes: 'NotebookPen',
  research: 'Telescope',
  'blog-posts': 'Newspaper',
  'newsletter-issues': 'Mail',
  graph: 'GitFork',
  library: 'Library',
  'reference-library': 'Library',
  tags: 'Tags',
  media: 'Image',
} as const;

/**
 * Taken from navIcons, so a new section key has to be added there before it can be shown.
 */
type RegistryNavKey = keyof typeof navIcons;
export type NavIconName = (typeof navIcons)[RegistryNavKey];

interface EnabledNavItem {
  key: RegistryNavKey;
  label: string;
  icon: NavIconName;
}

export interface OnboardingPluginItem {
  id: string;
  name: string;
  description: string;
  kind: 'pack' | 'tool';
  status: string;
}

export function getOnboardingPluginItems(): OnboardingPluginItem[] {
  // Takes the kind first, so that the result can be passed to map. It copies the named fields,
  // which leaves out the rest, such as sub-features.
  const item =
    (kind: OnboardingPluginItem['kind']) =>
    ({ id, name, description, status }: Omit<OnboardingPluginItem, 'kind'>) => ({
      id,
      name,
      description,
      kind,
      status,
    });
  return [...pluginPacks.map(item('pack')), ...[...standalonePlugins, ...extensionPlugins].map(item('tool'))];
}

/** Converts what the author chose during onboarding to a list of enabled ids. A pack also enables its features. */
export function buildEnabledPluginIdsFromSelection(selectedPackAndToolIds: readonly string[]): string[] {
  const isSelected = ({ id }: { id: string }) => selectedPackAndToolIds.includes(id);
  // Goes through the tables and not the selection, so the result has table order and unknown ids
  // vanish. A feature shared by two selected packs occurs twice.
  return [
    ...pluginPacks.filter(isSelected).flatMap((pack) => [pack.id, ...getPackDefaultFeatureIds(pack.id)]),
    ...[...standalonePlugins, ...extensionPlugins].filter(isSelected).map((plugin) => plugin.id),
  ];
}

export const isWorkspaceFeatureEnabled = (featureId: string, ids: readonly string[]): boolean =>
  normalizeEnabledPluginIds(ids).includes(featureId);

function getEnabledWorkspaceFeatures(ids: readonly string[]): WorkspaceFeature[] {
  const enabled = new Set(normalizeEnabledPluginIds(ids));
  // Filtering the table gives its order and drops unknown ids.
  return workspaceFeatures.filter((feature) => enabled.has(feature.id));
}

export const isPackEnabled = (packId: string, ids: readonly string[]): boolean => ids.includes(packId);

/** A sub-feature that became a workspace feature no longer depends on its pack. */
export function isSubFeatureEnabled(packId: string, subFeatureId: string, ids: readonly string[]): boolean {
  const key = subFeatureKey(packId, subFeatureId);
  const featureId = resolveFeatureIdFromPluginId(key);
  // For a key that became a feature the pack is not asked: "blog:notes" counts as enabled if the
  // list has just "feature:notes".
  return featureId
    ? isWorkspaceFeatureEnabled(featureId, ids)
    : isPackEnabled(packId, ids) && ids.includes(key);
}

/**
 * Needs three things: the plugin defines the sub-feature, and both the plugin's id and the
 * combined key are in the list.
 */
export const isStandaloneSubFeatureEnabled = (
  standaloneId: string,
  subFeatureId: string,
  ids: readonly string[],
): boolean =>
  (getStandaloneById(standaloneId)?.subFeatures ?? []).some((sub) => sub.id === subFeatureId) &&
  ids.includes(standaloneId) &&
  ids.includes(subFeatureKey(standaloneId, subFeatureId));

/**
 * An enabled plugin whose status is not "available" stays unusable.
 */
export const canUseStandalonePlugin = (pluginId: string, ids: readonly string[]): boolean =>
  ids.includes(pluginId) && getStandaloneById(pluginId)?.status === 'available';

export const isExtensionPluginEnabled = (pluginId: string, ids: readonly string[]): boolean =>
  ids.includes(pluginId);

/** The kind of writing that the enabled pack is made for: "other" for several packs, "novel" without any. */
export function getActiveWorkflowMode(ids: readonly string[]): WorkflowMode {
  const enabled = pluginPacks.filter((pack) => isPackEnabled(pack.id, ids));
  // Has to come before the next return, which would otherwise report the mode of the first pack.
  if (enabled.length > 1) return 'other';
  return enabled[0]?.workflowMode ?? 'novel';
}

export function getEnabledNavItems(ids: readonly string[]): EnabledNavItem[] {
  const sections = [
    ...getEnabledWorkspaceFeatures(ids),
    ...standalonePlugins.filter((plugin) => canUseStandalonePlugin(plugin.id, ids)),
  ];
  // Walking the keys of navIcons fixes the order of the sections. A key without an enabled section
  // gives an empty array, which flatMap removes.
  return (Object.keys(navIcons) as RegistryNavKey[]).flatMap((key) => {
    const section = sections.find((candidate) => candidate.navKey === key);
    return section ? { key, label: section.name, icon: navIcons[key] } : [];
  });
}

/**
 * Expects a section key and not a plugin id: "graph" is found when "graph-view" is enabled.
 */
export const isNavSectionEnabled = (navKey: string, ids: readonly string[]): boolean =>
  getEnabledNavItems(ids).some((item) => item.key === navKey);
