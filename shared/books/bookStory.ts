/*
 * Decides what goes with a book: the documents below it, its notes and research, and the
 * characters, locations and other records of the project. The path starts with the ids of the
 * book's documents; links that touch one of them then bring in shared records and loose notes.
 * Ownership comes before links: what belongs to another book stays out, however it is linked. An
 * id that names no book of the project gives empty results, not an error. `resolveAIBookScope`
 * stands apart, since it gets no links and answers with null if its inputs contradict each other.
 */
import type {
  CharacterRecord,
  DocumentRecord,
  ItemRecord,
  LinkEntityType,
  LinkRecord,
  LocationRecord,
  OrganizationRecord,
  SecretRecord,
  TimelineEventRecord,
} from '../records';
import {
  documentIndex,
  findBook,
  type PlacedDocument,
  researchBook,
  resolveDocumentManuscriptId,
} from './documentBooks';

type LinkEnds = Pick<LinkRecord, 'projectId' | 'sourceType' | 'sourceId' | 'targetType' | 'targetId'>;
/**
 * Documents are excluded, because `getBookStoryDocuments` handles links between two documents.
 */
type StoryEntityType = Exclude<LinkEntityType, 'document'>;
type LinkedEntityIds = ReadonlyMap<StoryEntityType, ReadonlySet<string>>;

/**
 * `Placed` carries the caller's document type through, so full records come back as full records.
 */
interface BookStoryInput<Placed extends PlacedDocument = PlacedDocument> {
  projectId: string;
  manuscriptId: string;
  documents: readonly Placed[];
  links: readonly LinkEnds[];
}

export interface BookStoryContext {
  characters: CharacterRecord[];
  locations: LocationRecord[];
  events: TimelineEventRecord[];
  organizations: OrganizationRecord[];
  items: ItemRecord[];
  secrets: SecretRecord[];
  /** The number of notes of the book. `research` is the number of research documents. */
  notes: number;
  research: number;
}

export interface AIBookScope {
  projectId: string;
  manuscriptId: string;
  manuscript: DocumentRecord;
  documents: DocumentRecord[];
  documentIds: Set<string>;
}

/**
 * The types whose children are searched as well. A child of another type is collected, but nothing
 * below it.
 */
const CONTAINER_TYPES = ['part', 'chapter', 'section', 'scene'];

/** The ids of the book and its descendants, breadth-first. Documents below a note are left out. */
export function getManuscriptDocumentIds(
  manuscriptId: string,
  documents: readonly Pick<DocumentRecord, 'id' | 'parentId' | 'type'>[],
): string[] {
  const children = new Map<string | null, Pick<DocumentRecord, 'id' | 'type'>[]>();
  for (const document of documents) {
    const siblings = children.get(document.parentId);
    if (siblings) siblings.push(document);
    else children.set(document.parentId, [document]);
  }
  const ids = new Set([manuscriptId]);
  const queue = [manuscriptId];
  // The loop also reaches ids that are pushed while it runs, which makes the walk breadth-first.
  for (const id of queue)
    for (const child of children.get(id) ?? []) {
      // Keeps the walk from going on for ever if parent ids form a circle.
      if (ids.has(child.id)) continue;
      ids.add(child.id);
      if (CONTAINER_TYPES.includes(child.type)) queue.push(child.id);
    }
  return [...ids];
}

/** As `getManuscriptDocumentIds`, but empty if the project has no such book. */
export function getBookStoryDocumentIds(
  projectId: string,
  manuscriptId: string,
  documents: readonly PlacedDocument[],
): Set<string> {
  const isBook = (document: PlacedDocument) =>
    document.id === manuscriptId && document.projectId === projectId && document.type === 'manuscript';
  // Needed because the walk returns at least the id it starts from, so callers couldn't tell a
  // missing book by an empty set.
  if (!documents.some(isBook)) return new Set();
  const ofProject = documents.filter((document) => document.projectId === projectId);
  return new Set(getManuscriptDocumentIds(manuscriptId, ofProject));
}

export function getBookStoryDocuments<Placed extends PlacedDocument>(input: BookStoryInput<Placed>) {
  const { projectId, manuscriptId, documents, links } = input;
  const bookIds = getBookStoryDocumentIds(projectId, manuscriptId, documents);
  if (!bookIds.size) return { notes: [], research: [] };

  const linked = new Set<string>();
  for (const link of links) {
    if (link.projectId !== projectId || link.sourceType !== 'document' || link.targetType !== 'document')
      continue;
    if (bookIds.has(link.sourceId)) linked.add(link.targetId);
    if (bookIds.has(link.targetId)) linked.add(link.sourceId);
  }

  const find = documentIndex(documents);
  const goesWithBook = (document: Placed) => {
    // A document without a parent has no owner and needs a link. With a parent, the result of
    // `findBook` decides first: undefined keeps the document out even if it is linked, as with
    // 'lost' in the tests, and so does another book.
    const owner = document.parentId ? findBook(document, find, { sameProject: true }) : null;
    if (owner === undefined || (owner && owner.id !== manuscriptId)) return false;
    return Boolean(owner) || linked.has(document.id);
  };
  const ofType = (type: Placed['type']) =>
    documents.filter(
      (document) => document.projectId === projectId && document.type === type && goesWithBook(document),
    );
  return { notes: ofType('note'), research: ofType('research') };
}

