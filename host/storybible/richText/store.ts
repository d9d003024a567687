import { randomUUID } from 'node:crypto';
import { findBook, type PlacedDocument } from '../../../shared/books/documentBooks';
import type {
  EntityRichExpectation,
  EntityRichRequest,
  EntityRichResolution,
  EntityRichResult,
  LinkEntityType,
} from '../../../shared/records';
import { type EntityRichMention, entityRichMentionKey } from '../../../shared/text/mentions';
import {
  canonicalEntityRichHtml,
  entityRichMentions,
  entityRichPlainText,
} from '../../../shared/text/richText';
import type { Database } from '../../database/engine';
import { mapDocument } from '../../database/rows/mappers';
import { nullableString } from '../../database/rows/readers';
import { TAG_ENTITY_TABLES } from '../../database/tags/rules';
import type { WorkspaceDatabase } from '../../database/workspaceDatabase';
import {
  ENTITY_RICH_FIELDS,
  ENTITY_RICH_TEXT_RECOVERY_NAMESPACE,
  type EntityRichBinding,
  type EntityRichFieldIdentity,
  type EntityRichSidecar,
  entityRichFieldKey,
  entityRichPlainHash,
  isRichEntityType,
  resolveEntityRichValue,
} from './sidecar';

/** A formatted field, with the project and book that its record belongs to. */
export interface EntityRichTarget extends EntityRichFieldIdentity {
  workspacePath: string;
  projectId: string;
  manuscriptId: string | null;
}

interface EntityRichSave extends EntityRichTarget {
  html: string;
  expected?: EntityRichExpectation;
  confirmRecovery?: boolean;
}

type EntityRichMentionState =
  { status: 'resolved'; label: string; currentLabel: string } | { status: 'unavailable'; label: string };

/** The prefix of a mention's id if its record was missing in the portable copy that the text comes from. */
const LOST_RECORD = 'unavailable:';

export const sameExpectation = (
  one: EntityRichExpectation | undefined,
  other: EntityRichExpectation,
): boolean => one?.plainHash === other.plainHash && one.sidecarHash === other.sidecarHash;

/** Whether formatting is stored that can't be used: damaged, of an unknown version, or not for this plain text. */
const isInConflict = ({ status }: EntityRichResolution): boolean =>
  status !== 'plain-only' && status !== 'rich-valid';

/**
 * Reads and writes formatted fields. It only changes the database in memory: callers have to join the write queue and
 * save to disk.
 */
export class EntityRichTextStore {
  readonly #database: () => Database;
  readonly #workspacePath: string;

  constructor(database: () => Database, workspacePath: string) {
    this.#database = database;
    this.#workspacePath = workspacePath;
  }

  resolve(target: EntityRichTarget): EntityRichResolution {
    const { binding, plainValue, raw } = this.#context(target);
    return resolveEntityRichValue(binding, plainValue, raw);
  }

  /** Whether the field may mention a record, and the record's current name. */
  resolveMention(target: EntityRichTarget, mention: EntityRichMention): EntityRichMentionState {
    this.#context(target);
    const { label, entityId, entityType, projectId } = mention;
    const found =
      projectId === target.projectId && !entityId.startsWith(LOST_RECORD)
        ? this.#findMentioned(entityType, entityId, projectId)
        : null;
    const isInReach =
      found && (target.manuscriptId === null || found.book === null || found.book === target.manuscriptId);
    return isInReach
      ? { status: 'resolved', label, currentLabel: found.name }
      : { status: 'unavailable', label };
  }

  applySave(input: EntityRichSave): EntityRichResolution {
    const { binding, plainValue, raw } = this.#context(input);
    const current = resolveEntityRichValue(binding, plainValue, raw);
    if (!sameExpectation(input.expected, current.expected)) {
      throw new Error('Rich field changed. Reload before saving.');
    }
    if (isInConflict(current) && input.confirmRecovery !== true) {
      throw new Error('Explicit rich field recovery confirmation is required.');
    }
    if (typeof input.html !== 'string') throw new Error('Invalid rich content.');
    // Convert the text as the database will. Half a surrogate pair would make the saved field seem damaged.
    const html = canonicalEntityRichHtml(Buffer.from(input.html).toString());
    const mentions = entityRichMentions(html);
    this.#checkMentions(input, mentions, current);
    const replaced = isInConflict(current) ? raw : null;
    const formatVersion = mentions.length ? 2 : 1;
    this.#database().savepoint(() => this.#write(binding, html, formatVersion, replaced));
    return this.resolve(input);
  }

