import { createHash } from 'node:crypto';
import type { EntityRichResolution, RichEntityType } from '../../../shared/records';
import {
  canonicalEntityRichHtml,
  entityRichMentions,
  entityRichPlainText,
} from '../../../shared/text/richText';
import type { Database } from '../../database/engine';
import { parseJson } from '../../database/rows/readers';

/** Prefixes of setting keys: for formatted fields, and for copies of unusable ones that a save has replaced. */
const ENTITY_RICH_TEXT_NAMESPACE = 'entity_rich_text:';
export const ENTITY_RICH_TEXT_RECOVERY_NAMESPACE = 'entity_rich_text_recovery:';

/** The field of each kind of record that may be formatted, and the column that holds its plain text. */
export const ENTITY_RICH_FIELDS = {
  character: { fieldKey: 'biography', table: 'characters', column: 'biography' },
  timeline_event: { fieldKey: 'description', table: 'timeline_events', column: 'description' },
  organization: { fieldKey: 'purpose', table: 'organizations', column: 'purpose' },
} as const satisfies Record<RichEntityType, { fieldKey: string; table: string; column: string }>;

export const isRichEntityType = (value: unknown): value is RichEntityType =>
  typeof value === 'string' && Object.hasOwn(ENTITY_RICH_FIELDS, value);

export interface EntityRichFieldIdentity {
  entityType: RichEntityType;
  entityId: string;
  fieldKey: string;
}

/** The field that a formatted text belongs to. `entityCreatedAt` rules out a later record with the same id. */
export interface EntityRichBinding extends EntityRichFieldIdentity {
  owner: { projectId: string; entityCreatedAt: string };
}

/** A formatted field as it is stored: as JSON in the workspace settings, beside the plain text in its column. */
export interface EntityRichSidecar extends EntityRichBinding {
  contract: 'entity-rich-text';
  contractVersion: 1;
  format: 'html';
  formatVersion: 1 | 2;
  plainProjectionVersion: 1;
  richHtml: string;
  /** The hash of the plain text that was saved with `richHtml`. It shows later changes of that text. */
  plainShadowHash: { algorithm: 'sha256'; value: string };
  revisionId: string;
}

export const entityRichFieldKey = ({ entityType, entityId, fieldKey }: EntityRichFieldIdentity): string =>
  ENTITY_RICH_TEXT_NAMESPACE + JSON.stringify([entityType, entityId, fieldKey]);

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');

export const entityRichPlainHash = (binding: EntityRichBinding, plain: string | null): string =>
  sha256(
    JSON.stringify([
      'entity-rich-text-shadow',
      1,
      binding.entityType,
      binding.entityId,
      binding.fieldKey,
      binding.owner.projectId,
      binding.owner.entityCreatedAt,
      plain,
    ]),
  );

/** Reads a formatted field, and says whether its stored HTML is missing, damaged or older than its plain text. */
export function resolveEntityRichValue(
  binding: EntityRichBinding,
  plainValue: string | null,
  raw: string | null,
): EntityRichResolution {
  const plainHash = entityRichPlainHash(binding, plainValue);
  const expected = { plainHash, sidecarHash: raw === null ? null : sha256(raw) };
  const sidecar = raw === null ? 'plain-only' : readSidecar(binding, plainHash, raw);
  const html = typeof sidecar === 'string' ? null : readHtml(sidecar, plainValue);
  if (html !== null) return { status: 'rich-valid', inputFormat: 'html', value: html, plainValue, expected };
  const status = typeof sidecar === 'string' ? sidecar : 'malformed';
  return { status, inputFormat: 'plain', value: plainValue ?? '', plainValue, expected };
}

type Parsed = Record<string, unknown>;

const isObject = (value: unknown): value is Parsed =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const isText = (value: unknown): value is string => typeof value === 'string';

