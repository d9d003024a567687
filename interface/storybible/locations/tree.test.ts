/*
 * Checks the functions of `tree.ts` on small lists that are written as short texts, such as "b<a"
 * for a location `b` inside `a`. Results are turned into short strings as well, so each
 * expectation shows a whole tree, breadcrumb or drop plan at a glance. Several lists contain
 * cycles or missing parents, which must neither hang a function nor lose a location.
 */
import { expect, test } from 'vitest';
import { testLocation, testLocations } from './testLocations';
import {
  buildLocationTree,
  countLocationDescendants,
  findDuplicateLocationName,
  flattenVisibleLocationTree,
  getLocationBreadcrumb,
  planLocationDrop,
  searchLocations,
} from './tree';

/**
 * The set is made from the letters of `expanded`, so "ab" expands `a` and `b`; this works only for
 * ids of one letter. Each dash in the result is one level of depth.
 */
const outline = (written: string[], expanded: string) =>
  flattenVisibleLocationTree(buildLocationTree(testLocations(...written)), new Set(expanded))
    .map(({ location, depth }) => `${'-'.repeat(depth)}${location.name}`)
    .join(' ');

test.each([
  ['sorts each level by name', ['c', 'b<a', 'a', 'd<b', 'B<a'], 'ab', 'a -b --d -B c'],
  ['hides all below a collapsed location', ['a', 'b<a', 'c<b'], 'b', 'a'],
  ['puts a location whose parent is not there at the top', ['b<x', 'a'], '', 'a b'],
  ['puts a location inside itself at the top', ['a<a', 'b<a'], 'a', 'a -b'],
  ['shows the locations of a cycle once', ['b<a', 'a<b', 'c<b'], 'ab', 'a -b --c'],
])('The tree %s', (_, written, expanded, shown) => expect(outline(written, expanded)).toBe(shown));

test('Breadcrumbs and counts end where locations form a cycle', () => {
  const list = testLocations('a<b', 'b<a', 'c<b');
  // The walk up from `c` meets `b`, then `a`, and stops because the parent of `a` is `b` again.
  expect(list.map((location) => getLocationBreadcrumb(location, list))).toEqual([
    'b › a',
    'a › b',
    'a › b › c',
  ]);
  // `a` and `c` count, but `b` doesn't count as its own descendant.
  expect(countLocationDescendants('b', list)).toBe(2);
});

const WORLD = [
  ...testLocations('a@A', 'b<a@A', 'c<b@A', 'd@B', 'e@A', 'w'),
  testLocation({ id: 'z', projectId: 'other' }),
];

// Dropping `b` on the top level keeps its book A and takes `c` along. A change of book needs
// confirmation only with sub-locations: `e` has none, so it simply moves to B, while `a` would
// take `b` and `c`.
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
  const outcome = 'manuscriptId' in plan ? ` ${plan.manuscriptId} ${plan.descendantCount}` : '';
  expect(plan.kind + outcome).toBe(expected);
});

test('A search reads names, aliases, types and tags, each by itself', () => {
  const list = [
    testLocation({ name: 'Sol', locationType: 'star_system' }),
    testLocation({
      name: 'Keep',
      locationType: 'custom',
      customFields: { locationTypeLabel: 'Floating citadel' },
    }),
    testLocation({ name: 'Port', customFields: { aliases: 'Old Quay, , Starboard' }, tags: 'harbour' }),
  ];
  const found = (query: string) => searchLocations(list, query).map(({ name }) => name);
  // "Sol" is found by its type, read as "star system", and "Port" by its alias "Starboard".
  expect(found(' STAR ')).toEqual(['Sol', 'Port']);
  expect(found('custom float')).toEqual(['Keep']);
  // Both words occur in "Port", but one in the name and the other in the tags, and a match can't
  // span two texts.
  expect(found('port harbour')).toEqual([]);
  expect(found('  ')).toHaveLength(3);
});

test('A name is taken whatever its capitals and blanks', () => {
  const list = [testLocation({ id: 'a', name: ' Salt Mere ' })];
  expect(findDuplicateLocationName(list, 'salt mere')?.id).toBe('a');
  expect(findDuplicateLocationName(list, 'salt mere', 'a')).toBeUndefined();
  expect(findDuplicateLocationName([testLocation({ name: ' ' })], ' ')).toBeUndefined();
});
