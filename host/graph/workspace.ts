/*
 * Merges the records of several projects into one graph whose nodes tell which books they belong
 * to. Each project is first stripped of foreign records, then split into the stories of its books,
 * drawn together with their reference entries, and its nodes are marked with books and project.
 * Nodes and edges collect in maps shared by all projects, so one that turns up twice is kept once.
 * Under a book filter the story of that book takes the place of the whole project.
 */
import { getBookStoryContext, getBookStoryDocumentIds } from '../../shared/books/bookStory';
import { resolveManuscriptId } from '../../shared/books/documentBooks';
import { compareLabels, getNodeKey } from '../../shared/graph';
import type {
  GraphEdge,
  GraphNode,
  GraphSnapshot,
  LinkEntityType,
  ReferenceBookRecord,
  WorkspaceGraphSnapshot,
} from '../../shared/records';
import { buildGraphSnapshot, type GraphRecords, type RecordRef } from './builders';
import { addReferenceGraphLayer, type ReferenceGraphEntry } from './layers';

/** The records of one project. */
export interface GraphSource extends GraphRecords {
  projectId: string;
}

/**
 * Entries by book id. A book that is missing here counts as one without entries.
 */
type References = ReadonlyMap<string, readonly ReferenceGraphEntry[]>;

/**
 * A book with the part of its project's records that belongs to it.
 */
interface ScopedBook {
  book: ReferenceBookRecord;
  story: GraphRecords;
}

/** Builds the graph of all projects, or of one book. Each node lists the books that it belongs to. */
export function buildWorkspaceGraphSnapshot(
  sources: readonly GraphSource[],
  books: readonly ReferenceBookRecord[],
  referencesByBook: References,
  selectedBookId?: string | null,
): WorkspaceGraphSnapshot {
  // Checked before the loop, since an unknown book would otherwise give an empty graph instead of
  // an error.
  if (selectedBookId && !books.some(({ id }) => id === selectedBookId)) {
    throw new Error('Invalid Graph book filter.');
  }
  const nodes = new Map<string, GraphNode>();
  const edges = new Map<string, GraphEdge>();
  for (const source of sources.map(ownRecords)) {
    const scoped = books
      .filter(({ id }) => !selectedBookId || id === selectedBookId)
      .filter((book) => isBookOf(book, source))
      .map((book) => ({ book, story: storyOf(book, source) }));
    // Under a filter, a project without the chosen book adds nothing. Without a filter, a project
    // that has no books is still drawn.
    if (selectedBookId && !scoped.length) continue;
    // Unfiltered, the whole project is the base, so records that belong to no book show as well.
    const base = selectedBookId && scoped[0] ? scoped[0].story : source;
    const graph = drawProject(base, scoped, referencesByBook);
    const addBooks = bookAdder(source, scoped, referencesByBook);
    for (const node of graph.nodes) {
      const key = getNodeKey(node.type, node.id);
      // The books found so far are handed on, because the new node replaces the old one. An entry
      // in book A of one project and book B of the next ends with A, B.
      nodes.set(key, addBooks(node, nodes.get(key)?.books));
    }
    for (const edge of graph.edges) edges.set(edge.id, edge);
  }
  return { nodes: [...nodes.values()].sort(compareNodes), edges: [...edges.values()], books: [...books] };
}

/**
 * Nodes with equal labels are ordered by type and id, not by the order in which the projects were
 * read.
 */
const compareNodes = (one: GraphNode, other: GraphNode): number =>
  compareLabels(one.label, other.label) ||
  compareLabels(getNodeKey(one.type, one.id), getNodeKey(other.type, other.id));

/** Removes records and links whose `projectId` is that of another project. */
function ownRecords(source: GraphSource): GraphSource {
  const { projectId } = source;
  const own = <Owned extends { projectId: string }>(records: Owned[]) =>
    records.filter((record) => record.projectId === projectId);
  return {
    projectId,
    links: own(source.links),
    documents: own(source.documents),
    characters: own(source.characters),
    locations: own(source.locations),
    events: own(source.events),
    organizations: own(source.organizations),
    secrets: own(source.secrets),
    items: own(source.items),
  };
}

/**
 * The list of books alone is not enough: the project must also hold a document with that id of
 * type manuscript.
 */
