// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AppLocale } from '../../../shared/locales';
import { createTranslator } from '../../i18n';
import { getTerminology } from '../../session/terminology';
import { newDocument } from '../../standIn/sample';
import { button, click, drawPage, enter, field, press } from '../../standIn/testPage';
import { BookAddMenu } from './BookAddMenu';

/**
 * The mocked methods that create pages. Each test sets the answers it needs; without one, a method
 * returns undefined.
 */
const documents = {
  createChapter: vi.fn(),
  createBookSection: vi.fn(),
  createBookPart: vi.fn(),
  createBookFullPageImage: vi.fn(),
};
/**
 * Supplies the media library's images to the picker.
 */
const list = vi.fn();
const onDocumentsChanged = vi.fn();
const onSelectDocument = vi.fn();
const page = newDocument({ projectId: 'p', parentId: 'book', type: 'section', title: 'Dedication' });
const answer = { document: page, documents: [page] };
/**
 * Serves both as props and as part of the expected requests, which shows that the ids are passed
 * on unchanged.
 */
const place = { projectId: 'p', manuscriptId: 'book' };
/**
 * Searches the whole body, so popups and dialogs count wherever they are drawn.
 */
const has = (text: string) => document.body.textContent?.includes(text);

async function openMenu(locale: AppLocale) {
  // The locale must be stored before the page is drawn. The translator below uses the same one, so
  // the button is found by its label in that language.
  localStorage.setItem('lorewick-locale', locale);
  const t = createTranslator(locale);
  const terms = getTerminology('novel', t);
  // The book already has a part numbered II and no chapter. So the next part should be III and the
  // next chapter 1.
  const pages = [newDocument({ ...page, parentId: 'book', type: 'part', title: 'Μέρος II' })];
  await drawPage(
    <BookAddMenu {...place} {...{ documents: pages, terms, onDocumentsChanged, onSelectDocument }} />,
  );
  await click(button(t('book.writingSidebar.addToBook')));
}

// The reset also drops answers that an earlier test set. The mocks must be on `window` before the
// menu is used, and each test then starts with the English menu open.
beforeEach(async () => {
  vi.resetAllMocks();
  Object.assign(window, { lorewick: { documents, media: { list } } });
  await openMenu('en');
});

test('pages begin in the language of the author', async () => {
  await openMenu('el');
  // All four clicks go through one menu: the items keep it open, and no created page comes back
  // that would close it. The third click opens the submenu that holds the fourth item.
  for (const item of ['Νέο κεφάλαιο', 'Νέο μέρος', 'Προκαταρκτικές σελίδες', 'Αφιέρωση'])
    await click(button(item));
  expect(documents.createChapter).toHaveBeenCalledWith(expect.objectContaining({ title: 'Κεφάλαιο 1' }));
  expect(documents.createBookPart).toHaveBeenCalledWith(expect.objectContaining({ title: 'Μέρος III' }));
  expect(documents.createBookSection).toHaveBeenCalledWith(
    expect.objectContaining({ title: 'Αφιέρωση', content: '<p>Για …</p>' }),
  );
});

test('a page is added once for a double click, and opened; after a failure the menu is still there', async () => {
  // The first request fails and every later one succeeds.
  documents.createBookSection.mockRejectedValueOnce(new Error('The disk is full')).mockResolvedValue(answer);
  await click(button('Front matter pages'));
  await click(button('Dedication'));
  expect(onDocumentsChanged).not.toHaveBeenCalled();

  // Not awaited, so the second click comes before the first one has been answered.
  button('Dedication').click();
  await click(button('Dedication'));
  // One failed request and one for the double click. A third would mean that the double click had
  // created two pages.
  expect(documents.createBookSection).toHaveBeenCalledTimes(2);
  expect(documents.createBookSection).toHaveBeenLastCalledWith({ ...place, sectionKind: 'dedication' });
  expect(onDocumentsChanged).toHaveBeenCalledWith([page]);
  expect(onSelectDocument).toHaveBeenCalledExactlyOnceWith(page.id, page);
  // The text of a menu item is gone, so the menu has closed.
  expect(has('New part')).toBe(false);
});

test('a full-page image needs its image, and keeps the fields when it cannot be added', async () => {
  list.mockResolvedValue([{ id: 'tide', title: 'Tide', filePath: '/media/tide.png' }]);
  // The promise's executor runs at once and puts its `reject` in here, so the test can let the
  // request fail when it likes.
  let fail = (_: Error) => {};
  // The first request stays pending until `fail` is called, which gives time to look at the form
  // while it saves.
  documents.createBookFullPageImage.mockReturnValueOnce(new Promise((_, reject) => (fail = reject)));
  documents.createBookFullPageImage.mockResolvedValue(answer);
  await click(button('Full Page Image'));
  expect(button('Add to book').disabled).toBe(true);
  await click(button('Choose image'));
  await click(button('Tide'));
  await click(button('Insert selected'));
  // The spaces at both ends check that the text is trimmed in the request.
  await enter(field('Alt text'), ' The tide ');
  await click(button('Full bleed'));
  await click(button('Add to book'));
  const cancels = [...document.querySelectorAll('button')].filter(
    ({ textContent }) => textContent === 'Cancel',
  );
  // Checks two things at once: there is just one cancel button, as the picker is closed, and it is
  // disabled while the request is pending.
  expect(cancels.map(({ disabled }) => disabled)).toEqual([true]);
  await act(async () => fail(new Error('The disk is full')));
  expect(has('Could not add the full page image.')).toBe(true);
  // Nothing is entered again before this second attempt, so the request below proves that the
  // fields were kept. 'center' is the default, which the test never touches.
  await click(button('Add to book'));
  expect(documents.createBookFullPageImage).toHaveBeenLastCalledWith({
    ...place,
    ...{
      imagePath: '/media/tide.png',
      altText: 'The tide',
      printExtent: 'full_bleed',
      verticalAlign: 'center',
    },
  });
  expect(onSelectDocument).toHaveBeenCalledWith(page.id, page);
  expect(has('Alt text')).toBe(false);
});

test('a chapter that is created late leaves the dialog open that the author has gone on to', async () => {
  let finish: (created: typeof answer) => void = () => {};
  documents.createChapter.mockReturnValue(new Promise((resolve) => (finish = resolve)));
  await click(button('New Chapter'));
  // Possible while the chapter is still pending, because its item leaves the menu open.
  await click(button('Full Page Image'));
  await enter(field('Alt text'), 'The tide');
  // The answer belongs to the menu, but the dialog is open by now. The documents are still
  // reported, and the dialog keeps its text.
  await act(async () => finish(answer));
  expect(onDocumentsChanged).toHaveBeenCalledWith([page]);
  expect(field('Alt text').value).toBe('The tide');
});

test('Escape closes the image picker alone, then the dialog', async () => {
  list.mockResolvedValue([]);
  await click(button('Full Page Image'));
  await click(button('Choose image'));
  await press('Escape');
  // The first Escape must reach the picker only; the form's title is still on the page.
  expect(has('Add Full Page Image')).toBe(true);
  await press('Escape');
  expect(has('Add Full Page Image')).toBe(false);
});
