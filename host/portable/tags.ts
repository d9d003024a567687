/*
 * Checks the tags in a portable snapshot and derives from them what an export needs. Tags and
 * assignments are judged in one pass that stops at the first fault, while tag names are collected
 * once per snapshot and then looked up record by record. The legacy part carries over the
 * unfinished upgrade of free-text tags, reduced to records that the snapshot still holds. Its
 * result goes through the same validator that is exported here for states from elsewhere.
 */
import { normalizeTagName } from '../../shared/library/tagNames';
import type { PortableValidationDetails } from '../../shared/portableFailures';
import { TAG_COLOR_KEYS } from '../../shared/records/enumerations';
import type { Database } from '../database/engine';
import { parseLegacyTags } from '../database/tags/legacy/parse';
import {
  type LegacySourceType,
  type LegacyUpgradeState,
  readLegacyUpgradeState,
  validateLegacyUpgradeState,
} from '../database/tags/legacy/state';
import { TAG_ENTITY_TABLES, TAG_ENTITY_TYPES, tagId } from '../database/tags/rules';
import { type PortableData, rowsOf } from './data';
import { PortableValidationError, referenceTo } from './errors';
import { isRecord, type PortableRow } from './format';

/**
 * Here `field` takes the name of the failed check, not of a column, while rule and state stay the
 * same for each tag problem.
 */
const issue = (subject: unknown, field: string): PortableValidationDetails => ({
  entity: 'snapshot',
  reference: referenceTo(subject),
  field,
  rule: 'required-reference',
  state: 'malformed',
});

/**
 * Only the row's own keys are sorted, so `keys` must be passed in alphabetical order. A missing
 * key and an extra key both fail.
 */
const hasExactly = (row: unknown, keys: readonly string[]): row is Record<string, unknown> =>
  isRecord(row) && Object.keys(row).sort().join() === keys.join();

const isDateTime = (value: unknown): boolean => typeof value === 'string' && !Number.isNaN(Date.parse(value));

/**
 * Lets a check throw on malformed input, such as destructuring null, and counts that as invalid.
 * Without it a damaged snapshot would end in an exception instead of a named issue.
 */
const isValid = (check: () => boolean): boolean => {
  try {
    return check();
  } catch {
    return false;
  }
};

/** Finds the first tag or tag assignment that an import would refuse. */
export function findTagIssue(data: PortableData): PortableValidationDetails | null {
  // The defaults apply only to undefined, so a snapshot without these tables counts as having no
  // tags, while null fails the array test below.
  const { tags = [], tag_assignments: assignments = [] } = data as Record<string, unknown>;
  if (!Array.isArray(tags) || !Array.isArray(assignments)) return issue('tags', 'canonical-tags');

  const ids = new Set<unknown>();
  const names = new Set<unknown>();
  for (const tag of tags) {
    if (!isValid(() => isTag(tag) && !ids.has(tag.id) && !names.has(tag.normalized_name)))
      return issue(tag?.id, 'tag-definition');
    ids.add(tag.id);
    names.add(tag.normalized_name);
  }

  // The ids that the snapshot holds for each type. An unknown type finds no set here, so its
  // assignment is refused below.
  const entities = new Map(
    TAG_ENTITY_TYPES.map((type) => [
      type as string,
      new Set(rowsOf(data, TAG_ENTITY_TABLES[type]).map((row) => row?.id)),
    ]),
  );
  const seen = new Set<string>();
  for (const assignment of assignments) {
    const isSound = () => {
      const { tag_id: tag, entity_type: type, entity_id: entity, created_at: createdAt } = assignment;
      // JSON keeps the three parts apart whatever characters they contain. A second assignment of
      // 't2' to character 'ann' yields the same key and is refused, but 't2' on another record is
      // not.
      const key = JSON.stringify([tag, type, entity]);
      const isNew = !seen.has(key);
      seen.add(key);
      return (
        hasExactly(assignment, ['created_at', 'entity_id', 'entity_type', 'tag_id']) &&
        tagId(tag) === tag &&
        tagId(entity) === entity &&
        ids.has(tag) &&
        entities.get(type)?.has(entity) === true &&
        isNew &&
        isDateTime(createdAt)
      );
    };
    if (!isValid(isSound)) return issue(assignment?.tag_id, 'tag-assignment');
  }
  return null;
}

