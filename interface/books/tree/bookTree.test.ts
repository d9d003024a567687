// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { type BookStructureNode, buildBookStructure } from '../../../shared/books/bookStructure';
import type { DocumentRecord } from '../../../shared/records';
import { getSidebarDropTarget, type SidebarDropZone } from '../../shell/bookSidebar/sidebarDropTargets';
import { newDocument } from '../../standIn/sample';
import { getStructureDropTarget } from '../structure/structureDropTargets';
import { createBookOrder } from './bookOrder';
import {
  buildBookOrderItems,
  type DropPosition,
  getManuscriptRootInsertionTargets,
  getStepTarget,
  reorderBookStructureNodes,
} from './bookTree';

/** "*page a P(b c) d": a section, a chapter, a part with two chapters, a chapter. */
const BOOK = '*page a P(b c) d Q()';

function documentsOf(text: string): DocumentRecord[] {
  let parentId = 'book';
  return [...text.matchAll(/\)|(\*?\w+)(\()?/g)].flatMap(([token, id = '', opens], sortOrder) => {
    if (token === ')') {
      parentId = 'book';
      return [];
    }
    const type = opens ? 'part' : id.startsWith('*') ? 'section' : 'chapter';
    const document = newDocument({ id, projectId: 'p', parentId, type, title: id, sortOrder });
    if (opens) parentId = id;
    return [document];
  });
}
const treeOf = (text: string) => buildBookStructure('book', documentsOf(text));
const written = (nodes: BookStructureNode[] | null): string =>
  nodes
    ?.map(({ id, document, children }) => (document.type === 'part' ? `${id}(${written(children)})` : id))
    .join(' ') ?? 'no move';

test.each<[string, DropPosition, string, string]>([
  ['a', 'inside', 'P', '*page P(b c a) d Q()'],
  ['b', 'inside', 'P', '*page a P(c b) d Q()'],
  ['d', 'before', 'c', '*page a P(b d c) Q()'],
  ['b', 'after', 'c', '*page a P(c b) d Q()'],
  ['c', 'before', '*page', 'c *page a P(b) d Q()'],
  ['P', 'after', 'd', '*page a d P(b c) Q()'],
  ['*page', 'after', 'b', 'a P(b c) *page d Q()'],
  ['Q', 'before', 'c', '*page a Q() P(b c) d'],
  ['*page', 'inside', 'P', 'no move'],
  ['Q', 'inside', 'P', 'no move'],
  ['a', 'inside', 'd', 'no move'],
  ['a', 'after', 'a', 'no move'],
  ['P', 'after', 'b', 'no move'],
  ['a', 'after', 'gone', 'no move'],
  ['gone', 'after', 'a', 'no move'],
])('%s dropped %s %s', (dragged, position, target, expected) => {
  const structure = treeOf(BOOK);
  expect(written(reorderBookStructureNodes(structure, dragged, target, position))).toBe(expected);
  expect(written(structure)).toBe(BOOK);
});

test('a stored order names every page of the book', () => {
  expect(buildBookOrderItems('book', treeOf('a P(b c)'))).toEqual([
    { id: 'a', parentId: 'book', sortOrder: 0 },
    { id: 'P', parentId: 'book', sortOrder: 1 },
    { id: 'b', parentId: 'P', sortOrder: 0 },
    { id: 'c', parentId: 'P', sortOrder: 1 },
  ]);
});

test('the keys carry a chapter through the parts and back', () => {
  const walk = (start: string, direction: 'up' | 'down', closed: string[] = []) => {
    const steps: string[] = [];
    let structure = treeOf(start);
    for (;;) {
      const target = getStepTarget(structure, 'x', direction, new Set(closed));
      const next = target && reorderBookStructureNodes(structure, 'x', target.id, target.position);
      if (!next) return steps;
      steps.push(written(next));
      structure = next;
    }
  };
  expect(walk('x P(b) Q() d', 'down')).toEqual([
    'P(x b) Q() d',
    'P(b x) Q() d',
    'P(b) x Q() d',
    'P(b) Q(x) d',
    'P(b) Q() x d',
    'P(b) Q() d x',
  ]);
  expect(walk('x P(b) Q()', 'down', ['P'])).toEqual(['P(b) x Q()', 'P(b) Q(x)', 'P(b) Q() x']);
  expect(walk('P(b) Q() x', 'up')).toEqual([
    'P(b) Q(x)',
    'P(b) x Q()',
    'P(b x) Q()',
    'P(x b) Q()',
    'x P(b) Q()',
  ]);
});

