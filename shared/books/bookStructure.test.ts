/*
 * Checks how a flat list of documents becomes an ordered book, how parts get their default titles
 * and descriptions, and how a document finds its manuscript. Short text lines are turned into
 * partial records, which go through the real functions without mocks. The records carry just the
 * fields that these functions read, hence the casts.
 */
import { expect, test } from 'vitest';
import type { DocumentRecord } from '../records';
import {
  buildBookStructure,
  flattenBookChapters,
  getNextBookPartTitle,
  getPartPresentation,
  partDescriptionToHtml,
  serializePartSettings,
} from './bookStructure';
import { resolveDocumentManuscriptId, resolveManuscriptId } from './documentBooks';

/** "chapter two < part" : type, id and parent; the index in the list is the sort order. */
const book = (...lines: string[]) =>
  lines.map((line, sortOrder) => {
    // For "chapter two < first" the groups are "chapter", "two" and "first". "manuscript b" has no
    // third group, so its parent becomes null.
    const [, type, id, parentId = null] = /^(\w+) ([\w ]+?)(?: < ([\w ]+))?$/.exec(line) ?? [];
    return {
      id,
      type,
      parentId,
      title: id,
      projectId: 'p',
      sortOrder,
      createdAt: '2026-01-01',
    } as unknown as DocumentRecord;
  });

test('a book is a tree of two levels, read in its order', () => {
  // The list is reversed after `sortOrder` was assigned, so the expected order can only come from
  // sorting. The scene is no structure type and drops out.
  const documents = book(
    'manuscript b',
    'chapter one < b',
    'part first < b',
    'section preface < b',
    'chapter two < first',
    'section letter < first',
    'scene s < b',
  ).reverse();
  const tree = buildBookStructure('b', documents);
  expect(tree.map((node) => [node.id, ...node.children.map((child) => child.id)])).toEqual([
    ['one'],
    ['first', 'two', 'letter'],
    ['preface'],
  ]);
  // The preface is missing because a section directly in the book is left out, while the section
  // "letter" stays because it is in a part.
  expect(flattenBookChapters('b', documents).map(({ id }) => id)).toEqual(['one', 'two', 'letter']);
});

test.each([
  [[], 'Part I'],
  [['Part I', 'Part II'], 'Part III'],
  [['Ebb', 'Flood', 'Slack'], 'Part IV'],
  [['Part X'], 'Part XI'],
  [['Part I', 'Part IIII'], 'Part V'],
  [['part ii', 'Part II '], 'Part III'],
])('after the parts %j comes %s', (titles, next) => {
  // The next number is one above the larger of the count of parts and the highest numeral. Three
  // parts without numerals give IV, and a lone "Part X" gives XI. "part ii" and "Part II " don't
  // match the pattern exactly, so only their count of two matters.
  const parts = titles.map((title) => ({ type: 'part', parentId: 'b', title }) as DocumentRecord);
  expect(getNextBookPartTitle('b', parts)).toBe(next);
});

test('a damaged chain of parents ends without a book', () => {
  const documents = book(
    'chapter a < b',
    'chapter b < a',
    'manuscript m',
    'chapter c < gone',
    'chapter d < m',
  );
  // The first two documents are each other's parent, which would loop forever without the set of
  // visited ids. A manuscript resolves to itself.
  const books = documents.map((document) => resolveManuscriptId(document, documents));
  expect(books).toEqual([null, null, 'm', null, 'm']);
  // The copy keeps its parent "m" but claims another project, so only the lookup that compares
  // projects rejects the book.
  const stranger = { ...documents[4], projectId: 'other' } as DocumentRecord;
  expect(resolveManuscriptId(stranger, documents)).toBe('m');
  expect(resolveDocumentManuscriptId(stranger, documents)).toBe(null);
});

test('part details are read only where the part keeps them', () => {
  const part = { title: 'Part I', subtitle: '  ', content: '<p>x</p>' } as DocumentRecord;
  const present = (layoutSettings: string | null) => getPartPresentation({ ...part, layoutSettings });
  // An array is valid JSON but counts as empty settings. The version must also be the number 1:
  // the string "1" leaves the part unstructured.
  expect(present('[1]')).toMatchObject({ title: null, descriptionHtml: '', includeDescription: false });
  expect(present('{"partMetadataVersion":"1"}').structured).toBe(false);
  // Serializing replaces version 0 with 1, which makes the content readable as a description. The
  // blank subtitle still gives no title.
  expect(present(serializePartSettings('{"partMetadataVersion":0,"a":1}', false))).toMatchObject({
    title: null,
    descriptionHtml: '<p>x</p>',
    includeDescription: false,
  });
});

test('a description typed as text becomes paragraphs and breaks', () => {
  // A run of three line breaks separates paragraphs just once, so no empty paragraph appears.
  // Escaping comes before the tags are added and leaves those intact.
  expect(partDescriptionToHtml(' one\r\ntwo\r\n\r\n\r\n<b>&"three" ')).toBe(
    '<p>one<br>two</p><p>&lt;b&gt;&amp;&quot;three&quot;</p>',
  );
});
