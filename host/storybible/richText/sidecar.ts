import type { Database } from '../../database/engine';
import { parseJson } from '../../database/rows/readers';

/** Formatted fields lie in the workspace settings, under keys that name the record and the field. */
export const ENTITY_RICH_TEXT_NAMESPACE = 'entity_rich_text:';
export const ENTITY_RICH_TEXT_RECOVERY_NAMESPACE = 'entity_rich_text_recovery:';

const RICH_ENTITY_TYPES = ['character', 'timeline_event', 'organization'] as const;
export type RichEntityType = (typeof RICH_ENTITY_TYPES)[number];

/** Removes every formatted field of a record, recovery copies included. */
export function removeEntityRichSidecarRows(
  db: Database,
  { entityType, entityId }: { entityType: RichEntityType; entityId: string },
): void {
  if (!RICH_ENTITY_TYPES.includes(entityType) || !entityId) throw new Error('Invalid rich cleanup identity.');
  const identity = JSON.stringify([entityType, entityId]).slice(0, -1);
  for (const [namespace, length] of [
    [ENTITY_RICH_TEXT_NAMESPACE, 3],
    [ENTITY_RICH_TEXT_RECOVERY_NAMESPACE, 4],
  ] as const) {
    // "-" follows "," in the order of characters, so the two bounds enclose the keys that begin with the first.
    const keys = db.rows('SELECT key FROM workspace_settings WHERE key >= :from AND key < :to', {
      ':from': `${namespace}${identity},`,
      ':to': `${namespace}${identity}-`,
    });
    for (const { key } of keys) {
      const parts = parseJson(String(key).slice(namespace.length));
      const isTheirs = Array.isArray(parts) && parts.length === length && parts.every(isFilledText);
      if (isTheirs) db.run('DELETE FROM workspace_settings WHERE key = :key', { ':key': key ?? null });
    }
  }
}

const isFilledText = (value: unknown) => typeof value === 'string' && value !== '';
