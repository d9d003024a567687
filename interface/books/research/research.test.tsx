// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';
import { createTranslator } from '../../i18n';
import { newDocument } from '../../standIn/sample';
import { createStandIn, createStandInState } from '../../standIn/standIn';
import { answerQuestion, button, click, drawPage, enter, field } from '../../standIn/testPage';
import { DocumentsTab, formatRelativeDate } from './DocumentsTab';
import { filterResearch, researchBookFinder } from './researchFilters';

const make = (id: string, type: DocumentRecord['type'], more: Partial<DocumentRecord> = {}) =>
  newDocument({ id, type, title: id, projectId: 'p', ...more });
const link = (sourceId: string, targetId: string, more: Partial<LinkRecord> = {}) =>
  ({
    projectId: 'p',
    sourceType: 'document',
    targetType: 'document',
    sourceId,
    targetId,
    ...more,
  }) as LinkRecord;

const bells = make('Bells', 'research', { parentId: 'Ebb', content: '<p>Cast in <b>bronze</b></p>' });
const rope = make('Rope', 'research', { canonicalTags: [{ id: 'harbour', name: 'Harbour' }] as never });
const documents = [make('Neap', 'manuscript'), make('Ebb', 'manuscript'), bells, rope];
const links = [link('Neap', 'Bells'), link('Rope', 'Neap', { projectId: 'other' })];

test('research belongs to the book that holds it and to those it is linked to', () => {
  const booksOf = researchBookFinder(documents, links);
  const titles = (document: DocumentRecord) => booksOf(document).map(({ id }) => id);
  expect([bells, rope].map(titles)).toEqual([['Neap', 'Ebb'], []]);
});

test.each([
  ['', '', ['Bells', 'Rope']],
  [' BRONZE ', '', ['Bells']],
  ['arbo', '', ['Rope']],
  ['<b>', '', []],
  ['', 'Neap', ['Bells']],
  ['rope', 'Neap', []],
])('a search for "%s" in the book "%s" finds %j', (query, book, found) => {
  const results = filterResearch([bells, rope], documents, query, book, links);
  expect(results.map(({ id }) => id)).toEqual(found);
});

test.each([
  [23, 'Updated today'],
  [25, 'Updated yesterday'],
  [6 * 24 + 23, 'Updated 6d ago'],
  [-5, 'Updated today'],
])('%d hours ago reads "%s"', (hours, text) => {
  const date = new Date(Date.now() - hours * 3_600_000).toISOString();
  expect(formatRelativeDate(date, createTranslator('en'))).toBe(text);
});

const onDocumentsChanged = vi.fn();
const onDocumentDeleted = vi.fn();
const onOpenDocument = vi.fn();
const draw = (shown: DocumentRecord[], parentId?: string) =>
  drawPage(
    <DocumentsTab
      {...{ parentId, onDocumentsChanged, onDocumentDeleted, onOpenDocument }}
      documentType="research"
      projectId="p"
      documents={shown}
    />,
  );
const rows = () => document.querySelectorAll('h3').length;

beforeEach(() => {
  vi.clearAllMocks();
  const state = createStandInState();
  state.documents = documents;
  Object.assign(window, {
    lorewick: createStandIn(state, { links: { listProject: async () => links } }),
  });
});

test('eighty entries are shown at a time, and each search starts with the first', async () => {
  await draw(Array.from({ length: 81 }, (_, at) => make(`Note ${at}`, 'research')));
  expect([rows(), document.body.textContent]).toEqual([80, expect.stringContaining('Showing 80 of 81.')]);
  await click(button('Load more'));
  expect(rows()).toBe(81);
  await enter(field('Search research...'), 'note');
  expect(rows()).toBe(80);
});

test('a book lists what it holds and what is linked to it, and gets what is made there', async () => {
  await draw(documents, 'Ebb');
  expect(rows()).toBe(1);
  await click(button('New Research'));
  const [id, created] = onOpenDocument.mock.calls[0] ?? [];
  expect(created).toMatchObject({ id, type: 'research', parentId: 'Ebb' });
  expect(onDocumentsChanged).toHaveBeenCalledWith(expect.arrayContaining([created]));
});

test('an entry is deleted when the author says so, and reported, also when a single document is left', async () => {
  await draw(documents);
  await click(button('Delete Bells'));
  await answerQuestion(false);
  expect(onDocumentDeleted).not.toHaveBeenCalled();
  await click(button('Delete Bells'));
  expect(await answerQuestion(true)).toBe('Delete "Bells"? You can restore it in Activity.');
  expect(onDocumentDeleted).toHaveBeenCalledWith('Bells');
});
