import { expect, test } from 'vitest';
import { findDocuments, HeldDocuments, PiecedText, SentDocuments } from './documentLists';
import { decode, encode } from './wire';

const document = (id: string, content = `<p>${id}</p>`) => ({ id, projectId: 'p', content });
const [lamp, quay, bell] = ['lamp', 'quay', 'bell'].map((id) => document(id));
const changed = document('lamp', '<p>It was lit.</p>');

/** As a file arrives that is read a few letters at a time. */
const piecesOf = (text: string) => text.match(/.{1,7}/gs) ?? [];

test('the page puts together every list, and only new records travel', () => {
  const sent = new SentDocuments();
  const held = new HeldDocuments();
  const cross = (answer: unknown) => {
    const place = findDocuments(answer) ?? [];
    const { packed, texts } = sent.pack(answer, place);
    const text = [encode({ id: 1, answer: packed }), '\n', ...texts].join('');
    const received = new PiecedText(piecesOf(text));
    const { answer: unpacked } = decode(received.takeLine()) as { answer: unknown };
    const arrived = held.unpack(unpacked, place, (length) => received.take(length));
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

test('a list that is not whole is refused: the host then sends it again', () => {
  const sent = new SentDocuments();
  const unpack = (answer: unknown, text: string) => {
    const received = new PiecedText([text]);
    return new HeldDocuments().unpack(answer, [], (length) => received.take(length));
  };
  const first = sent.pack([lamp], []);
  expect(() => unpack(first.packed, first.texts.join('').slice(1))).toThrow('ends too early');
  const second = sent.pack([lamp, quay], []);
  expect(() => unpack(second.packed, second.texts.join(''))).toThrow('does not hold');
});

test.each([[undefined], [[]], [{ documents: [] }], [[{ id: 'a', name: 'Ada' }]]])(
  '%j holds no documents',
  (answer) => {
    expect(findDocuments(answer)).toBeNull();
  },
);
