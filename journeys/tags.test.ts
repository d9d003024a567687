/*
 * Takes tags through their whole life in one test: they are made, renamed and recolored, put on a
 * book, held back unsaved, and deleted. The steps go through the page, while tagged reads the
 * result from the database, so display and storage are checked separately. Each stage builds on
 * the tags that the one before it left.
 */
import { expect, test } from 'vitest';
import { ownApplication } from './application';

test('tags are made, put on a book, found again and deleted; an unsaved one keeps page and window', async () => {
  const { application, host } = await ownApplication();
  const { page } = application;
  const aria = (name: string, role = 'button') => `::-p-aria([name="${name}"][role="${role}"])`;
  const press = (name: string, role?: string) => page.locator(aria(name, role)).click();
  const isDone = () => page.waitForSelector('[role="dialog"]', { hidden: true });
  // The subquery counts the assignments of each tag, so a tag without a book would still be
  // listed, with 0 uses.
  const tagged = () =>
    application.rows(
      `SELECT name, color_key AS color, (SELECT COUNT(*) FROM tag_assignments WHERE tag_id = tags.id) AS uses
       FROM tags ORDER BY name`,
    );
  await application.startWorkspace('Tags');
  await application.makeBook('Ebb');
  await page.reload({ waitUntil: 'load' });

  await press('Tags');
  await press('Create your first tag');
  await page.keyboard.type('See');
  await press('Blue');
  await press('Create tag');
  await isDone();
  await press('Actions for See');
  await press('Rename', 'menuitem');
  await page.locator('[role="dialog"] input').fill('Sea');
  await page.keyboard.press('Enter');
  await page.waitForSelector(aria('Sea'));
  await press('Actions for Sea');
  await press('Change color', 'menuitem');
  await press('Green');
  await press('Save');
  await isDone();

  await press('Books');
  await page.locator('main ::-p-text(Low Water)').click();
  // "Sea" exists already and is only picked. "Weather" does not, so the picker creates it, and it
  // gets the color "neutral" that is expected below.
  for (const name of ['Sea', 'Weather']) {
    await press('Add tag');
    await page.waitForSelector('[data-tag-picker] input');
    await page.keyboard.type(name);
    await page.keyboard.press('Enter');
    await page.waitForSelector('[data-tag-picker]', { hidden: true });
  }
  await page.locator('main ::-p-text(Ebb)').click();
  expect(await application.answerQuestion('Cancel')).toBe('You have unsaved tag changes. Discard them?');
  // "Cancel" kept the page and the changes, so the same click asks again. The window is then told
  // to close while this question is open.
  await page.locator('main ::-p-text(Ebb)').click();
  await page.waitForSelector('[role="dialog"]');
  await application.pressClose();
  // The refused close has to put the focus on "Save" and take the dialog away. Enter then saves
  // without the mouse, and the button disappears.
  await page.waitForFunction(() => document.activeElement?.textContent === 'Save');
  await isDone();
  await page.keyboard.press('Enter');
  await page.waitForSelector(`[data-tag-assignment] ${aria('Save')}`, { hidden: true });
  expect(await tagged()).toEqual([
    { name: 'Sea', color: 'green', uses: 1 },
    { name: 'Weather', color: 'neutral', uses: 1 },
  ]);

  // A click on a tag opens the tag's page, which has a link back to the book.
  await press('Sea');
  await page.locator('h2 + ul ::-p-text(Low Water)').click();
  await page.waitForSelector('[data-tag-assignment]');
  await press('Weather');
  await page.waitForSelector('h1::-p-text(Weather)');
  await press('Actions for Weather');
  await press('Delete', 'menuitem');
  await press('Delete tag');
  await page.waitForSelector('::-p-text(Select a tag)');
  // Deleting one tag must leave the other with its color and its one use.
  expect(await tagged()).toEqual([{ name: 'Sea', color: 'green', uses: 1 }]);
  await application.pressClose();
  expect(await host.ended).toBe(0);
});
