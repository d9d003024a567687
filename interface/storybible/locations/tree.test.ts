import { expect, test } from 'vitest';
import { place, places } from './testPlaces';
import {
  buildLocationTree,
  countLocationDescendants,
  findDuplicateLocationName,
  flattenVisibleLocationTree,
  getLocationBreadcrumb,
  planLocationDrop,
  searchLocations,
} from './tree';

const outline = (written: string[], expanded: string) =>
  flattenVisibleLocationTree(buildLocationTree(places(...written)), new Set(expanded))
    .map(({ location, depth }) => `${'-'.repeat(depth)}${location.name}`)
    .join(' ');

test.each([
  ['sorts each level by name', ['c', 'b<a', 'a', 'd<b', 'B<a'], 'ab', 'a -b --d -B c'],
  ['hides all below a closed place', ['a', 'b<a', 'c<b'], 'b', 'a'],
  ['puts a place whose parent is not there at the top', ['b<x', 'a'], '', 'a b'],
  ['puts a place inside itself at the top', ['a<a', 'b<a'], 'a', 'a -b'],
  ['shows places inside each other once', ['b<a', 'a<b', 'c<b'], 'ab', 'a -b --c'],
])('The tree %s', (_, written, expanded, shown) => expect(outline(written, expanded)).toBe(shown));

test('Ways up and counts end where places stand inside each other', () => {
  const list = places('a<b', 'b<a', 'c<b');
  expect(list.map((location) => getLocationBreadcrumb(location, list))).toEqual([
    'b › a',
    'a › b',
    'a › b › c',
  ]);
  expect(countLocationDescendants('b', list)).toBe(2);
});

const WORLD = [...places('a@A', 'b<a@A', 'c<b@A', 'd@B', 'e@A', 'w'), place({ id: 'z', projectId: 'other' })];

test.each([
  ['a', 'a', 'invalid'],
  ['a', 'c', 'invalid'],
  ['a', 'z', 'invalid'],
  ['a', 'gone', 'invalid'],
  ['b', 'a', 'unchanged'],
  ['a', null, 'unchanged'],
  ['b', null, 'move A 1'],
  ['c', 'a', 'move A 0'],
  ['e', 'd', 'move B 0'],
  ['a', 'd', 'confirm_subtree B 2'],
  ['a', 'w', 'confirm_subtree null 2'],
])('Dropping %s on %s: %s', (source, target, expected) => {
  const plan = planLocationDrop(source, target, WORLD);
  const place = 'manuscriptId' in plan ? ` ${plan.manuscriptId} ${plan.descendantCount}` : '';
  expect(plan.kind + place).toBe(expected);
});

test('A search reads names, aliases, types and tags, each by itself', () => {
  const list = [
    place({ name: 'Sol', locationType: 'star_system' }),
    place({ name: 'Keep', locationType: 'custom', customFields: { locationTypeLabel: 'Floating citadel' } }),
    place({ name: 'Port', customFields: { aliases: 'Old Quay, , Starboard' }, tags: 'harbour' }),
  ];
  const found = (query: string) => searchLocations(list, query).map(({ name }) => name);
  expect(found(' STAR ')).toEqual(['Sol', 'Port']);
  expect(found('custom float')).toEqual(['Keep']);
  expect(found('port harbour')).toEqual([]);
  expect(found('  ')).toHaveLength(3);
});

test('A name is taken whatever its capitals and blanks', () => {
  const list = [place({ id: 'a', name: ' Salt Mere ' })];
  expect(findDuplicateLocationName(list, 'salt mere')?.id).toBe('a');
  expect(findDuplicateLocationName(list, 'salt mere', 'a')).toBeUndefined();
  expect(findDuplicateLocationName([place({ name: ' ' })], ' ')).toBeUndefined();
});
