/*
 * Checks the walk down to descendants and the walk up through ancestors on small flat lists of
 * rows, with loops, lost parents and a very deep chain.
 */
import { expect, test } from 'vitest';
import { getLocationDescendantIds, validateLocationHierarchy } from './locationHierarchy';

const row = (id: string, parentLocationId: string | null, manuscriptId: string | null = null) => ({
  id,
  projectId: 'p',
  manuscriptId,
  parentLocationId,
});

test('A damaged tree is reported, each fault once, and never walked without end', () => {
  const rows = [row('a', 'b'), row('b', 'a'), row('c', 'a', 'book'), row('d', 'gone')];
  expect(getLocationDescendantIds('a', rows)).toEqual(['c', 'b']);
  // Moving a below d breaks its loop with b, so no cycle is reported, but the walk up from a now
  // meets d's lost parent.
  const { issues, affectedIds } = validateLocationHierarchy({ ...row('', 'd'), locationId: 'a' }, rows);
  expect(affectedIds).toEqual(['a', 'c', 'b']);
  expect(issues).toEqual([
    { kind: 'missing', locationId: 'd', parentId: 'gone' },
    { kind: 'scope', locationId: 'c', parentId: 'a' },
  ]);
  expect(validateLocationHierarchy({ ...row('', 'b'), locationId: 'a' }, rows).issues[0]).toEqual({
    kind: 'cycle',
    locationId: 'b',
    parentId: 'a',
  });
});

test('Ten thousand locations below each other are checked at once', () => {
  const rows = Array.from({ length: 10_000 }, (_, i) => row(`${i}`, i ? `${i - 1}` : null));
  // Without moveSubtree, row 1 would keep null while row 0 gets "book", which is a scope issue.
  const moved = validateLocationHierarchy(
    { ...row('', null, 'book'), locationId: '0', moveSubtree: true },
    rows,
  );
  expect(moved).toMatchObject({ valid: true, affectedIds: { length: 10_000 } });
});