/** Parses a stored formatted field. Returns the reason if it cannot be used. */
function readSidecar(
  binding: EntityRichBinding,
  plainHash: string,
  raw: string,
): EntityRichSidecar | 'malformed' | 'unsupported-version' | 'rich-stale' {
  const sidecar = parseJson(raw);
  if (!isObject(sidecar)) return 'malformed';
  const { contract, contractVersion, format, formatVersion, plainProjectionVersion } = sidecar;
  const versions = [contractVersion, formatVersion, plainProjectionVersion];
  if (!isText(contract) || !isText(format) || !versions.every(Number.isInteger)) return 'malformed';
  const isKnown =
    contract === 'entity-rich-text' &&
    contractVersion === 1 &&
    format === 'html' &&
    (formatVersion === 1 || formatVersion === 2) &&
    plainProjectionVersion === 1;
  const hash = isObject(sidecar.plainShadowHash) ? sidecar.plainShadowHash : {};
  if (!isKnown || (isText(hash.algorithm) && hash.algorithm !== 'sha256')) return 'unsupported-version';
  if (!isWhole(sidecar, hash)) return 'malformed';
  const { entityType, entityId, fieldKey, owner } = sidecar;
  const isSameField =
    entityType === binding.entityType &&
    entityId === binding.entityId &&
    fieldKey === binding.fieldKey &&
    owner.projectId === binding.owner.projectId &&
    owner.entityCreatedAt === binding.owner.entityCreatedAt;
  return isSameField && hash.value === plainHash ? sidecar : 'rich-stale';
}

function isWhole(sidecar: Parsed, hash: Parsed): sidecar is Parsed & EntityRichSidecar {
  const { entityType, entityId, fieldKey, richHtml, revisionId, owner } = sidecar;
  return (
    [entityType, entityId, fieldKey, richHtml].every(isText) &&
    isObject(owner) &&
    isText(owner.projectId) &&
    isText(owner.entityCreatedAt) &&
    isFilledText(revisionId) &&
    hash.algorithm === 'sha256' &&
    isText(hash.value) &&
    /^[\da-f]{64}$/.test(hash.value)
  );
}

/** The formatted text, or null when it is not what a save would have written for this plain text. */
function readHtml(
  { richHtml, formatVersion, owner }: EntityRichSidecar,
  plain: string | null,
): string | null {
  try {
    const isSound =
      canonicalEntityRichHtml(richHtml, formatVersion) === richHtml &&
      entityRichMentions(richHtml).every(({ projectId }) => projectId === owner.projectId) &&
      plain !== '' &&
      entityRichPlainText(richHtml) === plain;
    return isSound ? richHtml : null;
  } catch {
    return null; // a stack overflow from thousands of nested elements, which no save writes
  }
}

/** Removes every formatted field of a record, recovery copies included. */
export function removeEntityRichSidecarRows(
  db: Database,
  { entityType, entityId }: { entityType: RichEntityType; entityId: string },
): void {
  if (!isRichEntityType(entityType) || !isFilledText(entityId))
    throw new Error('Invalid rich cleanup identity.');
  const identity = JSON.stringify([entityType, entityId]).slice(0, -1);
  for (const [namespace, length] of [
    [ENTITY_RICH_TEXT_NAMESPACE, 3],
    [ENTITY_RICH_TEXT_RECOVERY_NAMESPACE, 4],
  ] as const) {
    // Finds the keys that begin with `:from`. It ends with ",", and `:to` with "-", the next character in the order.
    const keys = db.rows('SELECT key FROM workspace_settings WHERE key >= :from AND key < :to', {
      ':from': `${namespace}${identity},`,
      ':to': `${namespace}${identity}-`,
    });
    for (const { key } of keys) {
      const parts = parseJson(String(key).slice(namespace.length));
      const isFieldKey = Array.isArray(parts) && parts.length === length && parts.every(isFilledText);
      if (isFieldKey) db.run('DELETE FROM workspace_settings WHERE key = :key', { ':key': key ?? null });
    }
  }
}

const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== '';
