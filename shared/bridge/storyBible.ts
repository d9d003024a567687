import type {
  CharacterConnectionTarget,
  CharacterRecord,
  CharacterSaveInput,
  ContributorDocumentLink,
  ContributorRecord,
  ContributorSaveInput,
  DocumentRecord,
  EntityRichRequest,
  EntityRichResult,
  ItemRecord,
  ItemSaveInput,
  ItemScope,
  LinkCreateInput,
  LinkEntityType,
  LinkRecord,
  LinkUpdateInput,
  LocationDeleteInput,
  LocationMoveInput,
  LocationRecord,
  LocationSaveInput,
  OrganizationRecord,
  OrganizationSaveInput,
  SecretRecord,
  SecretSaveInput,
  TimelineEventRecord,
  TimelineEventSaveInput,
} from '../records';
import { request } from './define';

export const entityRichText = {
  resolve: request<[input: EntityRichRequest], EntityRichResult>('lorewick:entity-rich:resolve', 'any'),
};

export const characters = {
  list: request<[projectId: string], CharacterRecord[]>('lorewick:characters:list', 'text'),
  save: request<[input: CharacterSaveInput], { character: CharacterRecord; characters: CharacterRecord[] }>(
    'lorewick:characters:save',
    'record',
  ),
  delete: request<[input: { characterId: string }], CharacterRecord[]>('lorewick:characters:delete', [
    'characterId',
  ]),
};

type LocationResult = { location: LocationRecord; locations: LocationRecord[] };

export const locations = {
  list: request<[projectId: string], LocationRecord[]>('lorewick:locations:list', 'text'),
  save: request<[input: LocationSaveInput], LocationResult>('lorewick:locations:save', 'record'),
  move: request<[input: LocationMoveInput], LocationResult>('lorewick:locations:move', [
    'projectId',
    'locationId',
  ]),
  delete: request<[input: LocationDeleteInput], LocationRecord[]>('lorewick:locations:delete', [
    'locationId',
  ]),
};

export const timeline = {
  list: request<[projectId: string], TimelineEventRecord[]>('lorewick:timeline:list', 'text'),
  save: request<
    [input: TimelineEventSaveInput],
    { event: TimelineEventRecord; events: TimelineEventRecord[] }
  >('lorewick:timeline:save', 'record'),
  delete: request<[input: { eventId: string }], TimelineEventRecord[]>('lorewick:timeline:delete', [
    'eventId',
  ]),
  reorder: request<[input: { projectId: string; orderedIds: string[] }], TimelineEventRecord[]>(
    'lorewick:timeline:reorder',
    ['projectId'],
  ),
};

export const secrets = {
  list: request<[projectId: string], SecretRecord[]>('lorewick:secrets:list', 'text'),
  save: request<[input: SecretSaveInput], { secret: SecretRecord; secrets: SecretRecord[] }>(
    'lorewick:secrets:save',
    'record',
  ),
  delete: request<[input: { secretId: string }], SecretRecord[]>('lorewick:secrets:delete', ['secretId']),
};

export const items = {
  list: request<[scope: ItemScope], ItemRecord[]>('lorewick:items:list', ['projectId']),
  listProject: request<[projectId: string], ItemRecord[]>('lorewick:items:list-project', 'text'),
  get: request<[input: ItemScope & { itemId: string }], ItemRecord | null>('lorewick:items:get', [
    'itemId',
    'projectId',
  ]),
  save: request<[input: ItemSaveInput], ItemRecord>('lorewick:items:save', 'record'),
  delete: request<[input: ItemScope & { itemId: string }], void>('lorewick:items:delete', [
    'itemId',
    'projectId',
  ]),
};

export const organizations = {
  list: request<[projectId: string], OrganizationRecord[]>('lorewick:organizations:list', 'text'),
  save: request<
    [input: OrganizationSaveInput],
    { organization: OrganizationRecord; organizations: OrganizationRecord[] }
  >('lorewick:organizations:save', 'record'),
  delete: request<[input: { organizationId: string }], OrganizationRecord[]>(
    'lorewick:organizations:delete',
    ['organizationId'],
  ),
};

/** The people and organizations credited on a project's books. */
export const authors = {
  list: request<[projectId: string], ContributorRecord[]>('lorewick:authors:list', 'text'),
  save: request<[input: ContributorSaveInput], { author: ContributorRecord; authors: ContributorRecord[] }>(
    'lorewick:authors:save',
    'record',
  ),
  delete: request<[input: { authorId: string }], ContributorRecord[]>('lorewick:authors:delete', [
    'authorId',
  ]),
  listDocumentAuthors: request<[documentId: string], string[]>('lorewick:authors:list-document', 'text'),
  listAuthorDocuments: request<[authorId: string], string[]>(
    'lorewick:authors:list-author-documents',
    'text',
  ),
  listLinks: request<[projectId: string], ContributorDocumentLink[]>('lorewick:authors:list-links', 'text'),
  setDocumentAuthors: request<
    [input: { documentId: string; authorIds: string[] }],
    { authorIds: string[]; documents: DocumentRecord[] }
  >('lorewick:authors:set-document', ['documentId']),
};

export const links = {
  characterTargets: request<[input: { projectId: string; characterId: string }], CharacterConnectionTarget[]>(
    'lorewick:links:character-targets',
    ['projectId', 'characterId'],
  ),
  list: request<[input: { projectId: string; entityType: LinkEntityType; entityId: string }], LinkRecord[]>(
    'lorewick:links:list',
    ['projectId', 'entityId'],
  ),
  listProject: request<[projectId: string], LinkRecord[]>('lorewick:links:list-project', 'text'),
  create: request<[input: LinkCreateInput], LinkRecord>('lorewick:links:create', [
    'projectId',
    'sourceId',
    'targetId',
  ]),
  update: request<[input: LinkUpdateInput], LinkRecord>('lorewick:links:update', ['linkId']),
  delete: request<[input: { linkId: string }], void>('lorewick:links:delete', ['linkId']),
};
