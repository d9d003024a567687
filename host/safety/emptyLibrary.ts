import type { RecoveryCandidate } from '../../shared/records';

interface EmptyLibraryGuardResult {
  allowed: boolean;
  blockers: string[];
}

/**
 * Whether Recovery may start an empty library. A sound library with writing blocks it, and so does any with a backup. A
 * damaged one without backups doesn't, because the empty library gets its own folder.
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
