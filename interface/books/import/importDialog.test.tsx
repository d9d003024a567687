// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ManuscriptImportPreview } from '../../../shared/records';
import { button, click, drawPage, redraw } from '../../standIn/testPage';
import { ImportManuscriptDialog } from './ImportManuscriptDialog';

/**
 * Mocks of the host calls that the import makes, and of the parent's callbacks. The tests share
 * them, so they are reset before each test.
 */
const analyzeBookManuscript = vi.fn();
const cancelBookManuscriptImport = vi.fn();
const confirmBookManuscriptImport = vi.fn();
const onDocumentsChanged = vi.fn();
const onClose = vi.fn();

/**
 * The equal warnings check that repeated ones are all drawn. `chapters` is 12 with a single item,
 * which is fine here: the summary reads the counts and not the list.
 */
const preview: ManuscriptImportPreview = {
  analysisId: 'first',
  sourceName: 'storm',
  sourceType: 'md',
  items: [{ kind: 'chapter', title: 'Ebb', sectionKind: null, parentPartIndex: null }],
  warnings: ['partOpeningText', 'partOpeningText'],
  wordCount: 45210,
  parts: 3,
  chapters: 12,
  matter: 0,
  detected: true,
};

beforeEach(() => {
  // The reset also removes return values, so the defaults have to be set after it. The
  // confirmation has no default: a test that confirms sets its own result.
  vi.resetAllMocks();
  analyzeBookManuscript.mockResolvedValue(preview);
  cancelBookManuscriptImport.mockResolvedValue(undefined);
  const documents = { analyzeBookManuscript, cancelBookManuscriptImport, confirmBookManuscriptImport };
  Object.assign(window, { lorewick: { documents } });
});

const dialog = (open = true) => (
  <ImportManuscriptDialog {...{ open, onClose, onDocumentsChanged }} projectId="p" manuscriptId="b" />
);
const text = () => document.querySelector('[role="dialog"]')?.textContent ?? '';
const pressEscape = () =>
  act(async () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true })));

test('a manuscript is imported once, however often the button is pressed', async () => {
  let finish: (documents: unknown[]) => void = () => {};
  // Stays pending until `finish` is called, which holds the dialog in its busy state for the
  // checks in between.
  confirmBookManuscriptImport.mockReturnValue(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  await drawPage(dialog());
  expect(document.activeElement).toBe(button('Choose DOCX'));
  await click(button('Choose Markdown'));
  expect(text()).toContain('3 Parts · 12 Chapters · 0 matter sections · about 45,210 words');
  expect(text().match(/directly below a Part heading/g)).toHaveLength(2);

  const confirm = button('Import into Book');
  // Both clicks happen in one `act`, before React renders the button as disabled. Only the hook's
  // `isRunning` ref can stop the second one.
  await act(async () => {
    confirm.click();
    confirm.click();
  });
  expect(text()).toContain('Importing into Book...');
  await pressEscape();
  expect(onClose).not.toHaveBeenCalled();
  await act(async () => finish(['new']));
  expect(confirmBookManuscriptImport.mock.calls).toEqual([
    [{ analysisId: 'first', projectId: 'p', manuscriptId: 'b', mode: 'detected' }],
  ]);
  expect(onDocumentsChanged).toHaveBeenCalledWith(['new']);
  expect(onClose).toHaveBeenCalledTimes(1);
  // Closing unmounts the hook and runs its cleanup, which finds no open analysis after a
  // successful import.
  await redraw(dialog(false));
  expect(cancelBookManuscriptImport).not.toHaveBeenCalled();
});

test('a text without structure becomes one chapter; closing lets go of it', async () => {
  analyzeBookManuscript.mockResolvedValue({
    ...preview,
    items: [],
    detected: false,
    warnings: ['noStructure'],
  });
  await drawPage(dialog());
  await click(button('Choose DOCX'));
  expect(text()).not.toMatch(/Likely structure|Detected structure/);
  // The mode starts as 'detected', for which no radio button exists here. One is checked only
  // because the analysis switched the mode to 'single-chapter'.
  expect(document.querySelectorAll('input[type="radio"]:checked')).toHaveLength(1);

  confirmBookManuscriptImport.mockRejectedValue(new Error('This import preview expired.'));
  await click(button('Import into Book'));
  expect(document.querySelector('[role="alert"]')?.textContent).toBe('This import preview expired.');
  expect(confirmBookManuscriptImport.mock.lastCall?.[0].mode).toBe('single-chapter');
  // The failed confirmation removed the preview but kept the analysis id, so the cleanup still
  // cancels 'first', and does so once.
  await redraw(dialog(false));
  expect(cancelBookManuscriptImport.mock.calls).toEqual([['first']]);
});

test('after an import that failed, as on a full disk, the author can choose the file again', async () => {
  // An error without a message makes the dialog show the translated fallback, "Import failed."
  confirmBookManuscriptImport.mockRejectedValue(new Error());
  await drawPage(dialog());
  await click(button('Choose DOCX'));
  await click(button('Import into Book'));
  expect(text()).toContain('Import failed.');
  await click(button('Choose DOCX'));
  expect(analyzeBookManuscript).toHaveBeenCalledTimes(2);
});

test('an analysis that ends after the author has left is let go of', async () => {
  let finish: (preview: ManuscriptImportPreview | null) => void = () => {};
  analyzeBookManuscript.mockReturnValue(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  await drawPage(dialog());
  await click(button('Choose DOCX'));
  // The cleanup runs before an analysis id is known and has nothing to cancel. The id arrives with
  // `finish`, and `analyze` then cancels it itself because the dialog is gone.
  await redraw(null);
  await act(async () => finish(preview));
  expect(cancelBookManuscriptImport.mock.calls).toEqual([['first']]);
});
