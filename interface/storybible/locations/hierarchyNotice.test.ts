import { expect, test } from 'vitest';
import {
  type LocationHierarchyProposal,
  validateLocationHierarchy,
} from '../../../shared/storybible/locationHierarchy';
import { explainLocationHierarchy, isCompatibleParent } from './hierarchyNotice';
import { testLocation, testLocations } from './testLocations';

/** Proposes a parent and a book for a location, written as "id<parent@book". The id "new" stands for a new location. */
function proposal(written: string): LocationHierarchyProposal {
  const [{ id, manuscriptId, parentLocationId } = testLocation({})] = testLocations(written);
  return { locationId: id === 'new' ? null : id, projectId: 'p', manuscriptId, parentLocationId };
}

const say = ({ manuscriptId, parentLocationId, moveSubtree }: LocationHierarchyProposal) =>
  `<${parentLocationId}@${manuscriptId}${moveSubtree ? ' all' : ''}`;

test.each([
  ['fits', ['a@A', 'b@A'], 'b<a@A', undefined, null],
  [
    'moves a tree into another book',
    ['a@A', 'b<a@A', 'c<a@A'],
    'a@B',
    undefined,
    { form: 'conflict', changedIds: ['a', 'c', 'b'], fixes: { moveSubtree: '<null@B all' } },
  ],
  [
    'stands under a place of all books',
    ['w'],
    'new<w@A',
    undefined,
    { form: 'conflict', changedIds: [], fixes: { followParent: '<w@null', removeParent: '<null@A' } },
  ],
  ['must stay in its book', ['w'], 'new<w@A', 'A', { fixes: { removeParent: '<null@A' } }],
  [
    'has a parent that is gone',
    ['a'],
    'a<gone',
    undefined,
    { form: 'conflict', fixes: { removeParent: '<null@null' } },
  ],
  [
    'does not touch an older conflict below',
    ['a@A', 'b<a@A', 'c<b@B'],
    'a@A',
    undefined,
    { form: 'review', reviewIssues: [{ kind: 'scope', locationId: 'c', parentId: 'b' }], fixes: {} },
  ],
  [
    'adds a conflict to an older one',
    ['a@A', 'b<a@B', 'x@B'],
    'a<x@A',
    undefined,
    { form: 'conflict', reviewIssues: [{ locationId: 'b' }], changedIds: [] },
  ],
])('A location that %s', (_, list, written, fixedScope, expected) => {
  const notice = explainLocationHierarchy(proposal(written), testLocations(...list), fixedScope);
  if (!expected) return expect(notice).toBeNull();
  const offered = Object.entries(notice?.fixes ?? {}).flatMap(([name, fix]) =>
    fix ? [[name, say(fix)]] : [],
  );
  expect({ ...notice, fixes: Object.fromEntries(offered) }).toMatchObject(expected);
});

test('The cached check of parents agrees with the full validation', () => {
  const list = [
    ...testLocations('a@A', 'b<a@A', 'c<b@B', 'd<c@B', 'e<e@A', 'f<g@A', 'g<f@A', 'h<f@A', 'i<gone@A', 'w'),
    testLocation({ id: 'far', projectId: 'q', manuscriptId: 'A' }),
    testLocation({ id: 'near', parentLocationId: 'far', manuscriptId: 'A' }),
  ];
  for (const manuscriptId of ['A', 'B', null])
    for (const { id: parentLocationId, projectId } of list) {
      const thorough = validateLocationHierarchy(
        { locationId: null, projectId, manuscriptId, parentLocationId },
        list,
      );
      const candidate = list.find(({ id }) => id === parentLocationId) ?? testLocation({});
      expect([parentLocationId, isCompatibleParent(candidate, manuscriptId, list)]).toEqual([
        parentLocationId,
        thorough.valid,
      ]);
    }
});
