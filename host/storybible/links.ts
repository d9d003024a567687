import { randomUUID } from 'node:crypto';
import type {
  CharacterConnectionTarget,
  LinkCreateInput,
  LinkEntityType,
  LinkRecord,
  LinkUpdateInput,
} from '../../shared/records';
import { isLinkEntityType } from '../../shared/records/enumerations';
import type { Database, Params } from '../database/engine';
import { mapLink } from '../database/rows/mappers';
import { nullableString } from '../database/rows/readers';
import { TAG_ENTITY_TABLES } from '../database/tags/rules';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { itemLinkRule } from './itemLinks';
import { persistEntityMutation } from './saveFrame';

/** Lists links, newest first, without those to unknown kinds of records and those that `itemLinkRule` forbids. */
function listLinks(ws: WorkspaceDatabase, projectId: string, where = '1', params: Params = {}): LinkRecord[] {
  const rule = itemLinkRule(ws, projectId);
  return ws.database
    .rows(`SELECT * FROM links WHERE project_id = :projectId AND (${where}) ORDER BY created_at DESC`, {
      ...params,
      ':projectId': projectId,
    })
    .map(mapLink)
    .filter((link) => link !== null)
    .filter((link) => rule.allowsExisting(link));
}

export const getProjectLinks = (ws: WorkspaceDatabase, projectId: string): LinkRecord[] =>
  listLinks(ws, projectId);

const TOUCHES = '(source_type = :type AND source_id = :id) OR (target_type = :type AND target_id = :id)';

const getLinksForEntity = (
  ws: WorkspaceDatabase,
  { projectId, entityType, entityId }: { projectId: string; entityType: LinkEntityType; entityId: string },
): LinkRecord[] => listLinks(ws, projectId, TOUCHES, { ':type': entityType, ':id': entityId });

export function removeLinksOf(db: Database, type: LinkEntityType, id: string): void {
  db.run(`DELETE FROM links WHERE ${TOUCHES}`, { ':type': type, ':id': id });
}

function getLinkById(ws: WorkspaceDatabase, id: string): LinkRecord {
  const row = ws.database.first('SELECT * FROM links WHERE id = :id', { ':id': id });
  if (!row) throw new Error(`Link not found: ${id}`);
  const link = mapLink(row);
  if (!link) throw new Error('This relationship contains an unsupported entity type.');
  return link;
}

/** Links two records of a project. If they are already linked, in either direction, returns the existing link. */
export function writeLink(ws: WorkspaceDatabase, input: LinkCreateInput): LinkRecord {
  const { projectId, sourceType, sourceId, targetType, targetId, relation, label } = input;
  if (!isLinkEntityType(sourceType) || !isLinkEntityType(targetType)) {
    throw new Error('Unsupported relationship entity type.');
  }
  if (!itemLinkRule(ws, projectId).allowsNew(input)) {
    throw new Error('Item relationships must belong to the same book.');
  }
  const ends = {
    ':projectId': projectId,
    ':sourceType': sourceType,
    ':sourceId': sourceId,
    ':targetType': targetType,
    ':targetId': targetId,
  };
  const existing = ws.database.first(
    `SELECT id FROM links WHERE project_id = :projectId AND (
       (source_type = :sourceType AND source_id = :sourceId AND target_type = :targetType AND target_id = :targetId)
       OR
       (source_type = :targetType AND source_id = :targetId AND target_type = :sourceType AND target_id = :sourceId))`,
    ends,
  );
  if (existing) return getLinkById(ws, String(existing.id));
  const id = randomUUID();
  ws.database.run(
    `INSERT INTO links (id, project_id, source_type, source_id, target_type, target_id, relation, label,
       created_at, updated_at)
     VALUES (:id, :projectId, :sourceType, :sourceId, :targetType, :targetId, :relation, :label, :now, :now)`,
    {
      ...ends,
      ':id': id,
      ':relation': relation ?? 'related',
      ':label': label ?? null,
      ':now': new Date().toISOString(),
    },
  );
  return getLinkById(ws, id);
}

const createLink = (ws: WorkspaceDatabase, input: LinkCreateInput) =>
  persistEntityMutation(ws, () => writeLink(ws, input));

/** Fields that are null or omitted stay unchanged, so a label can be emptied but not reset to null. */
const updateLink = (ws: WorkspaceDatabase, { linkId, relation, label }: LinkUpdateInput) =>
  persistEntityMutation(ws, () => {
    const link = getLinkById(ws, linkId);
    ws.database.run(
      `UPDATE links SET relation = coalesce(:relation, relation), label = coalesce(:label, label),
         updated_at = :now WHERE id = :id`,
      {
        ':id': link.id,
        ':relation': relation ?? null,
        ':label': label ?? null,
        ':now': new Date().toISOString(),
      },
    );
    return getLinkById(ws, link.id);
  });

const deleteLink = (ws: WorkspaceDatabase, { linkId }: { linkId: string }) =>
  persistEntityMutation(ws, () => ws.database.run('DELETE FROM links WHERE id = :id', { ':id': linkId }));

const CONNECTION_NAMES = {
  timeline_event: 'title',
  organization: 'name',
  secret: 'title',
  item: 'name',
} as const;

/**
 * The events, organizations, secrets and items linked to a character. If it belongs to a book, those of other books are
 * left out.
 */
function getCharacterConnectionTargets(
  ws: WorkspaceDatabase,
  { projectId, characterId }: { projectId: string; characterId: string },
): CharacterConnectionTarget[] {
  const character = ws.database.first(
    'SELECT manuscript_id FROM characters WHERE id = :id AND project_id = :projectId',
    { ':id': characterId, ':projectId': projectId },
  );
  if (!character) return [];
  return (Object.keys(CONNECTION_NAMES) as (keyof typeof CONNECTION_NAMES)[]).flatMap((type) =>
    ws.database
      .rows(
        `SELECT id, manuscript_id, ${CONNECTION_NAMES[type]} AS name FROM ${TAG_ENTITY_TABLES[type]}
         WHERE project_id = :projectId AND (:book IS NULL OR manuscript_id IS NULL OR manuscript_id = :book)
           AND id IN (
             SELECT target_id FROM links WHERE project_id = :projectId
               AND source_type = 'character' AND source_id = :character AND target_type = :type
             UNION
             SELECT source_id FROM links WHERE project_id = :projectId
               AND target_type = 'character' AND target_id = :character AND source_type = :type)
         ORDER BY id`,
        {
          ':projectId': projectId,
          ':character': characterId,
          ':type': type,
          ':book': character.manuscript_id ?? null,
        },
      )
      .map((row) => ({
        id: String(row.id),
        type,
        projectId,
        manuscriptId: nullableString(row.manuscript_id),
        name: String(row.name),
      })),
  );
}

export const linkOperations = {
  coordinated: { createLink, updateLink, deleteLink },
  direct: { getLinkById, getLinksForEntity, getProjectLinks, getCharacterConnectionTargets },
};
