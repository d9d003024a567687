import { expect, test } from 'vitest';
import type { CharacterConnectionTarget, ItemRecord, LinkRecord } from '../../../shared/records';
import { ALL_ITEM_BOOKS, filterItems, itemContextTargets, itemsForBookFilter } from './itemLists';

const item = (id: string, change: Partial<ItemRecord> = {}) =>
  ({
    ...{ id, name: id, projectId: 'p', manuscriptId: 'book', category: '', status: '' },
    ...{ aliases: '', description: '', tags: '', ...change },
  }) as ItemRecord;
const ids = (items: readonly { id: string }[]) => items.map(({ id }) => id).join(' ');

test.each([
  ['a book', 'book', 'lamp'],
  ['all books', ALL_ITEM_BOOKS, 'lamp rope'],
  ['no book', '', ''],
])('lists the items of %s, never those of the project or of a book that is gone', (_, scope, expected) => {
  const all = [
    item('lamp'),
    item('rope', { manuscriptId: 'other' }),
    item('shared', { manuscriptId: null }),
    item('left', { manuscriptId: 'deleted' }),
  ];
  expect(ids(itemsForBookFilter(all, 'p', scope, ['book', 'other']))).toBe(expected);
});

test.each<[string, [string, string?, string?], string]>([
  ['a text in any case', ['LAMP'], 'lamp lantern'],
  ['a category exactly', ['', 'light'], 'lantern'],
  ['everything asked for', ['lamp', 'Light', 'lit'], 'lamp'],
])('finds items by %s', (_, [query, category, status], expected) => {
  const all = [
    item('lamp', { category: 'Light', status: 'lit' }),
    item('lantern', { aliases: 'Storm lamp', category: 'light' }),
    item('rope'),
  ];
  expect(ids(filterItems(all, query, category, status))).toBe(expected);
});

test('names what an item is linked with once, people first, and nothing of another book', () => {
  const target = (
    type: CharacterConnectionTarget['type'],
    id: string,
    manuscriptId: string | null = 'book',
  ) => ({
    ...{ type, id, manuscriptId, name: id, projectId: 'p' },
  });
  const link = (sourceType: string, sourceId: string, targetType: string, targetId: string) =>
    ({ projectId: 'p', sourceType, sourceId, targetType, targetId }) as LinkRecord;
  const targets = [
    ...[target('secret', 'bell'), target('character', 'ysa', null), target('character', 'anneth')],
    ...[target('character', 'stranger', 'other'), target('item', 'lamp'), target('document', 'ebb')],
  ];
  const links = [
    ...[link('item', 'lamp', 'secret', 'bell'), link('document', 'ebb', 'item', 'lamp')],
    ...[link('character', 'ysa', 'item', 'lamp'), link('item', 'lamp', 'character', 'ysa')],
    ...[link('item', 'lamp', 'character', 'anneth'), link('item', 'lamp', 'character', 'stranger')],
    ...[link('item', 'lamp', 'item', 'lamp'), link('item', 'rope', 'character', 'anneth')],
    link('item', 'lamp', 'location', 'gone'),
  ];
  expect(ids(itemContextTargets(item('lamp'), links, targets))).toBe('anneth ysa ebb bell');
});
