import { expect, test } from 'vitest';
import { findDocuments, HeldDocuments, SentDocuments } from './documentLists';
import { decode, encodeInPieces } from './wire';

const document = (id: string, content = `<p>${id}</p>`) => ({ id, projectId: 'p', content });
const [lamp, quay, bell] = ['lamp', 'quay', 'bell'].map((id) => document(id));
const changed = document('lamp', '<p>It was lit.</p>');

test('the page puts together every list, and only new records travel', () => {
  const sent = new SentDocuments();
  const held = new HeldDocuments();
  const cross = (answer: unknown) => {
    const place = findDocuments(answer) ?? [];
    const text = [...encodeInPieces({ id: 1, answer: sent.pack(answer, place), documentsAt: place })].join(
      '',
    );
    const arrived = held.unpack((decode(text) as { answer: unknown }).answer, place);
    expect(arrived).toEqual(answer);
    return { arrived, travelled: text.match(/<p>[^<]*/g) ?? [] };
  };
  const first = cross({ snapshot: { project: null, documents: [lamp, quay] } });
  expect(first.travelled).toHaveLength(2);
  const second = cross([bell, quay, changed]);
  expect(second.travelled).toEqual(['<p>bell', '<p>It was lit.']);
  const list = second.arrived as unknown[];
  expect(list[1]).toBe((first.arrived as { snapshot: { documents: unknown[] } }).snapshot.documents[1]);
  list.reverse(); // what a view does to its list must not reach the next one
  expect(cross({ document: changed, documents: [quay, changed, lamp] }).travelled).toEqual([
    '<p>It was lit.',
    '<p>lamp',
  ]);
});

test('a page that lost the list before refuses the next one', () => {
  const sent = new SentDocuments();
  sent.pack([lamp], []);
  expect(() => new HeldDocuments().unpack(sent.pack([lamp, quay], []), [])).toThrow('does not hold');
});

test.each([[undefined], [[]], [{ documents: [] }], [[{ id: 'a', name: 'Ada' }]]])(
  '%j holds no documents',
  (answer) => {
    expect(findDocuments(answer)).toBeNull();
  },
);
