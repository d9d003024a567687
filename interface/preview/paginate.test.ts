// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getPreviewPreset } from '../../shared/publication/presets';
import { resolvePreviewBook } from '../../shared/publication/previewBook';
import type { DocumentRecord } from '../../shared/records';
import { type PaginationRequest, paginatePrintBook } from './paginate';

/** A page of this test holds ten lines of forty letters. A paragraph takes the lines that its text needs. */
const LINES = 10;
const LETTERS = 40;
const LEAVES = 'p, h1, h2, li:not(:has(p)), .print-toc-row';

const countLines = (block: Element): number => {
  const leaves = block.matches(LEAVES) ? [block] : [...block.querySelectorAll(LEAVES)];
  return leaves.reduce(
    (sum, { textContent }) => sum + Math.max(1, Math.ceil((textContent?.length ?? 0) / LETTERS)),
    0,
  );
};

beforeEach(() => {
  const lineHeight = 394 / LINES;
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    if (this.matches('.prose-preview')) return new DOMRect();
    const above = [...(this.parentElement?.children ?? [])];
    const lines = above.slice(0, above.indexOf(this) + 1).reduce((sum, block) => sum + countLines(block), 0);
    return { bottom: lines * lineHeight } as DOMRect;
  });
});
afterEach(() => vi.restoreAllMocks());

const document_ = (given: Partial<DocumentRecord>, sortOrder = 0) =>
  ({
    projectId: 'p',
    parentId: 'book',
    title: given.id,
    sortOrder,
    createdAt: '',
    ...given,
  }) as DocumentRecord;

const layOut = (sections: Partial<DocumentRecord>[], request: Partial<PaginationRequest> = {}, own = {}) => {
  const manuscript = document_({
    id: 'book',
    type: 'manuscript',
    parentId: null,
    title: 'Ebb & Flow',
    ...own,
  });
  const book = resolvePreviewBook([manuscript, ...sections.map(document_)], 'book');
  if (!book) throw new Error('There is nothing to lay out.');
  return paginatePrintBook({ preset: getPreviewPreset('print-6x9'), book, ...request });
};

const chapter = (id: string, ...paragraphs: string[]) => ({
  id,
  type: 'chapter' as const,
  content: paragraphs.map((text) => (text.startsWith('<') ? text : `<p>${text}</p>`)).join(''),
});
const dedication = {
  id: 'd',
  type: 'section',
  sectionKind: 'dedication',
  content: '<p>For Ann</p>',
} as const;
const textOf = (html: string | undefined) =>
  new DOMParser().parseFromString(html ?? '', 'text/html').body.textContent?.trim();
const lines = (count: number) => 'word '.repeat((count * LETTERS) / 5).trim();

/** For each page its layout, "…" unless a chapter or the like begins there, and its number: "chapter … 3". */
const overview = (pages: Awaited<ReturnType<typeof layOut>>) =>
  pages.map(({ layout, folio, isOpener }) => `${layout}${isOpener ? '' : ' …'} ${folio ?? '-'}`);

test('chapters open on right-hand pages, and the contents name pages that print no number', async () => {
  const pages = await layOut([dedication, chapter('one', 'a'), chapter('two', 'b', lines(9))]);
  expect(overview(pages)).toEqual([
    'title -',
    'blank -',
    'dedication i',
    'toc ii',
    'chapter -',
    'blank … -',
    'chapter -',
    'chapter … 3',
  ]);
  expect(textOf(pages[3]?.html)).toBe('Contentsone1two2');
  expect(pages.map(({ side }) => side).slice(0, 2)).toEqual(['recto', 'verso']);
});

test('a cover comes first and takes part in no count', async () => {
  const pages = await layOut([chapter('one', 'a')], {}, { coverImagePath: '/a.png' });
  expect(overview(pages).slice(0, 4)).toEqual(['cover -', 'title -', 'blank -', 'toc i']);
});

test('a book without chapters begins after the back of its title page', async () => {
  const pages = await layOut([], {}, { content: `<p>${lines(6)}</p><p>${lines(6)}</p>` });
  expect(overview(pages)).toEqual(['title -', 'blank -', 'prose 1', 'prose … 2']);
});

/** The pages of one chapter, whose heading takes the first line. */
const chapterPages = async (...paragraphs: string[]) =>
  (await layOut([chapter('one', ...paragraphs)]))
    .filter(({ layout }) => layout === 'chapter')
    .map(({ html }) => html);

