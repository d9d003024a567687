import {
  getDefaultAppToolPluginIds,
  isAppLevelToolPluginId,
  mergePluginIds,
  migrateLegacyPluginIds,
  splitPluginIdsByScope,
} from '../../shared/features/rules';
import { JsonFileStore } from '../database/jsonFileStore';

/** The tools enabled for all workspaces of this installation. Each workspace has its own list of other features. */
interface PluginToolsState {
  /** If true, an empty list means that every tool is off. Otherwise it stands for the default tools. */
  configured: boolean;
  enabledToolIds: string[];
}

function normalize(stored: unknown): PluginToolsState {
  if (typeof stored !== 'object' || stored === null) {
    return { configured: false, enabledToolIds: getDefaultAppToolPluginIds() };
  }
  const { configured, enabledToolIds: ids } = stored as Record<string, unknown>;
  const candidates = Array.isArray(ids)
    ? ids.filter((id) => typeof id === 'string')
    : getDefaultAppToolPluginIds();
  return { configured: Boolean(configured), enabledToolIds: toolsAmong(candidates) };
}

/** Returns the tools among plugins. For an empty list, `migrateLegacyPluginIds` would return the default plugins. */
const toolsAmong = (ids: readonly string[]): string[] =>
  ids.length === 0 ? [] : migrateLegacyPluginIds(ids).filter(isAppLevelToolPluginId);

const store = new JsonFileStore('Plugin tools', normalize);

export const initPluginToolsStore = (userDataPath: string): void => store.init(userDataPath, 'plugins.json');
export const hasPluginToolsFile = (): boolean => store.exists;

export function getAppToolPluginIds(): string[] {
  const { configured, enabledToolIds } = store.state;
  return configured || enabledToolIds.length > 0 ? [...enabledToolIds] : getDefaultAppToolPluginIds();
}

export const setAppToolPluginIds = (ids: readonly string[]): string[] => [
  ...store.write({ configured: true, enabledToolIds: toolsAmong(ids) }).enabledToolIds,
];

/** Stores the default tools of a new installation. `configured` stays false: the author hasn't chosen them. */
export const seedPluginToolsStore = (): void => {
  store.write(normalize(undefined));
};

export function setAppToolPluginEnabled(id: string, enabled: boolean): string[] {
  if (!isAppLevelToolPluginId(id)) throw new Error(`Not an app-level tool plugin: ${id}`);
  const others = getAppToolPluginIds();
  if (!enabled) return setAppToolPluginIds(others.filter((other) => other !== id));
  return setAppToolPluginIds(others.includes(id) ? others : [...others, id]);
}

/** The plugins enabled in a workspace, together with those enabled for all workspaces of this installation. */
export const mergeWorkspaceAndAppPluginIds = (workspaceIds: readonly string[]): string[] =>
  mergePluginIds(splitPluginIdsByScope(workspaceIds).workspace, getAppToolPluginIds());
