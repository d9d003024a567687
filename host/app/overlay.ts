import { isAppLevelToolPluginId, splitPluginIdsByScope } from '../../shared/features/rules';
import { isAppLocale } from '../../shared/locales';
import type { OnboardingInput, WorkspacePreferences, WorkspaceSnapshot } from '../../shared/records';
import { isAppThemeMode } from '../../shared/themes';
import { getAIProviderWithoutKey } from '../ai/providerStore';
import { getEffectiveEnabledPluginIds, type WorkspaceFeatures } from './gates';
import {
  getAppToolPluginIds,
  mergeWorkspaceAndAppPluginIds,
  setAppToolPluginEnabled,
  setAppToolPluginIds,
} from './pluginTools';
import { getAppPreferences, setAppPreferences } from './preferences';

/*
 * The interface sees one set of preferences and features, but some belong to the application and some to the open
 * workspace. This module merges them for the interface, and stores each change where it belongs.
 */

/** The settings of the open workspace that this module changes. */
interface WorkspaceSettings extends WorkspaceFeatures {
  setPluginEnabled(input: { pluginId: string; enabled: boolean }): Promise<unknown>;
  setEnabledPluginIds(pluginIds: string[]): Promise<unknown>;
  saveWorkspacePreferences(changes: Partial<WorkspacePreferences>): Promise<WorkspacePreferences>;
  completeOnboarding(input: { enabledPluginIds: string[] }): Promise<WorkspaceSnapshot>;
}

interface EnabledFeatures {
  enabledPluginIds: string[];
}

const effectiveEnabledPluginIds = mergeWorkspaceAndAppPluginIds;

export const getMergedPluginPreferences = (database: WorkspaceFeatures): EnabledFeatures => ({
  enabledPluginIds: getEffectiveEnabledPluginIds(database),
});

function withAppPreferences(preferences: WorkspacePreferences): WorkspacePreferences {
  const { theme, locale } = getAppPreferences();
  return { ...preferences, theme: theme ?? preferences.theme, locale: locale ?? preferences.locale };
}

/** Adds the application's own settings to a workspace's snapshot. Every snapshot for the interface needs this. */
export const withAppLevelState = <Snapshot extends WorkspaceSnapshot>(snapshot: Snapshot): Snapshot => ({
  ...snapshot,
  aiProvider: getAIProviderWithoutKey(),
  enabledPluginIds: effectiveEnabledPluginIds(snapshot.enabledPluginIds),
  preferences: withAppPreferences(snapshot.preferences),
});

export async function savePreferencesWithAppLevel(
  database: WorkspaceSettings,
  input: Partial<WorkspacePreferences>,
): Promise<WorkspacePreferences> {
  const { theme, locale, ...workspacePart } = input;
  const appPart = { ...(theme !== undefined && { theme }), ...(locale !== undefined && { locale }) };
  if (Object.keys(appPart).length > 0) setAppPreferences(appPart);
  return withAppPreferences(await database.saveWorkspacePreferences(workspacePart));
}

export async function completeOnboardingWithAppLevel(
  database: WorkspaceSettings,
  { enabledPluginIds, choosesTools, theme, locale }: OnboardingInput,
): Promise<WorkspaceSnapshot> {
  const { tools, workspace } = splitPluginIdsByScope(enabledPluginIds);
  setAppToolPluginIds(choosesTools || tools.length > 0 ? tools : getAppToolPluginIds());
  const chosen = { ...(isAppThemeMode(theme) && { theme }), ...(isAppLocale(locale) && { locale }) };
  if (Object.keys(chosen).length > 0) setAppPreferences(chosen);
  return withAppLevelState(await database.completeOnboarding({ enabledPluginIds: workspace }));
}

export async function setPluginEnabledWithAppLevel(
  database: WorkspaceSettings,
  { pluginId, enabled }: { pluginId: string; enabled: boolean },
): Promise<EnabledFeatures> {
  if (isAppLevelToolPluginId(pluginId)) setAppToolPluginEnabled(pluginId, enabled);
  else await database.setPluginEnabled({ pluginId, enabled });
  return getMergedPluginPreferences(database);
}

export async function setEnabledPluginIdsWithAppLevel(
  database: WorkspaceSettings,
  pluginIds: readonly string[],
): Promise<EnabledFeatures> {
  const { tools, workspace } = splitPluginIdsByScope(pluginIds);
  setAppToolPluginIds(tools);
  await database.setEnabledPluginIds(workspace);
  return getMergedPluginPreferences(database);
}
