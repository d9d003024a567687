/*
 * Checks that lists of documents reach the page complete although texts it already holds aren't
 * sent again. Sender and receiver each remember the list before, so one pair must see the same
 * messages in the same order. The tests cover both ways for texts to travel, a receiver out of
 * step, and answers without documents.
 */
import { expect, test } from 'vitest';
import { findDocuments, ReceivedDocuments, SentDocuments, separateTexts } from './documentLists';
import { decode, encode } from './wire';

const document = (id: string, content = `<p>${id}</p>`) => ({ id, projectId: 'p', content });
const [lamp, quay, bell] = ['lamp', 'quay', 'bell'].map((id) => document(id));
/**
 * The dash takes 3 bytes in UTF-8 and the candle 4, so a length counted in characters would cut
 * the texts in the wrong place.
 */
const changed = document('lamp', '<p>It was lit – 🕯.</p>');
/**
 * Each call takes the next bytes off one shared buffer at once, but decodes them only when asked.
 * Lengths must therefore be requested in the order of the texts.
 */
const textsOf = (texts: string[]) => {
  let bytes = Buffer.from(texts.join(''));
  return (byteLength: number) => {
    const own = bytes.subarray(0, byteLength);
    bytes = bytes.subarray(byteLength);
    return () => own.toString();
  };
};

test.each(['within the message', 'behind it'])('the page puts together every list with texts %s', (where) => {
  const sent = new SentDocuments();
  const received = new ReceivedDocuments();
  const cross = (answer: unknown) => {
    const path = findDocuments(answer) ?? [];
    const packed = sent.pack(answer, path);
    const { outline, texts } = separateTexts(packed, path, Buffer.byteLength);
    const isBehind = where === 'behind it';
    const text = encode({ id: 1, answer: isBehind ? outline : packed });
    const arrived = received.unpack((decode(text) as { answer: unknown }).answer, path, textsOf(texts));
    expect(arrived).toEqual(answer);
    return { arrived, travelled: texts };
  };
  const first = cross({ snapshot: { project: null, documents: [lamp, quay] } });
  expect(first.travelled).toHaveLength(2);
  const second = cross([bell, quay, changed]);
  // "quay" is unchanged since the first list, so only the new document and the changed one carry
  // their text.
  expect(second.travelled).toEqual([bell, changed].map((one) => one?.content));
  const list = second.arrived as unknown[];
  // `toBe` demands the same object as in the first list, not just an equal one.
  expect(list[1]).toBe((first.arrived as { snapshot: { documents: unknown[] } }).snapshot.documents[1]);
  list.reverse(); // a view that changes its own list must not change the next one
  // The changed lamp is already held from the second list, but its earlier text isn't, so that one
  // travels again. The two share an id, which shows that the text counts as well.
  expect(cross({ document: changed, documents: [quay, changed, lamp] }).travelled).toEqual([lamp?.content]);
});

test('a page that lost the list before refuses the next one', () => {
  const sent = new SentDocuments();
  sent.pack([lamp], []);
  // The sender takes "lamp" as delivered and omits its text, which a new receiver never got. It
  // must throw instead of returning a list with gaps.
  expect(() => new ReceivedDocuments().unpack(sent.pack([lamp, quay], []), [], textsOf([]))).toThrow(
    'does not hold',
  );
});

// An empty list has nothing to pack, and objects with an id but no document fields don't count as
// documents.
test.each([[undefined], [[]], [{ documents: [] }], [[{ id: 'a', name: 'Ada' }]]])(
  '%j holds no documents',
  (answer) => {
    expect(findDocuments(answer)).toBeNull();
  },
);
