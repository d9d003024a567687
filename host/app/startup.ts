import { ensureAIProviderStoreSeeded, initAIProviderStore } from '../ai/providerStore';
import { WorkspaceManager } from '../database/registry/workspaceManager';
import { persistDiscoveryDiagnostics } from '../safety/diagnostics';
import { runWorkspaceDiscovery } from '../safety/discovery';
import { prepareAnonymousAnalytics, recordAppStarted, trackVersionChange } from './analytics/consent';
import { actOnDecision } from './decision';
import {
  migrateWorkspaceAIProvidersToAppStore,
  migrateWorkspacePluginToolsToAppStore,
  migrateWorkspacePreferencesToAppStore,
} from './legacySettings';
import { initPluginToolsStore } from './pluginTools';
import { initAppPreferencesStore } from './preferences';
import { APP_VERSION, session } from './session';
import { startUpdates } from './updates';
import { createWindow } from './window';

export { createWindow };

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

/** From an empty process to the open window. The library is open, or its failure is recorded, before any request. */
export async function start(): Promise<void> {
  const { shell, dataFolder } = session;
  startUpdates();
  // Nobody waits for the analytics service.
  prepareAnonymousAnalytics(dataFolder, APP_VERSION).catch(() => {});
  const workspaceManager = new WorkspaceManager(dataFolder);
  session.workspaceManager = workspaceManager;
  initAppPreferencesStore(dataFolder);
  initAIProviderStore(dataFolder, shell.secrets);
  initPluginToolsStore(dataFolder);

  const { decision, diagnostics, candidates } = await runWorkspaceDiscovery({
    userDataPath: dataFolder,
    appVersion: APP_VERSION,
  });
  session.discoveryCandidates = candidates;
  session.discoveryDiagnostics = diagnostics;
  persistDiscoveryDiagnostics(dataFolder, diagnostics);
  await actOnDecision(decision);
  await migrateStores(workspaceManager);
  trackVersionChange();
  await createWindow();
  recordAppStarted();
}
