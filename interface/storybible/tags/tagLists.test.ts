import { expect, test } from 'vitest';
import { normalizeTagName } from '../../../shared/library/tagNames';
import type { TaggedEntity, TagListEntry } from '../../../shared/records';
import { groupTaggedEntities, type TagSort, visibleTags } from './tagLists';

const tag = (name: string, usageCount = 0, createdAt = '2026'): TagListEntry => ({
  id: name,
  ...normalizeTagName(name),
  colorKey: 'neutral',
  createdAt,
  updatedAt: createdAt,
  usageCount,
  typeCounts: {},
});
const names = (tags: TagListEntry[], query: string, sort: TagSort = 'name') =>
  visibleTags(tags, query, sort).map(({ name }) => name);

test.each([
  ['a word in other case and with blanks around', 'été', '  ÉTÉ '],
  ['the beginning of a Greek word whose end is written otherwise', 'Κόσμος', 'κόσ'],
  ['Greek with two accents on a letter', 'Μαΐου', 'μαΐου'],
  ['a decomposed letter', 'café', 'café'.normalize('NFD')],
  ['its letters without accents', 'Θάλασσα', 'θαλασ'],
  ['a letter that has two capitals', 'Straße', 'STRASSE'],
])('a tag is found by %s', (_, name, query) => {
  expect(names([tag(name), tag('other')], query)).toEqual([name]);
});

test('tags stand by name, by use or by age, and by name where these are equal', () => {
  const tags = [tag('sea', 2, '2025'), tag('Bell', 2, '2024'), tag('ferry', 5, '2024')];
  expect(names(tags, '')).toEqual(['Bell', 'ferry', 'sea']);
  expect(names(tags, '', 'usage')).toEqual(['ferry', 'Bell', 'sea']);
  expect(names(tags, '', 'created')).toEqual(['sea', 'Bell', 'ferry']);
});

test('what belongs to no book stays whichever book is chosen', () => {
  const entity = (group: string, name: string, books: string[]): TaggedEntity => ({
    entityType: 'character',
    entityId: name,
    group,
    name,
    projectId: 'p',
    books: books.map((id) => ({ id, title: id })),
    available: true,
  });
  const entities = [
    entity('references', 'Almanac', []),
    entity('characters', 'ysa', ['ebb', 'flow']),
    entity('characters', 'Tam', ['ebb']),
    entity('characters', 'Hesp', ['flow']),
  ];
  const grouped = (bookId: string, query = '') =>
    groupTaggedEntities(entities, bookId, query).map(({ group, rows }) => [
      group,
      rows.map(({ name }) => name).join(' '),
    ]);
  expect(grouped('ebb')).toEqual([
    ['characters', 'Tam ysa'],
    ['references', 'Almanac'],
  ]);
  expect(grouped('', ' YS ')).toEqual([['characters', 'ysa']]);
});
