/** Loads a story record for the quick view, and decides whether it may be shown there. */
import {
  getBookLinkedEntityIds,
  getBookStoryDocumentIds,
  isEntityInBookStoryContext,
} from '../../../shared/books/bookStory';
import { documentIndex } from '../../../shared/books/documentBooks';
import type { CharacterRecord, DocumentRecord, LinkRecord, LocationRecord } from '../../../shared/records';
import {
  characterLinkTarget,
  isCharacterConnectionTargetInScope,
} from '../../../shared/storybible/connectionScopes';
import { readStoryList, type StoryRecords } from '../../session/storyLists';
import { linkedDocumentIds } from '../../storybible/links/linkedDocuments';
import { type StoryEntityType, storyKinds } from '../../storybible/links/storyKinds';

type StoryRecord = {
  [Type in StoryEntityType]: { type: Type; record: StoryRecords[Type] };
}[StoryEntityType];

export interface StoryRecordRequest {
  type: string;
  id: string;
  projectId: string;
  manuscriptId: string | null;
  /** The character from whose connections the record was opened, if any. */
  connectionCharacterId?: string;
}

export type StoryDetail = StoryRecord & {
  links: LinkRecord[];
  locations: LocationRecord[];
  /** The character from whose connections the record was opened, if any. */
  character?: CharacterRecord;
};

const isStoryType = (type: string): type is StoryEntityType => Object.hasOwn(storyKinds, type);

/** Null if the project has no such record. An item must be of the book, unless it was opened from a character. */
export async function loadStoryRecord(request: StoryRecordRequest): Promise<StoryDetail | null> {
  const { type, id, projectId, manuscriptId, connectionCharacterId } = request;
  if (!isStoryType(type)) return null;
  const isBookItem = type === 'item' && !connectionCharacterId;
  const hasPlaces = type === 'character' || type === 'location';
  const [records, links, locations, characters] = await Promise.all([
    isBookItem ? window.lorewick.items.list({ projectId, manuscriptId }) : readStoryList[type](projectId),
    window.lorewick.links.listProject(projectId),
    hasPlaces ? window.lorewick.locations.list(projectId) : [],
    connectionCharacterId ? window.lorewick.characters.list(projectId) : [],
  ]);
  const record = records.find((candidate) => candidate.id === id);
  const character = characters.find((candidate) => candidate.id === connectionCharacterId);
  return record ? ({ type, record, links, locations, character } as StoryDetail) : null;
}

/** Whether the record belongs to the book's story, or to the connections of the character in the request. */
export function mayShowRecord(
  request: StoryRecordRequest,
  detail: StoryDetail,
  documents: readonly DocumentRecord[],
): boolean {
  const { projectId, manuscriptId, connectionCharacterId } = request;
  const { type, record, links } = detail;
  if (connectionCharacterId) return isConnected(request, detail);
  if (!manuscriptId) return false;
  const documentIds = getBookStoryDocumentIds(projectId, manuscriptId, documents);
  const linkedIds = getBookLinkedEntityIds(projectId, documentIds, links);
  return documentIds.size > 0 && isEntityInBookStoryContext(record, type, projectId, manuscriptId, linkedIds);
}

function isConnected(
  { projectId, manuscriptId }: StoryRecordRequest,
  { type, record, links, character }: StoryDetail,
): boolean {
  if (character?.projectId !== projectId || character.manuscriptId !== manuscriptId) return false;
  const leadsHere = (link: LinkRecord) => {
    const target = characterLinkTarget(character.id, link);
    return link.projectId === projectId && target?.type === type && target.id === record.id;
  };
  return isCharacterConnectionTargetInScope(character, record) && links.some(leadsHere);
}

const MOST_DOCUMENTS = 8;

/** The first of the book's documents that the record is linked to, in the order of the links. */
export function linkedDocuments(
  { projectId, manuscriptId }: StoryRecordRequest,
  { type, record, links }: StoryDetail,
  documents: readonly DocumentRecord[],
): DocumentRecord[] {
  if (!manuscriptId) return [];
  const inBook = getBookStoryDocumentIds(projectId, manuscriptId, documents);
  const find = documentIndex(documents);
  return [...linkedDocumentIds(links, type, record.id)]
    .filter((id) => inBook.has(id))
    .flatMap((id) => find(id) ?? [])
    .slice(0, MOST_DOCUMENTS);
}
