/** Searches the records that are loaded in the interface. The host searches the references. */
import { documentIndex } from '../../../shared/books/documentBooks';
import type {
  CharacterRecord,
  DocumentRecord,
  DocumentType,
  ItemRecord,
  LocationRecord,
  ProjectRecord,
  TimelineEventRecord,
} from '../../../shared/records';
import { foldText } from '../../../shared/text/fold';
import { bodyIncludes } from './documentText';

/** The field that matched, as a key of the translations. */
type SearchHint =
  | 'inBody'
  | 'inDescription'
  | 'inBiography'
  | 'inPersonality'
  | 'inAppearance'
  | 'inAliases'
  | 'inGoals'
  | 'inTags';

/**
 * The common shape of all kinds of results, so that they can be ranked in one list.
 */
export interface WorkspaceSearchResult {
  id: string;
  kind: 'reference' | 'item' | 'document' | 'character' | 'location' | 'timeline_event';
  title: string;
  subtitle: string | null;
  /** Null if the title itself matched, and for entries of the reference library. */
  matchHint: SearchHint | null;
  /**
   * Raises the rank. For references it can be false while `matchHint` is null, so the hint alone
   * doesn't tell whether the title matched.
   */
  titleMatch: boolean;
  /**
   * Decides the order within a rank. A date that can't be parsed counts as 0, the start of 1970.
   */
  updatedAt: string;
  documentType?: DocumentType;
  /** Undefined for references, which belong to the whole workspace. */
  projectId?: string;
  /**
   * Undefined unless the input has `projectNames`, so it is missing when a single project is
   * searched.
   */
  projectName?: string;
}

type ProjectNames = ReadonlyMap<string, string>;

export interface WorkspaceSearchInput {
  items: readonly ItemRecord[];
  /** Only story items of this book are found, none if it is null. Undefined if all projects are searched. */
  itemBookId?: string | null;
  /**
   * Only compared with the project of items, and only if `itemBookId` is a string. The other lists
   * must already be limited to the wanted project.
   */
  activeProjectId: string | null;
  documents: readonly DocumentRecord[];
  characters: readonly CharacterRecord[];
  locations: readonly LocationRecord[];
  timelineEvents: readonly TimelineEventRecord[];
  /**
   * Found by the host already. They aren't matched against the query again, but are ranked with
   * the rest and count towards the limit.
   */
  references: readonly WorkspaceSearchResult[];
  /** Set only if all projects are searched. */
  projectNames?: ProjectNames;
}

/** All types except parts and sections. */
const searchableDocumentTypes: readonly DocumentType[] = [
  'manuscript',
  'chapter',
  'note',
  'research',
  'scene',
  'article',
];

/**
 * Folds only `value`, so `query` must be folded already. The result isn't cached.
 */
export const includesQuery = (value: string, query: string): boolean => foldText(value).includes(query);

export const buildProjectNameMap = (projects: readonly ProjectRecord[]): ProjectNames =>
  new Map(projects.map(({ id, name }) => [id, name]));

const resolveProjectName = (projectId: string, projectNames?: ProjectNames): string | undefined =>
  projectNames?.get(projectId);

type Match = Pick<WorkspaceSearchResult, 'titleMatch' | 'matchHint'>;
type Field = readonly [hint: SearchHint, value: string | null];

const TITLE_MATCH: Match = { titleMatch: true, matchHint: null };

/** A cache of each record's folded texts, so that they aren't folded again for each letter of the query. */
const knownTexts = new WeakMap<object, string[]>();

/** Searches the title first, then the fields in their order. */
function findMatch(record: object, title: string, fields: readonly Field[], query: string): Match | null {
  // The cache goes by the identity of the record, not by its content. A changed record must
  // therefore arrive as a new object, or its old texts would still be searched. The title is at
  // index 0 and the fields follow; null becomes empty text, which a query that isn't empty can't
  // match.
  const texts = knownTexts.get(record) ?? [title, ...fields.map(([, value]) => value ?? '')].map(foldText);
  knownTexts.set(record, texts);
  const at = texts.findIndex((text) => text.includes(query));
  // Shifts the index past the title. A match at index 2 gives `fields[1]`, the second field. A
  // match in the title reads index -1 and no match reads -2; both give undefined, and the next
  // line tells them apart by `at`.
  const field = fields[at - 1];
  return field ? { titleMatch: false, matchHint: field[0] } : at === 0 ? TITLE_MATCH : null;
}

/**
 * Tests the title before the text, so a document that matches in both counts as a title match, and
 * its text isn't read at all.
 */
function findDocumentMatch(document: DocumentRecord, query: string): Match | null {
  if (includesQuery(document.title, query)) return TITLE_MATCH;
  if (bodyIncludes(document, query)) return { titleMatch: false, matchHint: 'inBody' };
  // The title has been tested above, so an empty one is passed. It can't produce a title match as
  // long as the query isn't empty, which `searchWorkspace` ensures.
  return document.type === 'note' ? findMatch(document, '', [['inTags', document.tags]], query) : null;
}

const projectOf = ({ projectId }: { projectId: string }, projectNames?: ProjectNames) => ({
  projectId,
  projectName: resolveProjectName(projectId, projectNames),
});

