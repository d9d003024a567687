/*
 * Works out what a note is connected to, from its parent and from the links that have it at either
 * end. `getNoteConnections` collects both into a map with one entry per record, so the order of
 * insertion is the order of display. The results can then be given current names by
 * `enrichConnectionTitle`, and the filters at the end judge a note by its connections alone.
 */
import { documentIndex } from '../../../shared/books/documentBooks';
import type {
  CharacterRecord,
  DocumentRecord,
  DocumentType,
  LinkEntityType,
  LinkRecord,
  LocationRecord,
  Terminology,
  TimelineEventRecord,
} from '../../../shared/records';
import type { Translator } from '../../i18n';

type DocumentInfo = Pick<DocumentRecord, 'id' | 'projectId' | 'parentId' | 'type' | 'title'>;
type LinkEnds = Pick<
  LinkRecord,
  'projectId' | 'sourceType' | 'sourceId' | 'targetType' | 'targetId' | 'label'
>;
type Words = Pick<Terminology, 'manuscript' | 'chapter'>;
type RecordType = Exclude<LinkEntityType, 'document'>;
/**
 * "standalone" is the category of a connected document of any other type, such as a scene. It
 * doesn't mean that the note has no connections.
 */
type DocumentCategory = 'manuscript' | 'chapter' | 'article' | 'standalone';

/** A document or story bible record that a note is connected to. */
export interface NoteConnection {
  /** Identifies the connected record, so that several links to it count as one connection. */
  key: string;
  category: DocumentCategory | RecordType;
  kindLabel: string;
  title: string;
  navigateType: LinkEntityType;
  navigateId: string;
  /** "context": the document that the note is attached to, or its book. "direct": a link made by the author. */
  origin: 'context' | 'direct';
}

const CATEGORIES: Partial<Record<DocumentType, DocumentCategory>> = {
  manuscript: 'manuscript',
  chapter: 'chapter',
  article: 'article',
};
const documentCategory = (type: DocumentType): DocumentCategory => CATEGORIES[type] ?? 'standalone';

function documentKindLabel(
  { type }: Pick<DocumentInfo, 'type'>,
  terms: Words,
  projectType: string,
  t: Translator,
): string {
  if (type === 'manuscript' || type === 'chapter') return terms[type];
  // Posts are named after the project type: "Newsletter" in a newsletter project, "Post"
  // elsewhere.
  if (type === 'article')
    return t(projectType === 'newsletter' ? 'projectTypes.newsletter' : 'documentLabels.post');
  return t(`documentLabels.${type === 'research' || type === 'note' ? type : 'document'}`);
}

const entityKindLabel = (type: RecordType, t: Translator): string =>
  t(type === 'timeline_event' ? 'documentLabels.timeline' : `book.quickView.${type}`);

const connectionFromDocument = (
  document: DocumentInfo,
  terms: Words,
  projectType: string,
  t: Translator,
): Omit<NoteConnection, 'origin'> => ({
  key: `document:${document.id}`,
  category: documentCategory(document.type),
  kindLabel: documentKindLabel(document, terms, projectType, t),
  title: document.title,
  navigateType: 'document',
  navigateId: document.id,
});

/** The document that the note is attached to; if that is a chapter, also its book; then all linked records. */
export function getNoteConnections<Document extends DocumentInfo>(
  note: DocumentInfo,
  documents: readonly Document[],
  links: readonly LinkEnds[],
  terms: Words,
  projectType: string,
  t: Translator,
): NoteConnection[] {
  const find = documentIndex(documents);
  const connections = new Map<string, NoteConnection>();
  /** A direct link replaces an earlier connection to the same record, and takes its position in the list. */
  const add = (connection: Omit<NoteConnection, 'origin'>, origin: NoteConnection['origin']) => {
    // The parent and its book are added first and never overwrite anything. `Map.set` on an
    // existing key keeps its position, so a note in chapter Ebb that also links to Ebb still lists
    // it first, now as direct.
    if (origin === 'direct' || !connections.has(connection.key))
      connections.set(connection.key, { ...connection, origin });
  };
  const addDocument = (document: Document | undefined, origin: NoteConnection['origin']) =>
    document && add(connectionFromDocument(document, terms, projectType, t), origin);
  // A document of another project counts as not found, so it makes no connection.
  const findInProject = (id: string | null) => {
    const document = find(id ?? '');
    return document?.projectId === note.projectId ? document : undefined;
  };

  const parent = findInProject(note.parentId);
  addDocument(parent, 'context');
  // Goes up one step, and only from a chapter. A chapter inside a part yields that part, not the
  // book above it.
  if (parent?.type === 'chapter') addDocument(find(parent.parentId ?? ''), 'context');

  for (const link of links) {
    if (link.projectId !== note.projectId) continue;
    // The note can be at either end of a link; the connection is the opposite end.
    const isSource = link.sourceType === 'document' && link.sourceId === note.id;
    if (!isSource && !(link.targetType === 'document' && link.targetId === note.id)) continue;
    const [type, id] = isSource ? [link.targetType, link.targetId] : [link.sourceType, link.sourceId];
    if (type === 'document') {
      addDocument(findInProject(id), 'direct');
      continue;
    }
    const kindLabel = entityKindLabel(type, t);
    // Links carry only an optional label, and a blank one falls back to the kind, e.g.
    // "Character". Of two links to one location labelled "new" and "Port", the later label wins.
    const title = link.label?.trim() || kindLabel;
    add(
      { key: `${type}:${id}`, category: type, kindLabel, title, navigateType: type, navigateId: id },
      'direct',
    );
  }
  return [...connections.values()];
}

/** Replaces the name stored with a link to a character, location or event by its current name. */
export function enrichConnectionTitle(
  connection: NoteConnection,
  characters: readonly CharacterRecord[],
  locations: readonly LocationRecord[],
  timelineEvents: readonly TimelineEventRecord[],
): NoteConnection {
  const isMeant = ({ id }: { id: string }) => id === connection.navigateId;
  // Functions, so that only the list for the connection's own type is searched.
  const titles: Partial<Record<LinkEntityType, () => string | undefined>> = {
    character: () => characters.find(isMeant)?.name,
    location: () => locations.find(isMeant)?.name,
    timeline_event() {
      const event = timelineEvents.find(isMeant);
      return event && (event.eventDate ? `${event.title} (${event.eventDate})` : event.title);
    },
  };
  const title = titles[connection.navigateType]?.();
  // Other types, and records that aren't in the lists, keep the title stored with the link.
  return title === undefined ? connection : { ...connection, title };
}

export type NoteFilterKey = 'all' | 'standalone' | 'linked' | Exclude<DocumentCategory, 'standalone'>;

export function noteMatchesFilter(connections: readonly NoteConnection[], filter: NoteFilterKey): boolean {
  if (filter === 'all') return true;
  // Tests for no connections at all. A note attached to a scene has one, of category "standalone",
  // so it passes neither this filter nor those for books, chapters and posts.
  if (filter === 'standalone') return connections.length === 0;
  // Being attached to a document isn't enough; it takes a link.
  if (filter === 'linked') return connections.some(({ origin }) => origin === 'direct');
  return connections.some(({ category }) => category === filter);
}

/** The first book, chapter or post among the connections. */
export const getNoteParentConnection = (connections: readonly NoteConnection[]): NoteConnection | undefined =>
  connections.find(({ category }) => ['manuscript', 'chapter', 'article'].includes(category));
