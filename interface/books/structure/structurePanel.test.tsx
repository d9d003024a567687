// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { DocumentRecord } from '../../../shared/records';
import { createTranslator } from '../../i18n';
import { getTerminology } from '../../session/terminology';
import { newDocument } from '../../standIn/sample';
import { button, click, drawPage, enter, field, press } from '../../standIn/testPage';
import { BookStructurePanel } from './BookStructurePanel';

const record = (id: string, type: DocumentRecord['type'], sortOrder: number, parentId: string | null) =>
  newDocument({ id, projectId: 'p', parentId, type, title: id, sortOrder, wordCount: 600 });
const book = record('Low Water', 'manuscript', 0, null);
const documents = [
  book,
  record('Half title', 'section', 0, book.id),
  record('Ebb', 'chapter', 1, book.id),
  record('Part I', 'part', 2, book.id),
  record('Flood', 'chapter', 0, 'Part I'),
  record('Neap', 'chapter', 1, 'Part I'),
  record('Coda', 'chapter', 3, book.id),
];
const saveDocument = vi.fn();
const createBookSection = vi.fn();
const calls = {
  onDocumentsChanged: vi.fn(),
  onDeleteDocument: vi.fn(),
  onOpenDocument: vi.fn(),
  onCreateChapter: vi.fn(),
};
const draw = (shown: DocumentRecord[]) =>
  drawPage(
    <BookStructurePanel
      {...calls}
      projectId="p"
      manuscript={book}
      documents={shown}
      terms={getTerminology('novel', createTranslator('en'))}
      selectedDocumentId={null}
    />,
  );
const rows = () => [...document.querySelectorAll('[data-id]')].map((row) => row.textContent);

beforeEach(() => {
  vi.resetAllMocks();
  Object.assign(window, { lorewick: { documents: { saveDocument, createBookSection } } });
});

test('chapters are counted at the top of the book and anew in each part', async () => {
  await draw(documents);
  expect(document.body.textContent).toContain('4 chapters · 2,400 words · drag to reorder');
  expect(rows()).toEqual([
    'Half titleSection',
    '1Ebb600 words',
    'Part I2 chapters',
    '1Flood600 words',
    '2Neap600 words',
    '2Coda600 words',
  ]);
  await click(button('Collapse Part I'));
  expect(rows()).toHaveLength(4);
});

test('a part gets another label with Enter, and keeps its own when that is blank or cannot be saved', async () => {
  await draw(documents);
  const label = () => field('Rename Part label');
  const rename = async (text: string) => {
    await click(button('Rename Part label'));
    await enter(label(), text);
    await press('Enter');
  };
  await rename('  ');
  expect(saveDocument).not.toHaveBeenCalled();

  saveDocument.mockRejectedValue(new Error('The disk is full'));
  await rename('Part One');
  expect(document.body.textContent).toContain('Could not rename the Part.');
  expect(label().value).toBe('Part One');

  const renamed = { ...documents[3], title: 'Part One' };
  saveDocument.mockResolvedValue({ document: renamed });
  label().focus();
  await press('Enter');
  expect(saveDocument).toHaveBeenLastCalledWith({ id: 'Part I', title: 'Part One' });
  expect(calls.onDocumentsChanged).toHaveBeenCalledWith([renamed]);
});

test("a part's dialog takes no more text while it is being saved, because it closes then", async () => {
  const savePartDetails = vi.fn(() => new Promise(() => {}));
  Object.assign(window, { lorewick: { documents: { savePartDetails } } });
  await draw(documents);
  await click(button('Part details'));
  const locked = () => ['Label', 'Title', 'Description'].map((label) => field(label).readOnly);
  expect(locked()).toEqual([false, false, false]);
  await enter(field('Title'), 'The Salt Road');
  await click(button('Save'));
  expect(locked()).toEqual([true, true, true]);
});

test('an empty book starts with a title page, one for a double click', async () => {
  const titlePage = record('Title Page', 'section', 0, book.id);
  createBookSection.mockResolvedValue({ document: titlePage, documents: [book, titlePage] });
  await draw([book]);
  const start = button('Start with a title page');
  start.click();
  await click(start);
  expect(createBookSection).toHaveBeenCalledExactlyOnceWith({
    projectId: 'p',
    manuscriptId: book.id,
    sectionKind: 'title_page',
  });
  expect(calls.onDocumentsChanged).toHaveBeenCalledWith([book, titlePage]);
  expect(calls.onOpenDocument).toHaveBeenCalledWith('Title Page', titlePage);
});