const inP: SidebarDropZone = { kind: 'row', id: 'b', part: 'P' };
test.each<[SidebarDropZone, DocumentRecord['type'], number, string]>([
  [{ kind: 'row', id: 'a' }, 'chapter', 0.49, 'before a'],
  [{ kind: 'row', id: 'a' }, 'part', 0.5, 'after a'],
  [inP, 'chapter', 0.2, 'before b'],
  [inP, 'section', 0.2, 'before b'],
  [inP, 'part', 0.2, 'after P'],
  [{ kind: 'part header', id: 'P' }, 'chapter', 0.1, 'inside P'],
  [{ kind: 'part header', id: 'P' }, 'part', 0.1, 'before P'],
  [{ kind: 'part header', id: 'P' }, 'section', 0.9, 'after P'],
  [{ kind: 'part chapters', id: 'P' }, 'chapter', 0.1, 'inside P'],
  [{ kind: 'part chapters', id: 'P' }, 'part', 0.1, 'after P'],
  [{ kind: 'part chapters', id: 'P' }, 'section', 0.1, 'refused'],
  [{ kind: 'part', id: 'P' }, 'part', 0.1, 'after P'],
  [{ kind: 'part', id: 'P' }, 'chapter', 0.1, 'inside P'],
  [{ kind: 'slot', id: 'a', position: 'after' }, 'part', 0.1, 'after a'],
])('in the sidebar, over %o a %s at %d means %s', (place, dragged, ratio, expected) => {
  const target = getSidebarDropTarget(place, dragged, ratio);
  expect(target ? `${target.position} ${target.id}` : 'refused').toBe(expected);
});

test.each([
  ['part', 0.3, 'before'],
  ['part', 0.31, 'inside'],
  ['part', 0.69, 'inside'],
  ['part', 0.7, 'after'],
  ['chapter', 0.49, 'before'],
  ['section', 0.5, 'after'],
] as const)('on the book page, over a %s at %d means %s', (type, ratio, position) => {
  expect(getStructureDropTarget({ id: 'x', type }, ratio)).toEqual({ id: 'x', position });
});

test('there is a place above the first page and below each', () => {
  const places = (book: string) =>
    getManuscriptRootInsertionTargets(treeOf(book)).map(({ id, position }) => `${position} ${id}`);
  expect(places('')).toEqual([]);
  expect(places('a b')).toEqual(['before a', 'after a', 'after b']);
});

test('a second move made before the answer to the first keeps the first', async () => {
  let documents = documentsOf('a b c');
  const answers: (() => void)[] = [];
  const reorderBookStructure = vi.fn(
    ({ items }) =>
      new Promise((resolve, reject) => {
        answers.push(
          items.length === 0
            ? reject
            : () =>
                resolve(
                  documents.map((document) => ({
                    ...document,
                    ...items.find((item: { id: string }) => item.id === document.id),
                  })),
                ),
        );
      }),
  );
  Object.assign(window, { lorewick: { documents: { reorderBookStructure } } });
  const order = createBookOrder();
  const move = (id: string, target: string) =>
    order.move(
      { projectId: 'p', bookId: 'book', documents, onDocumentsChanged: (next) => (documents = next) },
      id,
      () => ({ id: target, position: 'after' }),
    );
  const shown = () => written(buildBookStructure('book', documents));
  const moves = [move('a', 'c'), move('b', 'a')];
  for (const answer of answers) answer();
  await Promise.all(moves);
  expect(shown()).toBe('c a b');

  // After a failed save, the next move starts from the stored order again.
  reorderBookStructure.mockRejectedValueOnce(new Error('Document not found: c'));
  await expect(move('c', 'b')).rejects.toThrow('not found');
  const last = move('a', 'b');
  answers.at(-1)?.();
  await last;
  expect(shown()).toBe('c b a');
});