function isTag(tag: unknown): boolean {
  if (!hasExactly(tag, ['color_key', 'created_at', 'id', 'name', 'normalized_name', 'updated_at']))
    return false;
  // The stored names must equal what normalization gives, so a tag is refused rather than quietly
  // corrected. 'Sea ' with a blank at its end fails this way.
  const { name, normalizedName } = normalizeTagName(tag.name);
  return (
    tagId(tag.id) === tag.id &&
    name === tag.name &&
    normalizedName === tag.normalized_name &&
    (TAG_COLOR_KEYS as readonly unknown[]).includes(tag.color_key) &&
    isDateTime(tag.created_at) &&
    isDateTime(tag.updated_at)
  );
}

// Sorts as in English on every computer: an import expects the tag names in the same order as the export.
const { compare } = new Intl.Collator('en');
/**
 * Caches by the identity of the snapshot object and lets the entry go with it. Changes made to a
 * snapshot after the first lookup are not seen.
 */
const names = new WeakMap<PortableData, Map<string, string[]>>();

/** The names of the tags of one record, in alphabetical order. */
export function portableTagNames(table: string, row: PortableRow, data: PortableData): string[] {
  const found = names.get(data) ?? collectTagNames(data);
  names.set(data, found);
  return found.get(`${table}:${row.id}`) ?? [];
}

function collectTagNames(data: PortableData): Map<string, string[]> {
  const tags = new Map(rowsOf(data, 'tags').map((tag) => [tag.id, tag]));
  const assigned = new Map<string, PortableRow[]>();
  for (const { tag_id, entity_type, entity_id } of rowsOf(data, 'tag_assignments')) {
    // An assignment whose tag is not in the snapshot is passed over, not reported.
    const tag = tags.get(tag_id);
    // Must have the same form as the key in `portableTagNames`, table and id with a colon between.
    const key = `${TAG_ENTITY_TABLES[entity_type as keyof typeof TAG_ENTITY_TABLES]}:${entity_id}`;
    if (tag) assigned.set(key, [...(assigned.get(key) ?? []), tag]);
  }
  // The id decides when the collator finds two names equal, so the order does not depend on the
  // order of the assignments.
  const byName = (one: PortableRow, other: PortableRow) =>
    compare(String(one.normalized_name), String(other.normalized_name)) ||
    compare(String(one.id), String(other.id));
  return new Map([...assigned].map(([key, list]) => [key, list.sort(byName).map((tag) => String(tag.name))]));
}

// Legacy tags: free text of older versions, of which an upgrade could not convert everything into tags

/** The normalized names in a record's legacy tag text. Null if there is no such record. */
function legacyNames(data: PortableData, type: LegacySourceType, id: string): Set<string> | null {
  const owner = rowsOf(data, TAG_ENTITY_TABLES[type]).find((row) => row.id === id);
  if (!owner) return null;
  // Line breaks separate tags only in the text of characters; elsewhere only commas do.
  const tokens = parseLegacyTags(owner.tags, type === 'character' ? 'comma-newline' : 'comma');
  return new Set(tokens.flatMap(({ normalizedName }) => normalizedName ?? []));
}

/** The state of the upgrade from legacy tags, without deleted records. Null if no upgrade has begun. */
export function portableLegacyUpgrade(db: Database, data: PortableData): LegacyUpgradeState | null {
  const state = readLegacyUpgradeState(db);
  if (!state) return null;
  // Drops entries whose record is gone and processed names that its text no longer has. The status
  // is then worked out anew: if the only pending record was deleted, the list is empty and the
  // upgrade counts as complete.
  const pending = state.pending.flatMap((entry) => {
    const known = legacyNames(data, entry.entityType, entry.entityId);
    return known
      ? [{ ...entry, processedNames: entry.processedNames.filter((name) => known.has(name)) }]
      : [];
  });
  return validatePortableLegacyUpgrade(
    { version: 1, status: pending.length ? 'exceptions' : 'complete', pending },
    data,
  );
}

/**
 * Returns the state only if each pending record exists and its text contains each processed name.
 * Every other input ends in the same error.
 */
export function validatePortableLegacyUpgrade(value: unknown, data: PortableData): LegacyUpgradeState {
  try {
    const state = validateLegacyUpgradeState(value);
    const isKnown = state.pending.every(({ entityType, entityId, processedNames }) => {
      const known = legacyNames(data, entityType, entityId);
      return known && processedNames.every((name) => known.has(name));
    });
    if (isKnown) return state;
  } catch {} // the error below also reports a malformed upgrade state
  throw new PortableValidationError(issue('legacy-upgrade', 'legacy-upgrade'));
}
