import type { WorkspaceDataState } from '../../shared/records';
import { isOccupied } from './places';

export interface EmptyLibraryCandidate {
  id: string;
  path: string;
  state: WorkspaceDataState;
  hasUserData: boolean;
  signals: { backups: number };
}

/** Everything that speaks against starting an empty library, as codes that the recovery screen explains. */
export function getEmptyLibraryBlockers(candidates: readonly EmptyLibraryCandidate[]): string[] {
  const blockers = candidates
    .filter(({ id, path }) => path || id === 'config-active')
    .flatMap(({ id, path, state, hasUserData, signals }) => {
      const hasBackups = signals.backups > 0;
      return [
        hasUserData && `${id}:hasUserData`,
        state === 'nonempty' && `${id}:nonempty`,
        state === 'corrupted' && `${id}:corrupted`,
        state === 'invalid' && `${id}:invalid`,
        hasBackups && `${id}:backups`,
        id === 'legacy' && path && isOccupied(path) && 'legacy:directory_exists',
        state === 'empty' && hasBackups && `${id}:empty_with_backups`,
      ];
    });
  return [...new Set(blockers.filter((code) => typeof code === 'string' && code !== ''))] as string[];
}

export interface EmptyLibraryGuardResult {
  allowed: boolean;
  blockers: string[];
}

export function evaluateEmptyLibraryGuard(
  candidates: readonly EmptyLibraryCandidate[],
  confirmed: boolean,
): EmptyLibraryGuardResult {
  const blockers = getEmptyLibraryBlockers(candidates);
  if (!confirmed) blockers.unshift('confirmation_required');
  return { allowed: blockers.length === 0, blockers };
}
