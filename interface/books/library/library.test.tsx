// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { createTranslator } from '../../i18n';
import { getTerminology } from '../../session/terminology';
import { newDocument } from '../../standIn/sample';
import { button, click, drawPage, press, redraw } from '../../standIn/testPage';
import { deleteCustomManuscriptKind, upsertCustomManuscriptKind } from '../kinds/kindStore';
import { buildBookStats } from './bookStats';
import { ManuscriptsPage, type ManuscriptsPageProperties } from './ManuscriptsPage';
import { readBooksView } from './viewPreferences';

/**
 * The title doubles as the id, so the tests can name a book by its title alone.
 */
const book = (title: string, fields: object = {}) =>
  newDocument({ id: title, projectId: 'p', type: 'manuscript', title, ...fields });

const page = (some: Partial<ManuscriptsPageProperties> = {}) => (
  <ManuscriptsPage
    projectId="p"
    documents={[]}
    terms={getTerminology('novel', createTranslator('en'))}
    onCreateChapter={async () => {}}
    onCreateManuscript={async () => {}}
    onDeleteDocument={async () => {}}
    onSelectDocument={() => {}}
    onDocumentsChanged={() => {}}
    {...some}
  />
);
/**
 * Shelf and grid cards have their title in an `h3`, list rows in a `b`, so this works in all three
 * views.
 */
const titles = () => [...document.querySelectorAll('h3, li b')].map(({ textContent }) => textContent);

beforeEach(() => {
  // View, order and custom kinds live in local storage and would otherwise carry over into the
  // next test.
  localStorage.clear();
  // `useBookChanges` reads `window.lorewick.documents` as soon as the page renders, so the object
  // must exist even where no test calls it.
  Object.assign(window, { lorewick: { documents: {}, media: {} } });
});

test('chapters count for their book, also inside a part; nothing else does', () => {
  const written = (id: string, type: 'chapter' | 'section' | 'part', parentId: string) =>
    newDocument({ id, projectId: 'p', type, parentId, title: id, wordCount: 100 });
  // Two of these count for "Ebb": the chapter in its part and the one directly in it, 100 words
  // each, so 200. The section has the wrong type, and the last chapter's parent doesn't exist.
  const documents = [
    written('in a part', 'chapter', 'part'), // a chapter that is listed before its part
    written('part', 'part', 'Ebb'),
    written('in the book', 'chapter', 'Ebb'),
    written('section', 'section', 'Ebb'),
    written('astray', 'chapter', 'gone'),
  ];
  const stats = buildBookStats([book('Ebb'), book('Flood')], documents);
  expect([...stats]).toEqual([
    ['Ebb', { chapterCount: 2, wordCount: 200 }],
    ['Flood', { chapterCount: 0, wordCount: 0 }],
  ]);
});

test('a long library comes in pages, and another view starts at the first again', async () => {
  // One more than a page holds, the smallest number that brings up the "Load more" button.
  const documents = Array.from({ length: 49 }, (_, at) => book(`Book ${at}`));
  await drawPage(page({ documents }));
  expect(titles()).toHaveLength(48);
  await click(button('Load more'));
  expect(titles()).toHaveLength(49);
  expect(document.body.textContent).toContain('Showing 49 of 49 books.');
  // The view is part of the list's key, so the two loaded pages shrink to one again.
  await click(button('List'));
  expect(titles()).toHaveLength(48);
  // With 48 books left, everything fits on one page and the summary disappears.
  await redraw(page({ documents: documents.slice(1) }));
  expect(document.body.textContent).not.toContain('Showing');
});

test('the keys go from the status of a book to the next one', async () => {
  const setManuscriptStatus = vi.fn(async () => ({ documents: [] }));
  Object.assign(window, { lorewick: { documents: { setManuscriptStatus } } });
  await drawPage(page({ documents: [book('Ebb')] }));
  // Opens the status menu by its current label. The arrow key then moves the focus to the next
  // status, and clicking the focused item chooses it.
  await click(button('Draft'));
  await press('ArrowDown');
  await click(document.activeElement as HTMLElement);
  expect(setManuscriptStatus).toHaveBeenCalledWith({ manuscriptId: 'Ebb', manuscriptStatus: 'writing' });
});

test('a filter ends with the kind that it asks for', async () => {
  const id = 'custom:sea';
  // The null path stores the kind under "default", where the page looks when its workspace has no
  // path.
  upsertCustomManuscriptKind(null, { id, label: 'Sea stories', description: '' });
  await drawPage(
    page({
      documents: [
        book('Ebb', { manuscriptKind: id }),
        book('Letters', { manuscriptKind: 'newsletter' }),
        book('Plain'),
      ],
    }),
  );
  // "Letters" is missing even without a filter, because a newsletter isn't in the books section.
  expect(titles()).toEqual(['Ebb', 'Plain']);
  await click(button('Type: All'));
  await click(button('Sea stories'));
  expect(titles()).toEqual(['Ebb']);
  // Deleting sends the change event, which renders the page again; `act` waits for that render
  // before the titles are checked.
  await act(async () => void deleteCustomManuscriptKind(null, id));
  expect(titles()).toEqual(['Ebb', 'Plain']);
  expect(button('Type: All')).toBeTruthy();
});

// Covers an old name that is translated, a valid one that is kept, and an unknown one that falls
// back to the shelf.
test.each([
  ['current', 'grid'],
  ['list', 'list'],
  ['table', 'shelf'],
])('the stored view "%s" opens the %s', (stored, view) => {
  // The key is written out here, so renaming it in the code, which would lose stored choices,
  // fails this test.
  localStorage.setItem('lorewick.books.view-mode', stored);
  expect(readBooksView()).toBe(view);
});
