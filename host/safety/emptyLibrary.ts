import type { RecoveryCandidate } from '../../shared/records';

interface EmptyLibraryGuardResult {
  allowed: boolean;
  blockers: string[];
}

/**
 * What speaks against starting an empty library: one that can be opened, or restored from one of its `backups`. A
 * damaged library without any is none: the empty one gets a folder of its own, and the author can write again.
 */
export function evaluateEmptyLibraryGuard(
  candidates: readonly Pick<RecoveryCandidate, 'id' | 'state' | 'backups'>[],
  confirmed: boolean,
): EmptyLibraryGuardResult {
  const blockers = candidates.flatMap(({ id, state, backups }) => [
    ...(state === 'nonempty' ? [`${id}:nonempty`] : []),
    ...(backups.length > 0 ? [`${id}:backups`] : []),
  ]);
  if (!confirmed) blockers.unshift('confirmation_required');
  return { allowed: blockers.length === 0, blockers };
}
