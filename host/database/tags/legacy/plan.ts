/*
 * Turns the free-text tags of records into a plan of tags to create and assignments to add,
 * without touching the database. Pieces that parse well are grouped by normalized name, giving one
 * candidate per name with the records that use it; the other pieces become issues. Two hashes go
 * with the plan, one of the sources and one of what is to be converted, so that a plan computed
 * again can be compared with the first. For that reason the sources, candidates and targets are
 * sorted: equal input has to give equal JSON.
 */
import { createHash } from 'node:crypto';
import type { LegacyTagIssue, TagAssignmentRecord, TagRecord } from '../../../../shared/records/tags';
import { tagId } from '../rules';
import { type LegacyTagToken, parseLegacyTags } from './parse';
import type { LegacyTagSource } from './sources';
import { type LegacySourceType, targetKey } from './state';

/**
 * For a target: the tag doesn't exist, exists without being on the record, or is on it already. A
 * candidate sums up its targets with the same words, and is ALREADY_ASSIGNED only when no
 * assignment is left to add.
 */
type Action = 'CREATE_NEW' | 'REUSE_EXISTING' | 'ALREADY_ASSIGNED';

/** A record that has the tag among its free-text tags. */
interface LegacyTagTarget
  extends Pick<
    LegacyTagSource,
    'entityType' | 'entityId' | 'displayName' | 'documentType' | 'projectId' | 'bookId' | 'bookName'
  > {
  targetExists: true;
  action: Action;
  /** How often the record lists the tag: the author may have typed it twice. */
  occurrences: number;
}

interface LegacyTagCandidate {
  normalizedName: string;
  /**
   * The first of the sorted variants, so "Hero" comes before "hero". It names a tag that has to be
   * created; an existing tag keeps its own name.
   */
  proposedName: string;
  /** All spellings of the name. */
  variants: string[];
  targets: LegacyTagTarget[];
  /**
   * Counts records, not occurrences: a record that lists the tag twice adds 1.
   */
  assignmentsToAdd: number;
  entityTypes: LegacySourceType[];
  action: Action;
  canonicalTag?: TagRecord;
}

export interface LegacyMigrationPlan {
  workspacePath: string;
  version: 1;
  sourceFingerprint: string;
  intentFingerprint: string;
  candidates: LegacyTagCandidate[];
  issues: LegacyTagIssue[];
  summary: {
    uniqueCandidates: number;
    create: number;
    reuse: number;
    alreadyAssigned: number;
    assignmentsToAdd: number;
    skipped: number;
    conflicts: number;
  };
}

export function buildLegacyMigrationPlan(
  scope: { workspacePath: string },
  sources: readonly LegacyTagSource[],
  tags: readonly TagRecord[],
  assignments: readonly TagAssignmentRecord[],
): LegacyMigrationPlan {
  // Also settles the order of the issues and the JSON behind the source fingerprint, whatever
  // order the sources came in.
  const sorted = byKey(sources, targetKey);
  const canonical = new Map(tags.map((tag) => [tag.normalizedName, tag]));
  // The map holds one tag per normalized name. If it is smaller than the list, two tags share a
  // name, and it would be unclear which of them to reuse.
  if (canonical.size !== tags.length) throw new Error('TAGS_LEGACY_CANONICAL_CONFLICT');
  const assigned = new Set(assignments.map((entry) => assignmentKey(entry.tagId, entry)));

  const issues: LegacyTagIssue[] = [];
  const groups = new Map<string, { variants: Set<string>; targets: Map<string, LegacyTagTarget> }>();
  for (const source of sorted) {
    for (const token of parseLegacyTags(source.value, source.format)) {
      const issue = findIssue(source, token);
      if (issue) issues.push(issue);
      const name = token.normalizedName;
      // A token without an issue is VALID and has a normalized name, so the second test is there
      // for the type checker.
      if (issue || name === undefined) continue;
      const group = groups.get(name) ?? { variants: new Set(), targets: new Map() };
      groups.set(name, group);
      group.variants.add(token.name);
      // A record with "Hero, hero" gets one target with 2 occurrences, while both spellings go
      // into the variants.
      const target = group.targets.get(targetKey(source)) ?? newTarget(source, canonical.get(name), assigned);
      target.occurrences += 1;
      group.targets.set(targetKey(source), target);
    }
  }

  const candidates = byKey([...groups], ([name]) => name).map(([name, { variants, targets }]) =>
    buildCandidate(name, [...variants].sort(), byKey([...targets.values()], targetKey), canonical.get(name)),
  );
  const plan: LegacyMigrationPlan = {
    ...scope,
    version: 1,
    sourceFingerprint: digest(sorted),
    intentFingerprint: '',
    candidates,
    issues,
    summary: summarize(candidates, issues),
  };
  // The hash can be filled in last because `legacyPlanIntent` leaves this field out. Computing it
  // again from the finished plan gives the same value.
  return { ...plan, intentFingerprint: legacyPlanIntent(plan) };
}

function findIssue(source: LegacyTagSource, token: LegacyTagToken): LegacyTagIssue | null {
  const issue = { entityType: source.entityType, entityId: source.entityId, value: token.name };
  // The status of the token becomes the action of the issue. SKIP and INVALID_EMPTY are merely
  // counted as skipped, while CONFLICT keeps the record pending.
  if (token.status !== 'VALID') return { action: token.status, ...issue, reason: token.reason };
  // Even a well-formed tag is a conflict when its record can't take an assignment.
  if (source.targetExists && isValidId(source.entityId)) return null;
  return { action: 'CONFLICT', ...issue, reason: 'missing-or-invalid-target' };
}

