/*
 * Carries out the conversion: it reads the stored state, plans the sources that are still open,
 * and writes the tags, assignments and new state in one savepoint. Values that can't be converted
 * leave their record pending, and it is tried again at the next run until no conflict is left. The
 * review builds the same plan but only reports its conflicts.
 */
import { normalizeTagName } from '../../../../shared/library/tagNames';
import type { LegacyUpgradeReview } from '../../../../shared/records/tags';
import type { Database } from '../../engine';
import { assign } from '../assignments';
import { validateTagIntegrity } from '../integrity';
import { insertTag, mapAssignment, mapTag } from '../rows';
import { buildLegacyMigrationPlan, isConflict, type LegacyMigrationPlan, verifyLegacyPlan } from './plan';
import { collectLegacyTagSources, legacyUpgradeSources } from './sources';
import { type LegacyUpgradeState, readLegacyUpgradeState, targetKey, writeLegacyUpgradeState } from './state';

/** Converts the free-text tags of older versions when a workspace is opened. The texts stay in their columns. */
export function upgradeLegacyTags(db: Database, workspacePath: string): void {
  // Stands before the early return, so the tags are checked even when the upgrade is long
  // complete.
  validateTagIntegrity(db);
  const state = readLegacyUpgradeState(db);
  if (state?.status === 'complete') return;
  const { plan } = upgradePlan(db, workspacePath, state);
  const next = nextLegacyUpgradeState(plan, state);
  // Avoids writing again while the same exceptions remain. At the first run the state is null and
  // differs from any new one, so even a workspace without tags gets its complete state.
  if (plan.summary.assignmentsToAdd === 0 && JSON.stringify(next) === JSON.stringify(state)) return;
  // Reads everything a second time and throws if the two plans differ, before anything is written.
  verifyLegacyPlan(plan, upgradePlan(db, workspacePath, state).plan);
  // The assignments and the state belong together. With assignments but no state, a tag that the
  // author removes would be converted again at the next opening.
  db.savepoint(() => {
    applyLegacyMigration(db, plan);
    validateTagIntegrity(db);
    writeLegacyUpgradeState(db, next);
  });
}

/** Lists the values that could not be converted, without those that the author has corrected since. */
export function reviewLegacyTags(db: Database, workspacePath: string): LegacyUpgradeReview {
  const state = readLegacyUpgradeState(db);
  // Without a stored state nothing is known yet, and a complete one has no issues, so neither
  // needs a plan.
  if (state?.status !== 'exceptions') return { status: state?.status ?? 'not-evaluated', issues: [] };
  const { plan, sources } = upgradePlan(db, workspacePath, state);
  // An issue has only the type and id of its record, so the name to show comes from the sources.
  const names = new Map(sources.map((source) => [targetKey(source), source.displayName]));
  return {
    status: 'exceptions',
    issues: plan.issues
      .filter(isConflict)
      .map((issue) => ({ ...issue, name: names.get(targetKey(issue)) ?? '' })),
  };
}

function upgradePlan(db: Database, workspacePath: string, state: LegacyUpgradeState | null) {
  const sources = legacyUpgradeSources(collectLegacyTagSources(db), state);
  const tags = db.rows('SELECT * FROM tags ORDER BY normalized_name, id').map(mapTag);
  const assignments = db
    .rows('SELECT * FROM tag_assignments ORDER BY tag_id, entity_type, entity_id')
    .map(mapAssignment);
  return { plan: buildLegacyMigrationPlan({ workspacePath }, sources, tags, assignments), sources };
}

function applyLegacyMigration(db: Database, plan: LegacyMigrationPlan) {
  const now = new Date().toISOString();
  const result = { created: 0, reused: 0, assignmentsAdded: 0 };
  for (const { assignmentsToAdd, canonicalTag, proposedName, targets } of plan.candidates) {
    if (!assignmentsToAdd) continue;
    // Starts from the spelling and not from the normalized name, because normalizing twice can
    // change a name: "GROẞ" gives "groß", but "groß" gives "gross".
    const tag =
      canonicalTag?.id ?? insertTag(db, { ...normalizeTagName(proposedName), colorKey: 'neutral' }, now);
    result[canonicalTag ? 'reused' : 'created'] += 1;
    for (const target of targets) {
      if (target.action === 'ALREADY_ASSIGNED') continue;
      assign(db, tag, target.entityType, target.entityId, now);
      result.assignmentsAdded += 1;
    }
  }
  return result;
}

/** The state to store: all records with a value that could not be converted, and their tags that were converted. */
function nextLegacyUpgradeState(
  plan: LegacyMigrationPlan,
  previous: LegacyUpgradeState | null,
): LegacyUpgradeState {
  const before = new Map(previous?.pending.map((entry) => [targetKey(entry), entry.processedNames]));
  const pending = new Map<string, Set<string>>();
  for (const issue of plan.issues.filter(isConflict)) {
    // Names from earlier runs must be carried over. They were taken out of the sources, so the
    // plan doesn't mention them, and without this they would be converted again next time.
    pending.set(targetKey(issue), new Set(before.get(targetKey(issue))));
  }
  for (const { normalizedName, targets } of plan.candidates) {
    // Records without a conflict have no entry and are passed over. In "GROẞ, north\nsouth" of a
    // location, the second piece is a conflict, so "groß" is noted as processed.
    for (const target of targets) pending.get(targetKey(target))?.add(normalizedName);
  }
  return {
    version: 1,
    status: pending.size ? 'exceptions' : 'complete',
    pending: [...pending.keys()].sort().map((key) => {
      // The key is the JSON array that `targetKey` wrote, so parsing it gives back the type and
      // id. The sorting keeps equal states equal as text.
      const [entityType, entityId] = JSON.parse(key);
      return { entityType, entityId, processedNames: [...(pending.get(key) ?? [])].sort() };
    }),
  };
}
