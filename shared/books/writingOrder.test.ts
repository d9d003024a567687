/*
 * Checks the order in which a book's documents are written, when a title page counts as the
 * author's own, and how authors are listed. The first test goes through the real tree and regions,
 * so it covers the path from stored records to the final order.
 */
import { expect, test } from 'vitest';
import type { DocumentRecord, SectionKind } from '../records';
import { formatAuthorDisplayName, isCustomTitlePageContent } from './titlePages';
import { getBookWritingDocuments } from './writingOrder';

/** A document in the book "book", with the fields that its order depends on. */
const inBook = (id: string, sortOrder: number, change: Partial<DocumentRecord>) =>
  ({
    id,
    parentId: 'book',
    type: 'section',
    title: id,
    content: '',
    sectionKind: null,
    sortOrder,
    ...change,
  }) as DocumentRecord;
/**
 * The kind doubles as the id, so the expected order below can be read as a list of kinds.
 */
const section = (sectionKind: SectionKind, sortOrder: number, content = '') =>
  inBook(sectionKind, sortOrder, { sectionKind, content });

test('a book is written in the order front matter, manuscript, back matter, whatever its stored order', () => {
  const documents = [
    section('epilogue', 0),
    inBook('part', 1, { type: 'part' }),
    inBook('two', 0, { type: 'chapter', parentId: 'part' }),
    // A chapter stays in the manuscript, even with the `sectionKind` of an afterword.
    inBook('one', 2, { type: 'chapter', sectionKind: 'afterword' }),
    section('custom', 3),
    section('title_page', 4, '<p> <br/></p>'),
    section('foreword', 5),
  ];
  // The foreword leads despite its sort order of 5, and the epilogue ends the book despite its 0.
  // The title page holds only a space and a break, so it is dropped. "two" follows its part,
  // because `sortOrder` is compared only among documents with the same parent.
  const order = getBookWritingDocuments('book', documents).map(({ id }) => id);
  expect(order).toEqual(['foreword', 'part', 'two', 'one', 'custom', 'epilogue']);
});

// One paragraph with nothing but blanks and breaks still counts as empty, but two empty paragraphs
// count as the author's own.
test.each([
  ['', false],
  ['<p></p>', false],
  [' <p>&nbsp;<BR /> </p> ', false],
  ['<p></p><p></p>', true],
  ['<p>Low Water</p>', true],
])('a title page with %j is the author’s own: %s', (content, expected) => {
  expect(isCustomTitlePageContent(content)).toBe(expected);
});

// Names are trimmed, and empty ones leave no stray comma.
test.each([
  [[' ', null], null],
  [[' Odile '], 'Odile'],
  [['Odile', 'Ansgar'], 'Odile & Ansgar'],
  [['Odile', '', 'Ansgar', 'Mara'], 'Odile, Ansgar & Mara'],
])('the authors %j read %j', (names, expected) => {
  expect(formatAuthorDisplayName(names)).toBe(expected);
});
