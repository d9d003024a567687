import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { WorkspaceDataState } from '../../shared/records';
import type { WorkspaceCandidate, WorkspaceDiscoveryDecision } from './discovery';
import { chooseSnapFirstRunWorkspace, type FirstRunChoice } from './firstRun';
import { assertLibrarySafety } from './gate';
import { EMPTY_SIGNALS } from './signals';
import * as state from './state';

const candidate = (id: string, condition: WorkspaceDataState, backups = 0): WorkspaceCandidate => ({
  id,
  path: `/no/such/place/${id}`,
  state: condition,
  hasUserData: condition === 'nonempty' || backups > 0,
  signals: { ...EMPTY_SIGNALS, backups },
});

const decide = (kind: WorkspaceDiscoveryDecision['kind'], id = 'config-active') =>
  ({ kind, path: `/no/such/place/${id}`, reasonCode: '', reasonDetail: '' }) as WorkspaceDiscoveryDecision;

const judge = (
  kind: WorkspaceDiscoveryDecision['kind'],
  activeState: WorkspaceDataState,
  candidates: WorkspaceCandidate[],
  more = {},
) =>
  assertLibrarySafety({
    decision: decide(kind),
    candidates,
    activeState,
    diagnosticsPresent: true,
    packaged: true,
    ...more,
  });

beforeEach(() => {
  state.setAcknowledgeEmptyLibrary(false);
  state.clearStartupFailure();
});

describe('the safety gate', () => {
  const writing = candidate('legacy', 'nonempty');
  test.each<[string, Parameters<typeof judge>, string[]]>([
    [
      'passes a library with writing',
      ['OpenPath', 'nonempty', [writing, candidate('managed:a', 'corrupted')]],
      [],
    ],
    ['stops where discovery asks for recovery', ['NeedsRecovery', 'missing', []], ['G1']],
    ['stops at a damaged library', ['OpenPath', 'corrupted', []], ['G2']],
    [
      'never shows an empty library beside writing',
      ['OpenPath', 'empty', [candidate('config-active', 'empty'), writing]],
      ['G3', 'G4'],
    ],
    [
      'knows writing by its backups',
      ['OpenPath', 'empty', [candidate('config-active', 'empty'), candidate('legacy', 'missing', 2)]],
      ['G4'],
    ],
    [
      'creates nothing beside a registered library',
      ['CreateFirstInstall', 'missing', [candidate('config-recent[0]', 'missing')]],
      ['G5'],
    ],
    ['creates the first library', ['CreateFirstInstall', 'missing', [candidate('legacy', 'missing')]], []],
    [
      'asks a packaged build for its reasoning',
      ['OpenPath', 'nonempty', [], { diagnosticsPresent: false }],
      ['G6'],
    ],
  ])('%s', (_, input, failedChecks) => {
    expect(judge(...input)).toMatchObject({ passed: failedChecks.length === 0, failedChecks });
    expect(state.isLibrarySafetyBlocked()).toBe(failedChecks.length > 0);
  });

  test('takes the author at their word, except for a damaged library', () => {
    state.setAcknowledgeEmptyLibrary(true);
    expect(judge('OpenPath', 'empty', [writing])).toMatchObject({ passed: true, failedChecks: ['G3', 'G4'] });
    expect(state.getLibrarySafetyFailedChecks()).toEqual(['G3', 'G4']);
    expect(judge('OpenPath', 'corrupted', []).passed).toBe(false);
    expect(judge('NeedsRecovery', 'missing', [writing]).passed).toBe(false);
    expect(judge('NeedsRecovery', 'missing', []).passed).toBe(true);
  });
});

test('nothing may read a workspace before there is a verdict', async () => {
  vi.resetModules();
  const fresh = await import('./state');
  expect(fresh.isLibrarySafetyBlocked()).toBe(true);
  fresh.markLibrarySafetyBlocked(['G3', 'G4']);
  expect(fresh.isLibrarySafetyBlocked()).toBe(true);
  fresh.markLibrarySafetyPassed();
  expect(fresh.isLibrarySafetyBlocked()).toBe(false);
  fresh.markStartupFailure('no error object');
  expect(fresh.getStartupFailure()).toEqual({ failed: true, error: 'The workspace could not be loaded.' });
});

describe('the first run of a Snap package', () => {
  const choose = (actions: string[], folders: (string | null)[], more: Partial<FirstRunChoice> = {}) => {
    const warned = vi.fn(async () => {});
    const choice = chooseSnapFirstRunWorkspace({
      platform: 'linux',
      env: { SNAP: '/snap/lorewick' },
      firstInstallAllowed: true,
      defaultPath: '/default',
      chooseAction: async () => actions.shift() as 'fresh',
      chooseDirectory: async () => folders.shift(),
      evaluatePath: async (path) => ({ state: path === '/library' ? 'nonempty' : 'missing' }),
      showInvalidLibrary: warned,
      ...more,
    });
    return { choice, warned };
  };

  test('asks until the author has found a library', async () => {
    const { choice, warned } = choose(['reconnect', 'reconnect', 'reconnect'], [null, '/photos', '/library']);
    expect(await choice).toEqual({ path: '/library', create: false });
    expect(warned).toHaveBeenCalledTimes(1);
  });

  test('starts fresh, or not at all', async () => {
    expect(await choose(['fresh'], []).choice).toEqual({ path: '/default', create: true });
    expect(await choose([], [], { env: { SNAP: '' } }).choice).toEqual({ path: '/default', create: true });
    await expect(choose(['cancel'], []).choice).rejects.toThrow('Library selection cancelled.');
    await expect(choose(['fresh'], [], { firstInstallAllowed: false }).choice).rejects.toThrow('safety gate');
  });
});
