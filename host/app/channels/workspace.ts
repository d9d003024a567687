import type { Handlers } from '../../../shared/bridge';
import type { WorkspaceSnapshot } from '../../../shared/records';
import { readCover } from '../../database/media/bookCovers';
import { translate } from '../../shell/language';
import type { WorkspaceManager } from '../../workspace/workspaceManager';
import { recordOnboardingCompleted } from '../analytics/consent';
import { appState, getDatabase } from '../appState';
import { dismissLibraryNotice, listLibraryNotices } from '../libraryNotices';
import { openNewerVersion, readNewerVersion } from '../newerVersion';
import {
  completeOnboardingWithAppLevel,
  getMergedPluginPreferences,
  savePreferencesWithAppLevel,
  setEnabledPluginIdsWithAppLevel,
  setPluginEnabledWithAppLevel,
  withAppLevelState,
} from '../overlay';
import { createWorkspace, deleteWorkspace, switchToWorkspace } from '../workspaces';
import { backups } from './backups';
import { forwards } from './forwards';
import { atticusImport } from './imports';
import { portable } from './portable';
import type { Sender } from './sender';

function requireManager(): WorkspaceManager {
  if (!appState.workspaceManager) throw new Error('Workspace manager unavailable.');
  return appState.workspaceManager;
}

const overlaid = ({ snapshot }: { snapshot: WorkspaceSnapshot }) => ({
  snapshot: withAppLevelState(snapshot),
});

export const workspace: Handlers<Sender>['workspace'] = {
  ...atticusImport,
  ...backups,
  ...portable,

  async markOnboardingComplete() {
    const database = getDatabase();
    await database.markOnboardingComplete();
    return withAppLevelState(await database.getWorkspaceSnapshot());
  },
  async completeOnboarding(input) {
    const snapshot = await completeOnboardingWithAppLevel(getDatabase(), input);
    recordOnboardingCompleted();
    return snapshot;
  },
  savePreferences: async (changes) => ({
    preferences: await savePreferencesWithAppLevel(getDatabase(), changes),
  }),
  async createFirstBook(input) {
    const database = getDatabase();
    if (input.coverImagePath) await readCover(database, input.coverImagePath);
    return overlaid(await database.createFirstBook(input));
  },

  listNotices: listLibraryNotices,
  forgetNotice: dismissLibraryNotice,
  listDirectories: () => appState.workspaceManager?.listWorkspaces() ?? { activePath: '', recent: [] },
  async pickDirectory() {
    const { shell } = appState;
    const [path] = await shell.openDialog({
      title: translate('Import workspace folder'),
      choose: 'folder',
      startIn: shell.documentsFolder(),
    });
    if (path === undefined) return { canceled: true, snapshot: null };
    return { canceled: false, snapshot: await switchToWorkspace(path, { window: this.window }) };
  },
  async create({ name }) {
    return { snapshot: await createWorkspace(requireManager(), name, this.window) };
  },
  async switchDirectory(path) {
    return { snapshot: await switchToWorkspace(path, { window: this.window }) };
  },
  readNewerVersion,
  openNewerVersion,
  async renameDirectory({ workspacePath, newName }) {
    const manager = requireManager();
    await manager.renameWorkspacePath(workspacePath, newName);
    return { snapshot: null, workspaces: await manager.listWorkspaces() };
  },
  deleteDirectory({ workspacePath }) {
    return deleteWorkspace(requireManager(), workspacePath, this.window);
  },
};

export const search: Handlers<Sender>['search'] = forwards({
  getWorkspaceCorpus: 'getWorkspaceSearchCorpus',
});

export const project: Handlers<Sender>['project'] = {
  ...forwards({ save: 'saveProject' }),
  setActive: async (input) => overlaid(await getDatabase().setActiveProject(input)),
  create: async (input) => overlaid(await getDatabase().createProject(input)),
};

export const plugins: Handlers<Sender>['plugins'] = {
  getEnabled: () => getMergedPluginPreferences(getDatabase()),
  setEnabled: (input) => setPluginEnabledWithAppLevel(getDatabase(), input),
  setEnabledIds: ({ pluginIds }) => setEnabledPluginIdsWithAppLevel(getDatabase(), pluginIds),
};
