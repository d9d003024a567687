// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DocumentRecord, ImportProgress, Terminology } from '../../../shared/records';
import { createTranslator } from '../../i18n';
import { newDocument } from '../../standIn/sample';
import { button, click, drawPage } from '../../standIn/testPage';
import { getDocumentMeta, groupDocuments } from './documentSections';
import { LibraryPage } from './LibraryPage';

const t = createTranslator('en');
const terms = { chapter: 'Chapter', chapters: 'Chapters', manuscripts: 'Books' } as Terminology;
/**
 * The title doubles as the id, so expected lists can be written with readable names.
 */
const make = (title: string, type: DocumentRecord['type'], more: Partial<DocumentRecord> = {}) =>
  newDocument({ id: title, projectId: 'p', title, type, wordCount: 1234, ...more });

// Ebb is imported and a chapter, so it is expected twice. Rope is an imported article and stays
// out of the posts, and Book, a manuscript, belongs to no section.
test('each document stands where an author looks for it, an imported chapter in two places', () => {
  const documents = [
    make('Ebb', 'chapter', { sourceType: 'docx' }),
    make('Quay', 'scene'),
    make('Rope', 'article', { sourceType: 'pdf' }),
    make('Salt', 'article'),
    make('Bells', 'research'),
    make('Book', 'manuscript'),
  ];
  // Turns each section into a row: its title, followed by the ids of its documents in order.
  const shown = (words: Terminology) =>
    groupDocuments(documents, words, t).map(({ title, documents: found }) => [
      title,
      ...found.map(({ id }) => id),
    ]);
  expect(shown(terms)).toEqual([
    ['Imported documents', 'Ebb', 'Rope'],
    ['Chapters', 'Ebb', 'Quay'],
    ['Posts', 'Salt'],
    ['Research', 'Bells'],
  ]);
  // Index 2 is the posts section. Its title changes to the plural "Entries" because the singular
  // term is "Post".
  expect(shown({ ...terms, chapter: 'Post', chapters: 'Entries' })[2]).toEqual(['Entries', 'Salt']);
});

// The same document is described for three sections, which shows that the line depends on the
// section and not on the document's type. Its status "revision" has one label among chapters and
// another among posts.
test.each([
  ['imported', 'docx · 1,234 words'],
  ['chapters', '1,234 words · revision'],
  ['posts', '1,234 words · Writing'],
] as const)('a card of the section "%s" reads "%s"', (section, meta) => {
  const document = make('Ebb', 'article', { sourceType: 'docx', status: 'revision' });
  expect(getDocumentMeta(document, section, t)).toBe(meta);
});

/**
 * Shared by the tests below, so its calls are cleared before each one; otherwise lastCall could
 * come from an earlier test.
 */
const onImportDocuments = vi.fn(async () => {});
beforeEach(() => onImportDocuments.mockClear());
const draw = (
  documents: DocumentRecord[],
  selectedDocumentId: string | null = null,
  importProgress: ImportProgress | null = null,
) =>
  drawPage(
    <LibraryPage
      {...{ documents, terms, selectedDocumentId, onImportDocuments, importProgress }}
      onSelectDocument={() => {}}
    />,
  );
/**
 * Card titles are the h3 elements; the headings of sections are h2 and aren't counted.
 */
const cards = () => [...document.querySelectorAll('h3')].map(({ textContent }) => textContent);

// File 18 lies beyond the first twelve, so 13 cards are drawn and 7 of 20 remain. Collapsing again
// leads back to 13, since the selection hasn't changed.
test('twelve cards are shown at first, and with them the file that was just imported', async () => {
  const imported = Array.from({ length: 20 }, (_, at) =>
    make(`File ${at}`, 'article', { sourceType: 'text' }),
  );
  await draw(imported, 'File 18');
  expect([cards().length, cards().at(-1)]).toEqual([13, 'File 18']);
  await click(button('View 7 more'));
  expect(cards()).toHaveLength(20);
  await click(button('Show less'));
  expect(cards()).toHaveLength(13);
});

// Progress that isn't null makes the button busy, so the click must not start a second import.
test('the button counts the files that are read', async () => {
  await draw([], null, { done: 12, total: 300 });
  await click(button('Importing 12 of 300…'));
  expect(onImportDocuments).not.toHaveBeenCalled();
});

// The second value is the list of arguments of the last call, hence the nested array; undefined
// means that there was no call. An empty drop is neither imported nor refused with a message.
test.each([
  [['Notes.MD', 'draft.txt', 'photo.png'], [['/files/Notes.MD', '/files/draft.txt']], false],
  [['photo.png'], undefined, true],
  [[], undefined, false],
])('of the dropped files %j these are imported: %j', async (names, imported, isRefused) => {
  globalThis.lorewickFilePath = async ({ name }) => `/files/${name}`;
  await draw([]);
  // A plain event with dataTransfer assigned to it takes the place of a real drag. It is
  // dispatched on the heading, so it has to bubble up to the handlers on the page's outermost
  // element.
  const drop = new Event('drop', { bubbles: true, cancelable: true });
  const files = names.map((name) => new File([], name));
  await act(async () => {
    document
      .querySelector('h1')
      ?.dispatchEvent(Object.assign(drop, { dataTransfer: { files, types: ['Files'] } }));
  });
  // The drop is cancelled in all three cases, even if nothing is imported.
  expect([drop.defaultPrevented, onImportDocuments.mock.lastCall]).toEqual([true, imported]);
  expect(document.body.textContent?.includes('No supported files were imported')).toBe(isRefused);
});