function searchDocuments(
  documents: readonly DocumentRecord[],
  query: string,
  projectNames?: ProjectNames,
): WorkspaceSearchResult[] {
  // Indexes all documents, also the types that aren't searchable, since a part or section may
  // still be the parent of a result.
  const find = documentIndex(documents);
  return documents.flatMap((document) => {
    // The type is tested first, so that the texts of parts and sections are never read. `match` is
    // then false, or null if nothing matched, and both are skipped.
    const match = searchableDocumentTypes.includes(document.type) && findDocumentMatch(document, query);
    if (!match) return [];
    const { id, title, type, parentId, updatedAt } = document;
    const project = projectOf(document, projectNames);
    const parent = parentId === null ? undefined : find(parentId);
    // Prefers the parent's title, then the project's name. A document without a parent has no
    // subtitle when a single project is searched, because no names are passed then.
    const subtitle = parent?.title ?? project.projectName ?? null;
    return [{ id, kind: 'document', title, subtitle, ...match, updatedAt, documentType: type, ...project }];
  });
}

const searchCharacters = (
  characters: readonly CharacterRecord[],
  query: string,
  projectNames?: ProjectNames,
): WorkspaceSearchResult[] =>
  characters.flatMap((character) => {
    const { id, name, role, updatedAt } = character;
    // The order decides which hint is shown: with 'pilot' in both the description and the tags,
    // the hint is `inDescription`.
    const fields: Field[] = [
      ['inDescription', character.description],
      ['inBiography', character.biography],
      ['inPersonality', character.personality],
      ['inAppearance', character.appearance],
      ['inAliases', character.aliases],
      ['inGoals', character.goals],
      ['inTags', character.tags],
    ];
    const match = findMatch(character, name, fields, query);
    if (!match) return [];
    const subtitle = role.replace('_', ' ');
    return [
      {
        id,
        kind: 'character',
        title: name,
        subtitle,
        ...match,
        updatedAt,
        ...projectOf(character, projectNames),
      },
    ];
  });

/**
 * Like the other searches for one kind, expects a query that is folded and not empty. The
 * location's type becomes the subtitle but isn't searched.
 */
export const searchLocations = (
  locations: readonly LocationRecord[],
  query: string,
  projectNames?: ProjectNames,
): WorkspaceSearchResult[] =>
  locations.flatMap((location) => {
    const { id, name, description, tags, locationType: subtitle, updatedAt } = location;
    const match = findMatch(
      location,
      name,
      [
        ['inDescription', description],
        ['inTags', tags],
      ],
      query,
    );
    if (!match) return [];
    return [
      {
        id,
        kind: 'location',
        title: name,
        subtitle,
        ...match,
        updatedAt,
        ...projectOf(location, projectNames),
      },
    ];
  });

const searchTimelineEvents = (
  events: readonly TimelineEventRecord[],
  query: string,
  projectNames?: ProjectNames,
): WorkspaceSearchResult[] =>
  events.flatMap((event) => {
    const { id, title, description, eventDate, updatedAt } = event;
    const match = findMatch(event, title, [['inDescription', description]], query);
    if (!match) return [];
    // The date is only shown, not searched. An empty one becomes null, so that there is no blank
    // subtitle.
    const subtitle = eventDate || null;
    return [
      { id, kind: 'timeline_event', title, subtitle, ...match, updatedAt, ...projectOf(event, projectNames) },
    ];
  });

function searchItems(
  { items, itemBookId, activeProjectId, projectNames }: WorkspaceSearchInput,
  query: string,
): WorkspaceSearchResult[] {
  // Undefined lets all items through and null lets none through. Otherwise both the book and the
  // project must match, so an item with a null `manuscriptId` is found only when the whole
  // workspace is searched.
  const isSearched = (item: ItemRecord) =>
    itemBookId === undefined ||
    (itemBookId !== null && item.manuscriptId === itemBookId && item.projectId === activeProjectId);
  return items.filter(isSearched).flatMap((item) => {
    const { id, name, aliases, category, description, updatedAt } = item;
    // Aliases, category and description share one hint, so a match in an alias is also reported as
    // `inDescription`.
    const fields = [aliases, category, description].map((value) => ['inDescription', value] as const);
    const match = findMatch(item, name, fields, query);
    if (!match) return [];
    const subtitle = category || null;
    return [
      { id, kind: 'item', title: name, subtitle, ...match, updatedAt, ...projectOf(item, projectNames) },
    ];
  });
}

/**
 * Sorts results whose title matches before the others, and within both groups the last changed first. Those with exactly
 * the typed title come first: "Chapter 1" is also in the titles of ten others in each book.
 */
export function searchWorkspace(
  query: string,
  input: WorkspaceSearchInput,
  limit = 12,
): WorkspaceSearchResult[] {
  const wanted = foldText(query.trim());
  // Each text contains the empty string, so without this a blank query would match all searchable
  // records.
  if (!wanted) return [];
  const { documents, characters, locations, timelineEvents, projectNames } = input;
  // An exact title has rank 2, a title that contains the query 1, and any other match 0. For
  // 'chapter 1', 'Chapter 1' has 2 and 'Chapter 10' has 1, whatever their dates. The sort is
  // stable, so results with equal rank and time stay in the order of this array, references first.
  // The limit applies after sorting; cutting the lists earlier could lose the best match.
  return [
    ...input.references,
    ...searchItems(input, wanted),
    ...searchDocuments(documents, wanted, projectNames),
    ...searchCharacters(characters, wanted, projectNames),
    ...searchLocations(locations, wanted, projectNames),
    ...searchTimelineEvents(timelineEvents, wanted, projectNames),
  ]
    .map((result) => ({
      result,
      rank: Number(result.titleMatch) + Number(foldText(result.title.trim()) === wanted),
      time: Date.parse(result.updatedAt) || 0,
    }))
    .sort((a, b) => b.rank - a.rank || b.time - a.time)
    .slice(0, limit)
    .map(({ result }) => result);
}
