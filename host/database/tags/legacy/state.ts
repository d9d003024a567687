/*
 * Keeps the progress of the tag upgrade as one JSON value in `workspace_settings`, and checks its
 * form both on reading and on writing. No row means that no upgrade has finished yet. "complete"
 * goes with an empty pending list and "exceptions" with a filled one. Any other form raises an
 * error instead of being taken for a fresh start, which would convert tags again that the author
 * has removed.
 */
import { hasControlCharacters } from '../../../../shared/library/tagNames';
import type { TagEntityType } from '../../../../shared/records/tags';
import type { Database } from '../../engine';

const LEGACY_TAG_UPGRADE_KEY = 'tags_legacy_upgrade_v1';

/**
 * `satisfies` checks the entries against the tag entity types but keeps the literal types, so that
 * the union below has just these five.
 */
const LEGACY_SOURCE_TYPES = [
  'document',
  'character',
  'location',
  'timeline_event',
  'item',
] as const satisfies readonly TagEntityType[];
export type LegacySourceType = (typeof LEGACY_SOURCE_TYPES)[number];

interface PendingTarget {
  entityType: LegacySourceType;
  entityId: string;
  /** Normalized names of the converted tags. After the author has removed one, it isn't converted again. */
  processedNames: string[];
}

export interface LegacyUpgradeState {
  version: 1;
  status: 'complete' | 'exceptions';
  pending: PendingTarget[];
}

/**
 * Beyond these limits the whole state is refused, on writing as well as on reading.
 */
const MOST_PENDING = 100_000;
const MOST_PROCESSED = 10_000;
const LONGEST_ID = 256;

/** A key that identifies a record. Records are processed in the order of their keys. */
export const targetKey = ({ entityType, entityId }: { entityType: string; entityId: string }): string =>
  JSON.stringify([entityType, entityId]);

export function validateLegacyUpgradeState(value: unknown): LegacyUpgradeState {
  if (!isState(value)) throw new Error('TAGS_UPGRADE_STATE_INVALID');
  return value;
}

function isState(value: unknown): value is LegacyUpgradeState {
  // The order matters: the keys are checked before their values are used, and the entries before
  // `targetKey` reads them.
  return (
    hasExactly(value, ['version', 'status', 'pending']) &&
    value.version === 1 &&
    Array.isArray(value.pending) &&
    value.pending.length <= MOST_PENDING &&
    value.status === (value.pending.length ? 'exceptions' : 'complete') &&
    value.pending.every(isPendingTarget) &&
    areDistinct(value.pending.map(targetKey))
  );
}

// Doesn't require the names to be normalized: normalizing "GROẞ" gives "groß", and normalizing that gives "gross".
const isPendingTarget = (value: unknown): value is PendingTarget =>
  hasExactly(value, ['entityType', 'entityId', 'processedNames']) &&
  (LEGACY_SOURCE_TYPES as readonly unknown[]).includes(value.entityType) &&
  typeof value.entityId === 'string' &&
  value.entityId.length <= LONGEST_ID &&
  Array.isArray(value.processedNames) &&
  value.processedNames.length <= MOST_PROCESSED &&
  value.processedNames.every(
    (name) => typeof name === 'string' && name.trim() !== '' && !hasControlCharacters(name),
  ) &&
  areDistinct(value.processedNames);

/**
 * Works for strings, which a set compares by value. Records are therefore turned into keys first.
 */
const areDistinct = (values: unknown[]): boolean => new Set(values).size === values.length;

/**
 * Comparing the number of keys as well refuses an extra key, not just a missing one.
 */
const hasExactly = <Key extends string>(value: unknown, keys: Key[]): value is Record<Key, unknown> =>
  typeof value === 'object' &&
  value !== null &&
  Object.keys(value).length === keys.length &&
  keys.every((key) => Object.hasOwn(value, key));

/** Returns the state after the last upgrade, or null before the first one. */
export function readLegacyUpgradeState(db: Database): LegacyUpgradeState | null {
  // Selecting from a table that doesn't exist is an error in SQLite, so this looks for the table
  // first.
  if (!db.number("SELECT COUNT(*) FROM sqlite_master WHERE type = 'table' AND name = 'workspace_settings'")) {
    return null;
  }
  const row = db.first('SELECT value FROM workspace_settings WHERE key = :key', {
    ':key': LEGACY_TAG_UPGRADE_KEY,
  });
  // A missing row gives null, but a row with broken JSON does not: `parse` makes it null, and the
  // validator throws for that.
  return row && validateLegacyUpgradeState(parse(String(row.value)));
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/**
 * Validates before it stores, so a state that couldn't be read back raises an error here. A later
 * state replaces the earlier one under the same key.
 */
export function writeLegacyUpgradeState(db: Database, state: LegacyUpgradeState): void {
  db.run(
    `INSERT INTO workspace_settings (key, value, updated_at) VALUES (:key, :value, :now)
     ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
    {
      ':key': LEGACY_TAG_UPGRADE_KEY,
      ':value': JSON.stringify(validateLegacyUpgradeState(state)),
      ':now': new Date().toISOString(),
    },
  );
}
