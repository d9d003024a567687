import type { DiscoveryDiagnostics } from '../../shared/records';
import { applyGateToDiagnostics, persistDiscoveryDiagnostics } from '../safety/diagnostics';
import { diagnoseActive, runWorkspaceDiscovery, type WorkspaceDiscoveryDecision } from '../safety/discovery';
import { chooseSnapFirstRunWorkspace, isSnapPackage } from '../safety/firstRun';
import { assertLibrarySafety, type LibrarySafetyGateResult } from '../safety/gate';
import { normalizePath } from '../safety/paths';
import { readConfigFile, writeWorkspaceConfigActive } from '../safety/registry';
import {
  EMPTY_SIGNALS,
  evaluateWorkspaceDataSignals,
  requireUserData,
  type WorkspaceDataEvaluation,
} from '../safety/signals';
import { markLibrarySafetyBlocked, markLibrarySafetyPassed, markStartupFailure } from '../safety/state';
import { APP_VERSION, appState, closeDatabase } from './appState';
import { askFirstRunAction, showInvalidLibrary } from './snapDialogs';
import { openWorkspaceSafely } from './workspaces';

type PathDecision = Exclude<WorkspaceDiscoveryDecision, { kind: 'NeedsRecovery' }>;

function noteDiagnostics(change: Partial<DiscoveryDiagnostics>): void {
  if (!appState.discoveryDiagnostics) return;
  appState.discoveryDiagnostics = { ...appState.discoveryDiagnostics, ...change };
  persistDiscoveryDiagnostics(appState.dataFolder, appState.discoveryDiagnostics);
}

function runGate(
  decision: WorkspaceDiscoveryDecision,
  activeState: WorkspaceDataEvaluation['state'],
): LibrarySafetyGateResult {
  return assertLibrarySafety({
    decision,
    candidates: appState.discoveryCandidates,
    activeState,
    diagnosticsPresent: true,
    packaged: appState.shell.packaged,
  });
}

function noteGate(gate: Pick<LibrarySafetyGateResult, 'passed' | 'failedChecks'>): void {
  if (appState.discoveryDiagnostics)
    noteDiagnostics(applyGateToDiagnostics(appState.discoveryDiagnostics, gate));
}

async function failStartup(text: string): Promise<void> {
  markStartupFailure(new Error(text));
  await closeDatabase();
}

async function recordActive(path: string): Promise<void> {
  await writeWorkspaceConfigActive(appState.dataFolder, path);
  await appState.workspaceManager?.setActiveWorkspacePath(path);
}

/**
 * The first start of a Snap package asks the author for an existing library, because the search can't see those outside
 * the Snap. Before a new library is created, the search runs again: one may have appeared meanwhile.
 */
async function chooseFirstWorkspace(defaultPath: string): Promise<{ path: string; create: boolean }> {
  const { shell, dataFolder } = appState;
  const choice = await chooseSnapFirstRunWorkspace({
    platform: shell.platform,
    env: process.env,
    firstInstallAllowed: true,
    defaultPath,
    chooseAction: askFirstRunAction,
    showInvalidLibrary,
    chooseDirectory: async () => (await shell.openDialog({ title: '', choose: 'folder' })).at(0),
    evaluatePath: evaluateWorkspaceDataSignals,
  });
  if (choice.create && shell.packaged && isSnapPackage(shell.platform, process.env)) {
    const { decision } = await runWorkspaceDiscovery({ userDataPath: dataFolder, appVersion: APP_VERSION });
    if (decision.kind !== 'CreateFirstInstall' || !runGate(decision, 'missing').passed)
      throw new Error('Library state changed. Choose an existing library in Recovery.');
  }
  return choice;
}

async function createFirstInstall(decision: PathDecision): Promise<void> {
  const gate = runGate(decision, 'missing');
  noteGate(gate);
  if (!gate.passed) return failStartup(decision.reasonDetail);
  const { path, create } = await chooseFirstWorkspace(decision.path);
  await openWorkspaceSafely(path, create);
  await recordActive(path);
  noteDiagnostics({ selectedPath: path, decision: create ? 'CreateFirstInstall' : 'OpenPath' });
  markLibrarySafetyPassed();
}

async function openFound(decision: PathDecision): Promise<void> {
  const { path, reasonCode, reasonDetail } = decision;
  await openWorkspaceSafely(path, reasonCode === 'first_install_create_default');
  const gate = runGate(decision, (await evaluateWorkspaceDataSignals(path)).state);
  noteGate(gate);
  if (!gate.passed) return failStartup(appState.discoveryDiagnostics?.reasonDetail ?? reasonDetail);
  await recordActive(path);
  markLibrarySafetyPassed();
}

/** Opens the library that was open last. Returns false if that fails: the caller must then search for libraries. */
export async function openActiveLibrary(): Promise<boolean> {
  const { dataFolder } = appState;
  const path = normalizePath(readConfigFile(dataFolder).activePath);
  if (!path) return false;
  let signals = { ...EMPTY_SIGNALS };
  try {
    await openWorkspaceSafely(path, false, {
      judge: (database) => {
        signals = requireUserData(database);
      },
    });
  } catch {
    return false;
  }
  appState.discoveryDiagnostics = diagnoseActive(
    { userDataPath: dataFolder, appVersion: APP_VERSION },
    path,
    signals,
  );
  persistDiscoveryDiagnostics(dataFolder, appState.discoveryDiagnostics);
  markLibrarySafetyPassed();
  return true;
}

/** Opens the library that the search has chosen, or records why the Recovery page has to open. Never throws. */
export async function actOnDecision(decision: WorkspaceDiscoveryDecision): Promise<void> {
  try {
    if (decision.kind === 'CreateFirstInstall') return await createFirstInstall(decision);
    if (decision.kind === 'OpenPath') return await openFound(decision);
    markLibrarySafetyBlocked(['G1']);
    markStartupFailure(new Error(decision.reasonDetail));
    noteGate({ passed: false, failedChecks: ['G1'] });
  } catch (error) {
    markLibrarySafetyBlocked(['startup_open_failed']);
    const text = error instanceof Error && error.message !== '' ? error.message : undefined;
    await failStartup(text ?? 'The workspace could not be loaded.').catch(() => {});
  }
}