  /** Throws if a new mention is not allowed. Older ones may stay, even if their record was deleted or moved since. */
  #checkMentions(
    target: EntityRichTarget,
    mentions: EntityRichMention[],
    current: EntityRichResolution,
  ): void {
    const earlier = current.status === 'rich-valid' ? entityRichMentions(current.value) : [];
    const known = new Set(earlier.map(entityRichMentionKey));
    for (const mention of mentions) {
      const mayStay = known.has(entityRichMentionKey(mention)) || mention.entityId.startsWith(LOST_RECORD);
      const isAllowed =
        mention.projectId === target.projectId &&
        (mayStay || this.resolveMention(target, mention).status === 'resolved');
      if (!isAllowed) throw new Error(`The mention "${mention.label}" is unavailable in this scope.`);
    }
  }

  #write(binding: EntityRichBinding, html: string, formatVersion: 1 | 2, replaced: string | null): void {
    const db = this.#database();
    const { entityType, entityId, fieldKey, owner } = binding;
    const { table, column } = ENTITY_RICH_FIELDS[entityType];
    const key = entityRichFieldKey(binding);
    const plain = entityRichPlainText(html);
    const now = new Date().toISOString();
    if (replaced !== null) {
      const copyId = JSON.stringify([entityType, entityId, fieldKey, randomUUID()]);
      writeSetting(db, ENTITY_RICH_TEXT_RECOVERY_NAMESPACE + copyId, replaced, now);
    }
    db.run(
      `UPDATE ${table} SET ${column} = :plain, updated_at = :now WHERE id = :id AND project_id = :projectId`,
      { ':plain': plain, ':now': now, ':id': entityId, ':projectId': owner.projectId },
    );
    if (plain === '') {
      db.run('DELETE FROM workspace_settings WHERE key = :key', { ':key': key });
      return;
    }
    const sidecar: EntityRichSidecar = {
      entityType,
      entityId,
      fieldKey,
      owner,
      contract: 'entity-rich-text',
      contractVersion: 1,
      format: 'html',
      formatVersion,
      plainProjectionVersion: 1,
      richHtml: html,
      plainShadowHash: { algorithm: 'sha256', value: entityRichPlainHash(binding, plain) },
      revisionId: randomUUID(),
    };
    writeSetting(db, key, JSON.stringify(sidecar), now);
  }

  /** Checks that the record of the field exists in its project and book, and returns what is stored of the field. */
  #context(target: EntityRichTarget) {
    const { workspacePath, entityType, entityId, fieldKey, projectId, manuscriptId } = target;
    const isScope =
      workspacePath === this.#workspacePath &&
      typeof entityId === 'string' &&
      entityId !== '' &&
      typeof projectId === 'string' &&
      (manuscriptId === null || typeof manuscriptId === 'string');
    if (!isScope) throw new Error('Invalid rich field scope.');
    if (!isRichEntityType(entityType)) throw new Error('Unsupported rich entity type.');
    const field = ENTITY_RICH_FIELDS[entityType];
    if (fieldKey !== field.fieldKey) throw new Error('Unsupported rich field.');
    const db = this.#database();
    const row = db.first(
      `SELECT project_id, manuscript_id, created_at, ${field.column} AS plain FROM ${field.table} WHERE id = :id`,
      { ':id': entityId },
    );
    if (row?.project_id !== projectId || row.manuscript_id !== manuscriptId) {
      throw new Error('Rich field owner is unavailable in this scope.');
    }
    const { plain, created_at: entityCreatedAt } = row;
    if ((plain !== null && typeof plain !== 'string') || typeof entityCreatedAt !== 'string') {
      throw new Error('Invalid rich field owner.');
    }
    const binding = { entityType, entityId, fieldKey, owner: { projectId, entityCreatedAt } };
    const setting = db.first('SELECT value FROM workspace_settings WHERE key = :key', {
      ':key': entityRichFieldKey(binding),
    });
    return { binding, plainValue: plain ?? null, raw: nullableString(setting?.value) };
  }

  /** The name and the book of a mentioned record, or null if the project has no such record. */
  #findMentioned(type: LinkEntityType, id: string, projectId: string) {
    if (type === 'document') return this.#findDocument(id, projectId);
    const name = type === 'timeline_event' || type === 'secret' ? 'title' : 'name';
    const row = this.#database().first(
      `SELECT ${name} AS name, manuscript_id FROM ${TAG_ENTITY_TABLES[type]}
       WHERE id = :id AND project_id = :projectId`,
      { ':id': id, ':projectId': projectId },
    );
    return row && { name: String(row.name), book: nullableString(row.manuscript_id) };
  }

  #findDocument(id: string, projectId: string) {
    const find = (documentId: string) => {
      const row = this.#database().first(
        'SELECT id, project_id, parent_id, type, title FROM documents WHERE id = :id AND project_id = :projectId',
        { ':id': documentId, ':projectId': projectId },
      );
      return row ? mapDocument(row) : undefined;
    };
    const document = find(id);
    const book = document && findBook<PlacedDocument>(document, find, { sameProject: true });
    return document && book !== undefined ? { name: document.title, book: book?.id ?? null } : null;
  }
}

function writeSetting(db: Database, key: string, value: string, now: string): void {
  db.run(
    `INSERT INTO workspace_settings (key, value, updated_at) VALUES (:key, :value, :now)
     ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
    { ':key': key, ':value': value, ':now': now },
  );
}

export const getEntityRichText = (ws: WorkspaceDatabase) =>
  new EntityRichTextStore(() => ws.database, ws.workspacePath);

/** The state that the editor of a formatted field starts from, or null for a record that doesn't exist yet. */
function resolveEntityRichField(ws: WorkspaceDatabase, request: EntityRichRequest): EntityRichResult {
  if (!isRichEntityType(request?.entityType) || typeof request.projectId !== 'string') {
    throw new Error('Invalid rich field request.');
  }
  const { entityType, entityId, fieldKey } = request;
  if (fieldKey !== ENTITY_RICH_FIELDS[entityType].fieldKey) throw new Error('Unsupported rich field.');
  const { workspacePath } = ws;
  const resolution =
    entityId === null ? null : getEntityRichText(ws).resolve({ ...request, entityId, workspacePath });
  return { workspacePath, resolution };
}

export const richTextOperations = {
  coordinated: {},
  direct: { getEntityRichText, resolveEntityRichField },
};
