/*
 * Checks `searchWorkspace` with small records made by hand, without a host or a window. The small
 * factories fill in what a case doesn't care about, and `search` adds empty lists, so that a case
 * states only the values it depends on. The table covers what is found and by which field; the
 * tests after it cover the limit, the ranking, changed texts and subtitles.
 */
import { expect, test } from 'vitest';
import type {
  CharacterRecord,
  DocumentRecord,
  ItemRecord,
  TimelineEventRecord,
} from '../../../shared/records';
import { newDocument } from '../../standIn/sample';
import { searchWorkspace, type WorkspaceSearchInput } from './searchWorkspace';

const PROJECT = 'varnmoor';
/**
 * A higher number is a newer date. Padding keeps it a valid ISO date: `day(3)` gives 2026-03-03.
 */
const day = (number: number) => `2026-03-${String(number).padStart(2, '0')}T09:00:00.000Z`;
const document = (change: Partial<DocumentRecord>) =>
  newDocument({ projectId: PROJECT, type: 'chapter', title: 'Untitled', updatedAt: day(1), ...change });
const story = { projectId: PROJECT, manuscriptId: 'book', updatedAt: day(1) };
/**
 * The cast allows fields to be missing. The search treats a missing description or biography as
 * empty text.
 */
const character = (change: Partial<CharacterRecord>) =>
  ({ ...story, id: 'ysa', name: 'Ysa Marrec', role: 'love_interest', ...change }) as CharacterRecord;
const item = (change: Partial<ItemRecord>) =>
  ({
    ...story,
    id: 'lamp',
    name: 'Lamp',
    aliases: '',
    category: '',
    description: '',
    ...change,
  }) as ItemRecord;

/**
 * `itemBookId` and `activeProjectId` equal the ids in `story`, so an item from `item` is in the
 * active book unless a case changes that.
 */
const empty: WorkspaceSearchInput = {
  items: [],
  itemBookId: 'book',
  activeProjectId: PROJECT,
  documents: [],
  characters: [],
  locations: [],
  timelineEvents: [],
  references: [],
};
const search = (query: string, input: Partial<WorkspaceSearchInput>) =>
  searchWorkspace(query, { ...empty, ...input });

// Each row holds a name, the query, the input and the expected titles in order, with the hint in
// brackets if the title itself didn't match. In the first row, the character's name contains the
// folded query, but the document's title ends differently, so the document is found by its text
// and comes second. An item's alias is reported as `inDescription`, because items use that hint
// for all their fields.
test.each<[string, string, Partial<WorkspaceSearchInput>, string[]]>([
  [
    'a word without its accents',
    'ΑΚΤΕΣ',
    {
      documents: [document({ title: 'Ακτή', content: '<p>Μακρινές ακτές</p>' })],
      characters: [character({ name: 'Ακτές' })],
    },
    ['Ακτές', 'Ακτή (inBody)'],
  ],
  ['nothing for white space', '  ', { documents: [document({ title: 'A  B' })] }, []],
  [
    'titles before newer texts, and of each the newest first',
    ' BELL',
    {
      documents: [
        document({ type: 'note', title: 'Sounds', content: '<p>a <b>bell</b></p>', updatedAt: day(9) }),
        document({ title: 'The Bell', updatedAt: day(2) }),
        document({ title: 'Bells', updatedAt: day(3) }),
      ],
    },
    ['Bells', 'The Bell', 'Sounds (inBody)'],
  ],
  [
    'the free tags of notes only',
    'harbour',
    {
      documents: [
        document({ type: 'note', title: 'Tagged', tags: 'harbour, sea' }),
        document({ title: 'Chapter', tags: 'harbour' }),
      ],
    },
    ['Tagged (inTags)'],
  ],
  [
    'no parts and no sections',
    'salt',
    { documents: [document({ type: 'part', title: 'Salt' }), document({ type: 'section', title: 'Salt' })] },
    [],
  ],
  [
    "a character's first field that matches",
    'pilot',
    { characters: [character({ description: 'A ferry pilot', tags: 'pilot' })] },
    ['Ysa Marrec (inDescription)'],
  ],
  [
    'no event by its date alone',
    '1184',
    {
      timelineEvents: [
        { ...story, title: 'Flood', description: '', eventDate: '1184' } as TimelineEventRecord,
      ],
    },
    [],
  ],
  [
    "only the active book's items in a project",
    'lamp',
    {
      items: [
        item({ name: 'Mine', aliases: 'lamp' }),
        item({ manuscriptId: null }),
        item({ projectId: 'other' }),
      ],
    },
    ['Mine (inDescription)'],
  ],
  ['no items without a book', 'lamp', { itemBookId: null, items: [item({ manuscriptId: null })] }, []],
  [
    'all items in the workspace',
    'lamp',
    { itemBookId: undefined, items: [item({ manuscriptId: null }), item({ projectId: 'other' })] },
    ['Lamp', 'Lamp'],
  ],
])('finds %s', (_, query, input, found) =>
  expect(
    search(query, input).map(({ title, matchHint }) => (matchHint ? `${title} (${matchHint})` : title)),
  ).toEqual(found),
);

// Documents 1 to 4 match by title and 5 to 14 by text. The title matches come first, newest first,
// which leaves eight of the twelve places for texts: 14 down to 7. So 5 and 6 are dropped,
// although they are newer than the title matches.
test('of fourteen matches the two oldest without a title match are left out', () => {
  const documents = Array.from({ length: 14 }, (_, at) =>
    document({
      id: String(at + 1),
      updatedAt: day(at + 1),
      ...(at < 4 ? { title: 'Tide' } : { content: '<p>tide</p>' }),
    }),
  );
  const ids = search('tide', { documents }).map(({ id }) => Number(id));
  expect(ids).toEqual([4, 3, 2, 1, 14, 13, 12, 11, 10, 9, 8, 7]);
});

// The exact title is the oldest of the fifteen, so only its higher rank can put it first. 'Chapter
// 113' follows as the newest of those that merely contain the query.
test('the chapter with exactly the typed title comes first, however many newer titles contain it', () => {
  const documents = ['Chapter 1', ...Array.from({ length: 14 }, (_, at) => `Chapter 1${at}`)].map(
    (title, at) => document({ id: title, title, updatedAt: day(at + 1) }),
  );
  expect(
    search('chapter 1', { documents })
      .slice(0, 2)
      .map(({ id }) => id),
  ).toEqual(['Chapter 1', 'Chapter 113']);
});

test('an edited chapter is found by its new text', () => {
  const chapter = document({ id: 'edited', content: '<p>lantern</p>' });
  expect(search('lantern', { documents: [chapter] })).toHaveLength(1);
  // The copy keeps the id, under which the old text is cached. The search must notice the
  // different content and replace that entry.
  expect(search('lantern', { documents: [{ ...chapter, content: '<p>candle</p>' }] })).toHaveLength(0);
});

test('results with equal titles differ by their book, project or role', () => {
  const input: Partial<WorkspaceSearchInput> = {
    projectNames: new Map([[PROJECT, 'Varnmoor']]),
    documents: [
      document({ id: 'book', type: 'manuscript', title: 'Ebb' }),
      document({ title: 'Ebb', parentId: 'book' }),
    ],
    characters: [character({ name: 'Ebb' })],
  };
  // Titles, ranks and dates are equal, so the results keep the order in which the kinds are
  // searched. The manuscript shows its project, the chapter its parent's title, and the character
  // its role with a space for the underscore.
  expect(search('ebb', input).map(({ subtitle }) => subtitle)).toEqual(['Varnmoor', 'Ebb', 'love interest']);
});
