/*
 * Builds the functions that read a project's records, one list for each kind. One factory turns a
 * table name, an order and a row mapper into a reader; the other wraps such a reader and adds tags
 * to characters and items. Table and order go into the SQL as plain text, so they must stay
 * constants of the code, while the project id is bound as a parameter.
 */
import type {
  CharacterRecord,
  ContributorRecord,
  ItemRecord,
  LocationRecord,
  OrganizationRecord,
  SecretRecord,
  TimelineEventRecord,
} from '../../shared/records';
import type { Row } from '../database/engine';
import {
  mapAuthor,
  mapCharacter,
  mapItem,
  mapLocation,
  mapOrganization,
  mapSecret,
  mapTimelineEvent,
} from '../database/rows/mappers';
import { TagStore } from '../database/tags/store';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';

/** Returns a function that reads a project's records of one table. */
const list =
  <T>(table: string, order: string, map: (row: Row) => T) =>
  (ws: WorkspaceDatabase, projectId: string): T[] =>
    ws.database
      .rows(`SELECT * FROM ${table} WHERE project_id = :projectId ORDER BY ${order}`, {
        ':projectId': projectId,
      })
      .map(map);

/** As `list`, with the tags of each record. */
const listTagged =
  <T extends { id: string }>(kind: 'character' | 'item', readRows: ReturnType<typeof list<T>>) =>
  (ws: WorkspaceDatabase, projectId: string): T[] => {
    const records = readRows(ws, projectId);
    // An empty list needs no tag lookup.
    if (!records.length) return [];
    const tags = new TagStore(ws).tagsByProject(kind, projectId);
    // A record missing from the tag map gets an empty array, so `canonicalTags` is set on every
    // record returned.
    return records.map((record) => ({ ...record, canonicalTags: tags.get(record.id) ?? [] }));
  };

const ROLES = ['protagonist', 'antagonist', 'love_interest', 'mentor', 'supporting', 'minor'];
/**
 * The rank is the index in `ROLES`: protagonist sorts as 0, minor as 5, and an unlisted or NULL
 * role as 9. A tenth entry would also get rank 9 and mix with the unlisted ones.
 */
const ROLE_RANK = `CASE role ${ROLES.map((role, rank) => `WHEN '${role}' THEN ${rank}`).join(' ')} ELSE 9 END`;

export const getCharacters = listTagged<CharacterRecord>(
  'character',
  list('characters', `${ROLE_RANK}, created_at`, mapCharacter),
);
export const getLocations = list<LocationRecord>('locations', 'name', mapLocation);
export const getTimelineEvents = list<TimelineEventRecord>(
  'timeline_events',
  'sort_order, created_at',
  mapTimelineEvent,
);
export const getSecrets = list<SecretRecord>('secrets', 'created_at DESC', mapSecret);
export const getOrganizations = list<OrganizationRecord>('organizations', 'created_at DESC', mapOrganization);
/**
 * NOCASE ignores case for ASCII letters only. The id settles the order of equal names.
 */
export const getItems = listTagged<ItemRecord>('item', list('items', 'name COLLATE NOCASE, id', mapItem));
export const getAuthors = list<ContributorRecord>('authors', 'name, created_at', mapAuthor);
