// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DocumentRecord } from '../../shared/records';
import { button, click, drawPage, redraw } from '../standIn/testPage';
import { BookPreviewPanel, type BookPreviewPanelProps } from './BookPreviewPanel';

/**
 * Stands in for the bridge call that reads a cover. Its answer of null makes the panel report any
 * cover path as an unavailable image.
 */
const readCoverPreview = vi.fn();
beforeEach(() => {
  readCoverPreview.mockResolvedValue(null);
  Object.assign(window, { lorewick: { media: { readCoverPreview } } });
});
afterEach(() => vi.restoreAllMocks());

/**
 * `given` is spread last, so a test can override each default. The cast allows records that leave
 * out fields these tests don't need.
 */
const document_ = (given: Partial<DocumentRecord>) =>
  ({ projectId: 'p', parentId: null, content: '', sortOrder: 0, createdAt: '', ...given }) as DocumentRecord;
const book = document_({ id: 'book', type: 'manuscript', title: 'Tom & Jerry' });
const chapter = (title: string, content: string) =>
  document_({ id: title, type: 'chapter', parentId: 'book', title, content: `<p>${content}</p>` });
const terms = { chapters: 'Chapters', manuscript: 'Book' } as BookPreviewPanelProps['terms'];

const panel = (properties: Partial<BookPreviewPanelProps>) => (
  <BookPreviewPanel
    documents={[book, chapter('One', 'a')]}
    manuscriptId="book"
    selectedDocument={null}
    terms={terms}
    {...properties}
  />
);
const text = () => document.body.textContent ?? '';
/**
 * Reads HTML, not text, so that tests can tell the page itself from the controls around it, which
 * `text` includes.
 */
const surface = () => document.querySelector('.prose-preview')?.innerHTML ?? '';
/**
 * Layout finishes some time after drawing, so this looks again every 20 ms, up to 100 times, or
 * for about two seconds. Waiting inside `act` lets React apply the updates. The closing `expect`
 * fails with the text that was really there.
 */
const shows = async (wanted: string, read = text) => {
  for (let tries = 0; tries < 100 && !read().includes(wanted); tries++)
    await act(() => new Promise((resolve) => setTimeout(resolve, 20)));
  expect(read()).toContain(wanted);
};

test('a book without anything to read says what it needs', async () => {
  await drawPage(panel({ documents: [book] }));
  expect(text()).toContain('Add chapters or front-matter sections to this book to preview it here.');
  expect(text()).not.toContain('Page 1');
});

test('while the author types the page stays, and afterwards it is the same page with the new text', async () => {
  await drawPage(panel({}));
  await shows('Page 1 of 5');
  // Turns from page 1 to page 5 in four clicks, so that a later reset to page 1 would be noticed.
  for (let page = 1; page < 5; page++) await click(button('Next page'));
  const live = { documentId: 'One', content: '<p>ab</p>' };
  // The new text is already given here, but the pending flag holds the layout back, so the surface
  // must still show the old paragraph.
  await redraw(panel({ livePreviewContent: live, previewRefreshPending: true }));
  expect(text()).toContain('Preview will update when you pause typing…');
  expect(surface()).toContain('>a</p>');
  await redraw(panel({ livePreviewContent: live }));
  await shows('>ab</p>', surface);
  expect(text()).toContain('Page 5 of 5');

  // A second chapter changes the number of sections and with it the reset key, so the panel goes
  // from page 5 back to page 1.
  await redraw(panel({ documents: [book, chapter('One', 'a'), chapter('Two', 'b')] }));
  await shows('Page 1 of 7');
});

test('a cover that cannot be read is left out and reported', async () => {
  // The path is set but the read answers null. The number of pages stays at 5, as for the same
  // book without a cover.
  await drawPage(panel({ documents: [{ ...book, coverImagePath: '/gone.png' }, chapter('One', 'a')] }));
  await shows('An assigned cover is unavailable and has been omitted from this preview.');
  await shows('Page 1 of 5');
  await click(button('Front Cover'));
  await shows('Image unavailable');
});

test('a book that cannot be laid out still shows its title', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Makes measuring fail, which forces the layout into its fallback of a single page with the
  // title. The console is silenced above because the failure is expected.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(() => {
    throw new Error('No surface.');
  });
  await drawPage(panel({}));
  // `surface` returns `innerHTML`, in which the ampersand of the title is escaped.
  await shows('Tom &amp; Jerry</h1>', surface);
  expect(text()).toContain('Page 1 of 1');
});
