import type { WorkspaceDataState } from '../../shared/records';
import type { WorkspaceCandidate, WorkspaceDiscoveryDecision } from './discovery';
import { isOccupied } from './paths';
import { getAcknowledgeEmptyLibrary, recordLibrarySafetyVerdict } from './state';

export interface LibrarySafetyGateResult {
  passed: boolean;
  failedChecks: string[];
  status: 'passed' | 'blocked';
}

interface GateInput {
  decision: WorkspaceDiscoveryDecision;
  candidates: readonly WorkspaceCandidate[];
  /** The state of the library that is about to be shown. */
  activeState: WorkspaceDataState;
  diagnosticsPresent: boolean;
  packaged: boolean;
}

const holdsAnything = ({ state, hasUserData, signals }: WorkspaceCandidate): boolean =>
  state === 'nonempty' || hasUserData || signals.backups > 0;

const isTrace = (candidate: WorkspaceCandidate): boolean =>
  candidate.id.startsWith('config-') ||
  candidate.state !== 'missing' ||
  holdsAnything(candidate) ||
  isOccupied(candidate.path);

/** Reasons not to show a library, for example because an empty one might hide the author's writing. */
const HAS_FAILED: Record<string, (input: GateInput) => boolean> = {
  G1: ({ decision }) => decision.kind === 'NeedsRecovery',
  G2: ({ activeState }) => activeState === 'corrupted',
  G3: ({ activeState, candidates }) =>
    activeState === 'empty' && candidates.some(({ state }) => state === 'nonempty'),
  G4: ({ activeState, candidates, decision }) => {
    const active = candidates.find(({ path }) => path === decision.path);
    const others = candidates.filter((candidate) => candidate !== active);
    return activeState === 'empty' && !active?.signals.backups && others.some(holdsAnything);
  },
  G5: ({ decision, candidates }) =>
    (decision.kind === 'CreateFirstInstall' || decision.reasonCode === 'first_install_create_default') &&
    candidates.some(isTrace),
  G6: ({ packaged, diagnosticsPresent }) => packaged && !diagnosticsPresent,
};

/** The author's consent to start an empty library doesn't override these checks, nor G1 if any library has writing. */
const NEVER_ACKNOWLEDGED = ['G2', 'G5', 'G6'];

/** Returns the verdict, and records it for `isLibrarySafetyBlocked`. A failed check doesn't throw. */
export function assertLibrarySafety(input: GateInput): LibrarySafetyGateResult {
  const failedChecks = Object.keys(HAS_FAILED).filter((code) => HAS_FAILED[code]?.(input));
  const passed = failedChecks.length === 0 || isAcknowledged(input, failedChecks);
  recordLibrarySafetyVerdict(passed, failedChecks);
  return { passed, failedChecks, status: passed ? 'passed' : 'blocked' };
}

function isAcknowledged({ decision, candidates }: GateInput, failedChecks: string[]): boolean {
  const mayStartEmpty =
    decision.kind !== 'NeedsRecovery' || !candidates.some(({ state }) => state === 'nonempty');
  return (
    getAcknowledgeEmptyLibrary() &&
    mayStartEmpty &&
    !failedChecks.some((code) => NEVER_ACKNOWLEDGED.includes(code))
  );
}
