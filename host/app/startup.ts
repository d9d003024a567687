import { ensureAIProviderStoreSeeded, initAIProviderStore } from '../ai/providerStore';
import { loadingOnce } from '../database/databaseFile';
import { persistDiscoveryDiagnostics } from '../safety/diagnostics';
import { runWorkspaceDiscovery } from '../safety/discovery';
import type { ShellWindow } from '../shell';
import { speak } from '../shell/language';
import { WorkspaceManager } from '../workspace/workspaceManager';
import { prepareAnonymousAnalytics, recordAppStarted, trackVersionChange } from './analytics/consent';
import { actOnDecision } from './decision';
import {
  migrateWorkspaceAIProvidersToAppStore,
  migrateWorkspacePluginToolsToAppStore,
  migrateWorkspacePreferencesToAppStore,
} from './legacySettings';
import { initLibraryNotices } from './libraryNotices';
import { initPluginToolsStore } from './pluginTools';
import { getAppPreferences, initAppPreferencesStore } from './preferences';
import { serveWindow } from './serveWindow';
import { APP_VERSION, session } from './session';
import { startUpdates } from './updates';
import { openMainWindow } from './window';

/** Settings that older versions kept in each workspace move to the application's own stores. */
async function migrateStores(workspaceManager: WorkspaceManager): Promise<void> {
  try {
    const { recent } = await workspaceManager.listWorkspaces();
    const known = [...recent, ...session.discoveryCandidates].map(({ path }) => path).filter(Boolean);
    const paths = [...new Set(known)];
    await migrateWorkspacePreferencesToAppStore(session.dataFolder, paths);
    await migrateWorkspaceAIProvidersToAppStore(session.dataFolder, paths);
    await migrateWorkspacePluginToolsToAppStore(session.dataFolder, paths);
    ensureAIProviderStoreSeeded();
  } catch {
    // An unreadable old workspace must not keep the window from opening.
    try {
      ensureAIProviderStoreSeeded();
    } catch {}
  }
}

/** Finds the author's library and opens it, or leaves the reason for Recovery. */
async function openLibrary(workspaceManager: WorkspaceManager): Promise<void> {
  const { dataFolder } = session;
  const { decision, diagnostics, candidates } = await runWorkspaceDiscovery({
    userDataPath: dataFolder,
    appVersion: APP_VERSION,
  });
  session.discoveryCandidates = candidates;
  session.discoveryDiagnostics = diagnostics;
  persistDiscoveryDiagnostics(dataFolder, diagnostics);
  await actOnDecision(decision);
  await migrateStores(workspaceManager);
}

export const createWindow = async (): Promise<void> => serveWindow(await openMainWindow());

/** The library is open, or its failure is recorded, before the first request of the opening window is answered. */
export async function start(window: Promise<ShellWindow>): Promise<void> {
  const { shell, dataFolder } = session;
  startUpdates();
  // Nobody waits for the analytics service.
  prepareAnonymousAnalytics(dataFolder, APP_VERSION).catch(() => {});
  const workspaceManager = new WorkspaceManager(dataFolder);
  session.workspaceManager = workspaceManager;
  initAppPreferencesStore(dataFolder);
  speak(() => getAppPreferences().locale);
  initAIProviderStore(dataFolder, shell.secrets);
  initPluginToolsStore(dataFolder);
  initLibraryNotices(dataFolder);
  await loadingOnce(() => openLibrary(workspaceManager));
  trackVersionChange();
  // The page still loads. What fails here fails again when it asks, and is told there.
  await session.database?.prepareSnapshot().catch(() => {});
  serveWindow(await window);
  recordAppStarted();
}
