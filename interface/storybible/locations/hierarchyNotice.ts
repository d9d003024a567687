/** Finds conflicts between a location's book and those of its parent and sub-locations, and changes that fix them. */

import type { LocationRecord } from '../../../shared/records';
import {
  type LocationHierarchyIssue,
  type LocationHierarchyProposal,
  type LocationHierarchyResult,
  validateLocationHierarchy,
} from '../../../shared/storybible/locationHierarchy';
import { locationIndex, memoize } from './tree';

type Locations = readonly LocationRecord[];

interface HierarchyFixes {
  /** Moves the location into its parent's book. */
  followParent?: LocationHierarchyProposal;
  removeParent?: LocationHierarchyProposal;
  /** Moves the location's sub-locations into the proposed book too. */
  moveSubtree?: LocationHierarchyProposal;
}

export interface HierarchyNotice {
  /** "review": all conflicts are older ones of other locations, which the proposed parent and book don't affect. */
  form: 'review' | 'conflict';
  issue: LocationHierarchyIssue;
  /** Older conflicts of other locations, which the proposed parent and book don't affect. */
  reviewIssues: LocationHierarchyIssue[];
  /** The location and all its direct and indirect sub-locations. */
  affectedIds: string[];
  /** The locations that `moveSubtree` would move to another book; empty if that fix isn't considered. */
  changedIds: string[];
  fixes: HierarchyFixes;
}

/** The book that a location would have after the proposed change. */
export const plannedScope = (
  location: LocationRecord,
  { locationId, manuscriptId, moveSubtree }: LocationHierarchyProposal,
  affectedIds: readonly string[],
): string | null =>
  location.id === locationId || (moveSubtree && affectedIds.includes(location.id))
    ? manuscriptId
    : location.manuscriptId;

const sameIssue = (one: LocationHierarchyIssue, other: LocationHierarchyIssue) =>
  one.kind === other.kind && one.locationId === other.locationId && one.parentId === other.parentId;

/** Returns null if the proposed parent and book are valid. With `fixedScope`, all fixes keep that book. */
export function explainLocationHierarchy(
  proposal: LocationHierarchyProposal,
  locations: Locations,
  fixedScope?: string | null,
): HierarchyNotice | null {
  const result = validateLocationHierarchy(proposal, locations);
  const [issue] = result.issues;
  if (!issue) return null;
  const known = locationIndex(locations);
  const stored = proposal.locationId ? known.get(proposal.locationId) : undefined;
  const before = stored ? storedHierarchy(stored, locations) : null;
  const reviewIssues = before ? olderIssues(proposal, result, before, known) : [];

  const changedIds = result.affectedIds.filter((id) => known.get(id)?.manuscriptId !== proposal.manuscriptId);
  const takesSubtree = (before === null || before.valid) && changedIds.length > 1 && !proposal.moveSubtree;
  const parent = known.get(proposal.parentLocationId ?? '');
  const allowed = (candidate: LocationHierarchyProposal | false | undefined) =>
    candidate &&
    (fixedScope === undefined || candidate.manuscriptId === fixedScope) &&
    validateLocationHierarchy(candidate, locations).valid
      ? candidate
      : undefined;
  return {
    form: reviewIssues.length === result.issues.length ? 'review' : 'conflict',
    issue,
    reviewIssues,
    affectedIds: result.affectedIds,
    changedIds: takesSubtree ? changedIds : [],
    fixes: {
      followParent: allowed(parent && { ...proposal, manuscriptId: parent.manuscriptId, moveSubtree: false }),
      removeParent: allowed({ ...proposal, parentLocationId: null }),
      moveSubtree: allowed(takesSubtree && { ...proposal, moveSubtree: true }),
    },
  };
}

export const storedHierarchy = (
  { id, projectId, manuscriptId, parentLocationId }: LocationRecord,
  locations: Locations,
): LocationHierarchyResult =>
  validateLocationHierarchy({ locationId: id, projectId, manuscriptId, parentLocationId }, locations);

/** Conflicts of other locations that were there before and that the proposed change leaves as they are. */
function olderIssues(
  proposal: LocationHierarchyProposal,
  { issues, affectedIds }: LocationHierarchyResult,
  before: LocationHierarchyResult,
  known: ReadonlyMap<string, LocationRecord>,
): LocationHierarchyIssue[] {
  const staysPut = (id: string | null) => {
    const location = known.get(id ?? '');
    return !location || plannedScope(location, proposal, affectedIds) === location.manuscriptId;
  };
  return issues.filter(
    (issue) =>
      issue.locationId !== proposal.locationId &&
      known.has(issue.locationId) &&
      before.issues.some((older) => sameIssue(older, issue)) &&
      staysPut(issue.locationId) &&
      staysPut(issue.parentId),
  );
}

/** Caches the results of `isSound` by location id. */
const soundness = memoize((_locations: Locations) => new Map<string, boolean>());

/** Whether a new location of this book could stand below the candidate. */
export const isCompatibleParent = (
  candidate: LocationRecord,
  manuscriptId: string | null,
  locations: Locations,
): boolean =>
  candidate.manuscriptId === manuscriptId &&
  isSound(candidate, locationIndex(locations), soundness(locations));

/** Whether all ancestors are in the location's project and book, and there is no cycle among them. */
function isSound(
  start: LocationRecord,
  known: ReadonlyMap<string, LocationRecord>,
  judged: Map<string, boolean>,
): boolean {
  const path: string[] = [];
  let location = start;
  let verdict = judged.get(start.id);
  while (verdict === undefined) {
    judged.set(location.id, false); // if the loop comes here again, the location is its own ancestor
    path.push(location.id);
    const { parentLocationId, projectId, manuscriptId } = location;
    const parent = known.get(parentLocationId ?? '');
    if (!parentLocationId) verdict = true;
    else if (parent?.projectId !== projectId || parent.manuscriptId !== manuscriptId) verdict = false;
    else {
      location = parent;
      verdict = judged.get(parent.id);
    }
  }
  for (const id of path) judged.set(id, verdict);
  return verdict;
}
