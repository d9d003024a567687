/*
 * Checks which characters the list shows and in what order, when a changed filter sends it back to
 * its first page, and how story links are counted. All tests but the one on paging share a cast of
 * four, whose order matters because some ties are expected to keep it. Each row of the table
 * changes a few fields of a state that shows everyone.
 */
import { expect, test } from 'vitest';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';
import {
  browseBy,
  type CharacterWorkspaceFilters,
  characterScopeFromValue,
  filterCharacterWorkspace,
  startBrowsing,
} from './characterFilter';
import { countStoryLinks } from './storyLinkCounts';
import { person } from './testCharacter';

const updated = (day: number) => ({ updatedAt: `2026-03-0${day}T00:00:00.000Z` });
/**
 * Anneth has no book and is therefore the shared one. She and Ysa were updated on the same day,
 * which makes the tie for the newest-first order.
 */
const CAST = [
  person('Ysa', { role: 'protagonist', manuscriptId: 'tide', aliases: 'The Pilot, Sal', ...updated(2) }),
  person('Corvin', { role: 'antagonist', manuscriptId: 'tide', storyStatus: 'dead', ...updated(5) }),
  person('Anneth', { storyStatus: 'cut', biography: 'Kept the tide book.', ...updated(2) }),
  person('Tam', { manuscriptId: 'salt', occupation: 'Lamp boy', ...updated(9) }),
];

// Ties are settled differently: by state, Tam comes before Ysa as by name, but by date Ysa stays
// before Anneth as in the cast. Pinned characters are sorted among themselves too, so pinning Ysa
// and then Tam still gives Tam first.
test.each<[string, Partial<CharacterWorkspaceFilters>, string]>([
  ['all, by name', {}, 'Anneth Corvin Tam Ysa'],
  ['a book without the shared ones', { scope: 'book', selectedBookId: 'tide' }, 'Corvin Ysa'],
  ['no book at all', { scope: 'book' }, ''],
  ['the shared ones', { scope: 'workspace' }, 'Anneth'],
  ['part of an alias', { query: ' PILO ' }, 'Ysa'],
  ['an occupation', { query: 'lamp' }, 'Tam'],
  ['what only the biography says', { query: 'tide book' }, ''],
  ['white space', { query: '  ' }, 'Anneth Corvin Tam Ysa'],
  ['a role and a state', { role: 'antagonist', status: 'dead' }, 'Corvin'],
  ['by role, as it is stored', { sort: 'role' }, 'Corvin Ysa Anneth Tam'],
  ['by state, as it is stored', { sort: 'status' }, 'Tam Ysa Anneth Corvin'],
  ['newest first, equals in their order', { sort: 'updated' }, 'Tam Corvin Ysa Anneth'],
  ['the pinned ones before the others', { pinnedIds: ['Ysa', 'Tam'] }, 'Tam Ysa Anneth Corvin'],
])('The list shows %s', (_, filters, names) => {
  const found = filterCharacterWorkspace(CAST, {
    ...startBrowsing({ scope: 'all', selectedBookId: null }),
    ...filters,
  });
  expect(found.map(({ name }) => name).join(' ')).toBe(names);
});

test('A changed filter resets the list to its first page, a change from one book to another does not', () => {
  const long = {
    ...startBrowsing(characterScopeFromValue('tide', new Set(['tide', 'salt']))),
    visibleCount: 360,
  };
  expect(browseBy(long, { scope: 'book', selectedBookId: 'salt' }).visibleCount).toBe(360);
  // "gone" is not in the set of known books, so the result is no change from one book to another,
  // and the count falls from 360 to 120.
  expect(browseBy(long, characterScopeFromValue('gone', new Set(['tide']))).visibleCount).toBe(120);
  expect(browseBy(long, { query: 'y' }).visibleCount).toBe(120);
});

test('Story links count the documents of the character’s own book, and for shared ones those of any book', () => {
  const documents = [
    ...[['tide', 'manuscript', null] as const, ['ebb', 'chapter', 'tide'] as const],
    ...[['salt', 'manuscript', null] as const, ['neap', 'chapter', 'salt'] as const],
    ['loose', 'note', null] as const,
  ].map(([id, type, parentId]) => ({ id, type, parentId })) as DocumentRecord[];
  const link = ([sourceType, sourceId]: string[], [targetType, targetId]: string[]) =>
    ({ sourceType, sourceId, targetType, targetId }) as LinkRecord;
  const [ebb, neap, loose] = ['ebb', 'neap', 'loose'].map((id) => ['document', id]) as [
    string[],
    string[],
    string[],
  ];
  const [ysa, anneth] = ['Ysa', 'Anneth'].map((id) => ['character', id]) as [string[], string[]];
  // Ysa belongs to "tide": her two links with "ebb" count as one document, and "neap" lies in
  // "salt", which gives 1. Anneth belongs to no book, so "ebb" and "neap" both count, but "loose"
  // lies in no book, which gives 2.
  const links = [
    ...[link(ebb, ysa), link(ysa, ebb), link(neap, ysa)],
    ...[link(ebb, anneth), link(anneth, neap), link(loose, anneth)],
  ];
  // Characters without links have an entry of 0 too, in the order of the cast.
  expect([...countStoryLinks(CAST, links, documents)]).toEqual([
    ['Ysa', 1],
    ['Corvin', 0],
    ['Anneth', 2],
    ['Tam', 0],
  ]);
});