test.each([
  ['a block that just fits stays', [lines(4), lines(5)], 1],
  ['one line more moves it', [lines(4), lines(6)], 2],
  ['a page break begins a page', ['a', '<div class="publication-page-break"></div>', 'b'], 2],
  [
    'several page breaks begin one',
    ['a', ...Array(3).fill('<div class="publication-page-break"></div>'), 'b'],
    2,
  ],
  ['a page break at the end begins none', ['a', '<div class="publication-page-break"></div>'], 1],
])('%s', async (_, paragraphs, count) => expect(await chapterPages(...paragraphs)).toHaveLength(count));

test('a paragraph longer than a page goes on overleaf, with everything that is in it', async () => {
  const text = `<p><em>${lines(12)}</em> and <strong>${lines(10)}</strong> end<img src="a.png"></p>`;
  const pages = await chapterPages(text);
  expect(pages).toHaveLength(4);
  expect(pages.map(textOf).slice(1).join(' ').replace(/\s+/g, ' ')).toBe(`${lines(12)} and ${lines(10)} end`);
  expect(pages[1]).toContain('<em>');
  expect(pages[3]).toMatch(/<\/strong> end<img src="a.png">/);
});

test('a poem longer than a page is cut between its lines', async () => {
  const verses = Array.from({ length: 25 }, (_, index) => `${index + 10} ${'a'.repeat(LETTERS - 3)}`);
  const pages = await chapterPages(`<p>${verses.join('<br>')}</p>`);
  expect(pages.slice(1).map((html) => html.replace(/<\/?p[^>]*>/g, '').split('<br>'))).toEqual([
    verses.slice(0, 10),
    verses.slice(10, 20),
    verses.slice(20),
  ]);
});

test('the description of a part goes on overleaf once it is longer than a page', async () => {
  const part = (...content: string[]): Partial<DocumentRecord> => ({
    ...{
      id: 'part',
      type: 'part',
      title: 'Part I',
      subtitle: 'Ebb',
      layoutSettings: '{"partMetadataVersion":1}',
    },
    content: content.map((text) => `<p>${text}</p>`).join(''),
  });
  const pagesOf = async (...content: string[]) =>
    (await layOut([part(...content)])).filter(({ layout }) => layout === 'part');
  expect(await pagesOf(lines(4), lines(4))).toHaveLength(1);
  const [first, second, ...others] = await pagesOf(lines(7), lines(7));
  expect(first?.html).toMatch(/^<div class="print-part-opener print-part-opener--continues">/);
  expect(second).toMatchObject({ folio: '2', runningHead: 'Ebb & Flow', isOpener: false });
  expect(others).toEqual([]);
});

test('a list longer than a page counts on overleaf', async () => {
  const items = Array.from({ length: 25 }, (_, index) => `<li><p>${index + 1}</p></li>`).join('');
  const pages = await chapterPages(`<ol>${items}</ol>`);
  expect(pages.slice(1).map((html) => /start="(\d+)"/.exec(html)?.[1])).toEqual([undefined, '11', '21']);
  expect(pages.slice(1).map((html) => html.match(/<li>/g)?.length)).toEqual([10, 10, 5]);
});

test('a long table of contents keeps its end', async () => {
  const pages = await layOut(Array.from({ length: 12 }, (_, index) => chapter(`c${index}`, 'a')));
  const contents = pages.filter(({ layout }) => layout === 'toc');
  expect(contents.map(({ html }) => html.match(/print-toc-row/g)?.length)).toEqual([9, 3]);
  expect(textOf(contents[1]?.html)).toBe('c910c1011c1112');
});

test('only what has changed is measured again', async () => {
  const known = new Map<string, string[]>();
  await layOut([chapter('one', 'a'), chapter('two', 'b')], { known });
  const measured = vi.spyOn(Element.prototype, 'getBoundingClientRect').mockClear();
  const pages = await layOut([chapter('one', 'a'), chapter('two', 'c')], { known });
  expect(textOf(pages.at(-1)?.html)).toBe('twoc');
  const blocks = measured.mock.contexts.map((block) => (block as Element).textContent).filter(Boolean);
  expect(blocks).toEqual(['two', 'c']);
});