/** The ids of story-bible records that are linked to one of the given documents, by type. */
export function getBookLinkedEntityIds(
  projectId: string,
  documentIds: ReadonlySet<string>,
  links: readonly LinkEnds[],
): Map<StoryEntityType, Set<string>> {
  const linked = new Map<StoryEntityType, Set<string>>();
  for (const link of links) {
    if (link.projectId !== projectId) continue;
    const fromBook = link.sourceType === 'document' && documentIds.has(link.sourceId);
    const toBook = link.targetType === 'document' && documentIds.has(link.targetId);
    if (!fromBook && !toBook) continue;
    // The other end of the link: 'character shared' to 'document chapter' adds 'shared' under
    // 'character'. If both ends are the book's, the target is a document and is skipped next.
    const [type, id] = fromBook ? [link.targetType, link.targetId] : [link.sourceType, link.sourceId];
    if (type === 'document') continue;
    linked.set(type, (linked.get(type) ?? new Set()).add(id));
  }
  return linked;
}

/** Whether a record belongs to the book, or is shared by all books and linked to a document of this one. */
export function isEntityInBookStoryContext(
  entity: { id: string; projectId: string; manuscriptId: string | null },
  type: StoryEntityType,
  projectId: string,
  manuscriptId: string,
  linkedIds: LinkedEntityIds,
): boolean {
  if (entity.projectId !== projectId) return false;
  // Only shared records depend on links. A record with a book of its own is judged by that id, so
  // a link can't bring it into a second book.
  if (entity.manuscriptId === null) return linkedIds.get(type)?.has(entity.id) ?? false;
  return entity.manuscriptId === manuscriptId;
}

export function getBookStoryContext(
  input: BookStoryInput & {
    characters: readonly CharacterRecord[];
    locations: readonly LocationRecord[];
    events: readonly TimelineEventRecord[];
    organizations: readonly OrganizationRecord[];
    items?: readonly ItemRecord[];
    secrets: readonly SecretRecord[];
  },
): BookStoryContext {
  const { projectId, manuscriptId, documents, links } = input;
  // These ids leave out documents below a note, so a shared record linked only to such a document
  // isn't found.
  const bookIds = getBookStoryDocumentIds(projectId, manuscriptId, documents);
  const linkedIds = getBookLinkedEntityIds(projectId, bookIds, links);
  // Without the size check, records that carry the id of a missing book would still match. `items`
  // is optional, hence the empty default.
  const inStory = <Entity extends { id: string; projectId: string; manuscriptId: string | null }>(
    type: StoryEntityType,
    entities: readonly Entity[] = [],
  ) =>
    bookIds.size
      ? entities.filter((entity) =>
          isEntityInBookStoryContext(entity, type, projectId, manuscriptId, linkedIds),
        )
      : [];
  const { notes, research } = getBookStoryDocuments(input);
  return {
    characters: inStory('character', input.characters),
    locations: inStory('location', input.locations),
    events: inStory('timeline_event', input.events),
    organizations: inStory('organization', input.organizations),
    items: inStory('item', input.items),
    secrets: inStory('secret', input.secrets),
    notes: notes.length,
    research: research.length,
  };
}

/** The book that an AI request is about, with all documents that the prompt may use. */
export function resolveAIBookScope(input: {
  documents: readonly DocumentRecord[];
  document?: DocumentRecord | null;
  manuscriptId?: string | null;
  projectId?: string | null;
}): AIBookScope | null {
  const { documents, document, projectId } = input;
  const own = document && resolveDocumentManuscriptId(document, documents);
  // If no book is found for the document, the request has no scope, even if `manuscriptId` names
  // one: the document isn't part of that book.
  if (document && !own) return null;
  if (own && input.manuscriptId && own !== input.manuscriptId) return null;
  const manuscriptId = own || input.manuscriptId;
  const manuscript = documents.find(({ id, type }) => id === manuscriptId && type === 'manuscript');
  if (!manuscript) return null;
  if (projectId && projectId !== manuscript.projectId) return null;
  // `projectId` may be missing, so the document's own project is compared as well.
  if (document && document.projectId !== manuscript.projectId) return null;
  // Keeps the order of `documents`. A loose note stays out even if it is linked to the book,
  // whereas a document below one of the book's notes gets in.
  const scoped = documents.filter(
    (candidate) =>
      candidate.projectId === manuscript.projectId &&
      researchBook(candidate, documents)?.id === manuscript.id,
  );
  return {
    projectId: manuscript.projectId,
    manuscriptId: manuscript.id,
    manuscript,
    documents: scoped,
    documentIds: new Set(scoped.map(({ id }) => id)),
  };
}