/**
 * Turns the error of `tagId` into false. It throws for a blank id, one longer than 256 characters
 * and one with control characters below the space.
 */
function isValidId(id: string): boolean {
  try {
    return tagId(id) === id;
  } catch {
    return false;
  }
}

function newTarget(
  source: LegacyTagSource,
  tag: TagRecord | undefined,
  assigned: ReadonlySet<string>,
): LegacyTagTarget {
  const { entityType, entityId, displayName, documentType, projectId, bookId, bookName } = source;
  // Matters only if the tag exists; otherwise the action below is CREATE_NEW.
  const existing = tag && assigned.has(assignmentKey(tag.id, source)) ? 'ALREADY_ASSIGNED' : 'REUSE_EXISTING';
  return {
    entityType,
    entityId,
    displayName,
    documentType,
    projectId,
    bookId,
    bookName,
    targetExists: true,
    action: tag ? existing : 'CREATE_NEW',
    occurrences: 0,
  };
}

function buildCandidate(
  normalizedName: string,
  variants: string[],
  targets: LegacyTagTarget[],
  canonicalTag: TagRecord | undefined,
): LegacyTagCandidate {
  // If the tag exists and one of three records has it already, 2 assignments remain and the
  // candidate is REUSE_EXISTING.
  const assignmentsToAdd = targets.filter((target) => target.action !== 'ALREADY_ASSIGNED').length;
  return {
    normalizedName,
    proposedName: variants[0] ?? normalizedName,
    variants,
    targets,
    assignmentsToAdd,
    entityTypes: [...new Set(targets.map((target) => target.entityType))].sort(),
    action: !canonicalTag ? 'CREATE_NEW' : assignmentsToAdd ? 'REUSE_EXISTING' : 'ALREADY_ASSIGNED',
    canonicalTag,
  };
}

function summarize(candidates: LegacyTagCandidate[], issues: LegacyTagIssue[]) {
  // A candidate has exactly one action, so the three counts add up to the number of candidates.
  const withAction = (action: Action) => candidates.filter((entry) => entry.action === action).length;
  const conflicts = issues.filter(isConflict).length;
  return {
    uniqueCandidates: candidates.length,
    create: withAction('CREATE_NEW'),
    reuse: withAction('REUSE_EXISTING'),
    alreadyAssigned: withAction('ALREADY_ASSIGNED'),
    assignmentsToAdd: candidates.reduce((sum, entry) => sum + entry.assignmentsToAdd, 0),
    skipped: issues.length - conflicts,
    conflicts,
  };
}

/** Whether the issue is a value that could not be converted. All other issues are only empty values. */
export const isConflict = ({ action }: LegacyTagIssue): boolean =>
  action === 'CONFLICT' || action === 'UNSUPPORTED_TARGET';

/** A hash of everything that the plan converts, for comparing it with another plan. */
const legacyPlanIntent = (plan: LegacyMigrationPlan): string =>
  digest({
    version: plan.version,
    workspacePath: plan.workspacePath,
    sourceFingerprint: plan.sourceFingerprint,
    candidates: plan.candidates.map(({ normalizedName, proposedName, variants, targets, entityTypes }) => ({
      normalizedName,
      proposedName,
      variants,
      targets: targets.map((target) => ({ ...target, action: undefined })),
      entityTypes,
    })),
    issues: plan.issues,
  });

/** Throws unless both plans convert the same. The second one is made right before the first is carried out. */
export function verifyLegacyPlan(first: LegacyMigrationPlan, second: LegacyMigrationPlan): void {
  if (!isSamePlan(first, second)) throw new Error('TAGS_LEGACY_PLAN_CONFLICT');
}

function isSamePlan(first: LegacyMigrationPlan, second: LegacyMigrationPlan): boolean {
  try {
    // The last comparison hashes the contents of the first plan again, so a plan that was changed
    // after it was built doesn't pass either.
    return (
      first.version === 1 &&
      first.workspacePath === second.workspacePath &&
      first.sourceFingerprint === second.sourceFingerprint &&
      first.intentFingerprint === second.intentFingerprint &&
      first.intentFingerprint === legacyPlanIntent(first)
    );
  } catch {
    // If a plan can't even be hashed, it counts as different.
    return false;
  }
}

/**
 * The JSON depends on the order in which properties were added and omits undefined ones, so
 * objects must be built the same way to give the same hash.
 */
const digest = (value: unknown): string => createHash('sha256').update(JSON.stringify(value)).digest('hex');

/**
 * JSON keeps the three parts apart, where plain joining could make different keys equal.
 */
const assignmentKey = (tag: string, { entityType, entityId }: { entityType: string; entityId: string }) =>
  JSON.stringify([tag, entityType, entityId]);

/** Sorts independently of the system's language, so that every computer makes the same plan. */
function byKey<T>(values: readonly T[], key: (value: T) => string): T[] {
  // Computes each key once instead of at every comparison.
  return values
    .map((value) => ({ value, key: key(value) }))
    .sort((one, other) => (one.key < other.key ? -1 : one.key > other.key ? 1 : 0))
    .map(({ value }) => value);
}
