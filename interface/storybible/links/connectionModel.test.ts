import { expect, test } from 'vitest';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';
import {
  type CharacterConnectionTarget,
  connectionDocumentTargets,
  getCharacterConnections,
} from './connectionModel';
import { getLinkedDocumentsForEntity, linkedDocumentsByEntity } from './linkedDocuments';

const document = (id: string, type: DocumentRecord['type'], parentId: string | null = null) =>
  ({ id, type, parentId, projectId: 'p', title: `The ${id}`, wordCount: 0 }) as DocumentRecord;
const documents = [
  document('book', 'manuscript'),
  document('part', 'part', 'book'),
  document('chapter', 'chapter', 'part'),
  document('note', 'note'),
  document('research', 'research', 'book'),
  document('other', 'manuscript'),
  document('foreign', 'chapter', 'other'),
];
const record = (
  type: CharacterConnectionTarget['type'],
  id: string,
  manuscriptId: string | null = 'book',
) => ({
  ...{ id, type, manuscriptId, projectId: 'p', name: id },
});
const targets = [
  ...connectionDocumentTargets(documents),
  ...[record('character', 'ilo'), record('character', 'ysa'), record('location', 'pier')],
  ...[record('location', 'marsh', 'other'), record('location', 'sea', null), record('secret', 'bell')],
];
const ysa = { id: 'ysa', projectId: 'p', manuscriptId: 'book', homeLocationId: 'pier' };

type Ends = [type: LinkRecord['targetType'], id: string, relation?: LinkRecord['relation'], label?: string];
const links = (...ends: Ends[]) =>
  ends.map(([type, id, relation = 'related', label = null], at) => ({
    ...{ id: `${at}`, projectId: 'p', relation, label, createdAt: '', updatedAt: '' },
    // A link may have the character at either end.
    ...(at % 2
      ? { sourceType: type, sourceId: id, targetType: 'character' as const, targetId: 'ysa' }
      : { sourceType: 'character' as const, sourceId: 'ysa', targetType: type, targetId: id }),
  })) as LinkRecord[];

test.each<[string, Ends[], string[]]>([
  ['a labelled relation', [['character', 'ilo', 'related', 'ally']], ['relationships ilo']],
  ['a relation without a label', [['character', 'ilo', 'related', ' ']], ['character ilo']],
  ['another relation with a label', [['character', 'ilo', 'about', 'ally']], ['character ilo']],
  [
    'two links to one chapter once',
    [
      ['document', 'chapter', 'appears_in'],
      ['document', 'chapter', 'about'],
    ],
    ['manuscript The chapter (The part) x2'],
  ],
  [
    'notes apart from the book, in the order of the groups',
    [
      ['document', 'note'],
      ['document', 'research'],
      ['secret', 'bell'],
    ],
    ['manuscript The research', 'secret bell', 'notes The note'],
  ],
  [
    'the home, and shared places, but none of another book',
    [
      ['location', 'sea'],
      ['location', 'pier'],
      ['location', 'marsh'],
      ['document', 'foreign'],
    ],
    ['location pier, home', 'location sea'],
  ],
  [
    'neither the character itself nor what is gone',
    [
      ['character', 'ysa'],
      ['item', 'lantern'],
    ],
    [],
  ],
])('the connections show %s', (_, ends, expected) => {
  const model = getCharacterConnections(ysa, links(...ends), targets);
  const shown = model.rows.map(({ group, target, links, home }) =>
    [
      `${group} ${target.name}`,
      target.detail && ` (${target.detail})`,
      links.length > 1 && ` x${links.length}`,
      home && ', home',
    ]
      .filter(Boolean)
      .join(''),
  );
  expect(shown).toEqual(expected);
  expect(model.visibleCount).toBe(expected.length);
});

test('a character of no book is connected with every book', () => {
  const shared = { ...ysa, manuscriptId: null };
  const model = getCharacterConnections(
    shared,
    links(['location', 'marsh'], ['document', 'foreign']),
    targets,
  );
  expect(model.counts).toMatchObject({ location: 1, manuscript: 1, notes: 0 });
});

test('the texts that a record appears in', () => {
  const ends = links(
    ...(['foreign', 'chapter', 'note', 'chapter', 'gone'].map((id) => ['document', id]) as Ends[]),
  );
  const appearances = getLinkedDocumentsForEntity(ends, 'character', 'ysa', documents);
  expect(appearances.map(({ id }) => id)).toEqual(['chapter', 'foreign']);
  const all = new Set(['foreign', 'chapter', 'note', 'gone']);
  expect(linkedDocumentsByEntity(ends, 'character')).toEqual(new Map([['ysa', all]]));
});
