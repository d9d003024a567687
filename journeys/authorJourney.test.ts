/*
 * Follows the count of written words through typing, deleting, undoing and a change of workspace.
 * The numbers are read from the page's local storage, where they are kept under the path of the
 * open database. Each step waits until the editor has nothing left to save before the next one
 * changes the text.
 */
import { expect, test } from 'vitest';
import type {} from '../interface/shell/session/pageHooks';
import { sharedApplication } from './application';
import { openDocument, pressWithCtrl } from './writing';

test('written words count once, in the workspace they were written in', async () => {
  const application = await sharedApplication();
  const { page } = application;
  /** What the journey holds of the open workspace. */
  const journey = () =>
    page.evaluate(async () => {
      const { databasePath } = await window.lorewick.documents.getInitialDocument();
      // A workspace in which nothing was counted has no entry. It is read as an empty object, and
      // the defaults below turn that into zeros and an empty list.
      const entry = JSON.parse(localStorage.getItem(`lorewick.author-journey:${databasePath}`) ?? '{}');
      const { writingHistory, totalXp = 0, unlocks = [] } = entry;
      return {
        words: writingHistory?.wordsWrittenToday ?? 0,
        sessions: writingHistory?.sessionsToday ?? 0,
        totalXp,
        unlocks: unlocks.map(({ milestoneId }: { milestoneId: string }) => milestoneId),
      };
    });
  const isSaved = () => page.waitForFunction(() => !window.__lorewickHasPendingSave?.());

  await application.startWorkspace('Tides');
  await page.evaluate(async () => {
    await window.lorewick.workspace.createFirstBook({ title: 'Low Water' });
    const { documents } = await window.lorewick.documents.getInitialDocument();
    const book = documents.find(({ type }) => type === 'manuscript');
    if (!book) throw new Error('There is no book.');
    const place = { projectId: book.projectId, manuscriptId: book.id };
    await window.lorewick.documents.createChapter({ ...place, title: 'Ebb' });
  });
  // The book and its chapter were made through the bridge and not through the interface, so the
  // page is loaded anew to list them.
  await page.reload({ waitUntil: 'load' });
  await openDocument(page, 'Ebb');
  await page.locator('.ProseMirror').click();
  await page.keyboard.type('The tide went out twice that day. ');
  await isSaved();
  await page.waitForSelector('::-p-text(Today you became a Novice Writer.)');
  // "The tide went out twice that day" has seven words.
  expect(await journey()).toMatchObject({ words: 7, sessions: 1 });

  await pressWithCtrl(page, 'a');
  await page.keyboard.press('Backspace');
  await isSaved();
  // Undoing brings back the seven words that were deleted. They must not count a second time.
  await pressWithCtrl(page, 'z');
  await isSaved();
  await pressWithCtrl(page, 'End');
  await page.keyboard.type('Nobody minded.');
  await isSaved();
  const tides = await journey();
  // Seven words from before and two from "Nobody minded." make nine. Deleting took none away, and
  // undoing added none.
  expect(tides).toMatchObject({ words: 9, sessions: 1 });
  expect(tides.unlocks).toContain('session-first');

  await application.startWorkspace('Dunes');
  await page.waitForSelector('header input');
  // The numbers of Tides are still in the same local storage, but the other database path leads to
  // another entry.
  expect(await journey()).toMatchObject({ words: 0, unlocks: [] });
});