const isBookOf = (book: ReferenceBookRecord, { projectId, documents }: GraphSource): boolean =>
  book.projectId === projectId && documents.some(({ id, type }) => id === book.id && type === 'manuscript');

/**
 * The links and documents after the spread replace those of the context: links stay those of the
 * whole project, documents shrink to the ones of the book.
 */
function storyOf({ id: manuscriptId }: ReferenceBookRecord, source: GraphSource): GraphRecords {
  const { projectId, documents, links } = source;
  const bookDocuments = getBookStoryDocumentIds(projectId, manuscriptId, documents);
  return {
    ...getBookStoryContext({ ...source, manuscriptId }),
    links,
    documents: documents.filter(({ id }) => bookDocuments.has(id)),
  };
}

/**
 * Starts from the records and adds one book's entries at a time. Each layer sees the nodes of
 * those before it, so a record mentioned in two books is drawn once.
 */
const drawProject = (base: GraphRecords, scoped: ScopedBook[], references: References): GraphSnapshot =>
  scoped.reduce(
    (graph, { book, story }) =>
      addReferenceGraphLayer(
        graph,
        references.get(book.id) ?? [],
        { projectId: book.projectId, manuscriptId: book.id },
        story,
      ),
    buildGraphSnapshot(base, entityRefs(base)),
  );

/**
 * Pairs each record type with the field that lists it, as the two can differ: `timeline_event` is
 * kept in `events`. The helpers below loop over it, so a type missing here would be left out of
 * their work.
 */
const RECORD_LISTS = [
  ['document', 'documents'],
  ['character', 'characters'],
  ['location', 'locations'],
  ['timeline_event', 'events'],
  ['organization', 'organizations'],
  ['secret', 'secrets'],
  ['item', 'items'],
] as const;

/** Removes all records but one. Documents and links stay, because they tell which books the record belongs to. */
export const onlyRecord = (source: GraphSource, type: LinkEntityType, id: string): GraphSource => ({
  ...source,
  ...Object.fromEntries(
    RECORD_LISTS.filter(([kind]) => kind !== 'document').map(([kind, list]) => [
      list,
      kind === type ? source[list].filter((record) => record.id === id) : [],
    ]),
  ),
});

const entityRefs = (records: GraphRecords): RecordRef[] =>
  RECORD_LISTS.flatMap(([type, list]) => records[list].map(({ id }) => ({ type, id })));

/** Returns a function that adds its books and its project to a node. Reference library entries have no project. */
function bookAdder(source: GraphSource, scoped: ScopedBook[], references: References) {
  // Collects the books of each node key, from the stories of the books and from their reference
  // entries.
  const booksOf = new Map<string, ReferenceBookRecord[]>();
  for (const { book, story } of scoped) {
    const entries = (references.get(book.id) ?? []).map(({ id }) => ({ type: 'reference', id }));
    for (const { type, id } of [...entityRefs(story), ...entries]) {
      const key = getNodeKey(type, id);
      booksOf.set(key, [...(booksOf.get(key) ?? []), book]);
    }
  }
  // Taken from the whole project, not from the scoped stories, so records outside every book get
  // an entry too.
  const ownBooks = new Map<string, Pick<GraphNode, 'manuscriptId' | 'documentType'>>();
  for (const [type, list] of RECORD_LISTS) {
    for (const record of source[list]) {
      // Records with a `manuscriptId` field state their book themselves. Documents have no such
      // field, so theirs is worked out from the project's documents, and they also pass on their
      // type.
      const ownBook =
        'manuscriptId' in record
          ? { manuscriptId: record.manuscriptId }
          : { manuscriptId: resolveManuscriptId(record, source.documents), documentType: record.type };
      ownBooks.set(getNodeKey(type, record.id), ownBook);
    }
  }

  return (node: GraphNode, known: ReferenceBookRecord[] = []): GraphNode => {
    const key = getNodeKey(node.type, node.id);
    // Known books come first and each id stays once: known A with A and B found here gives A, B.
    const books = [
      ...new Map([...known, ...(booksOf.get(key) ?? [])].map((book) => [book.id, book])).values(),
    ];
    // An entry can belong to books of several projects, so it gets no `projectId`; the project
    // drawn last would win otherwise.
    if (node.type === 'reference') return { ...node, manuscriptId: null, books };
    return { ...node, projectId: source.projectId, ...ownBooks.get(key), books };
  };
}
