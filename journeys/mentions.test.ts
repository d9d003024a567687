/*
 * Types mentions into a chapter, one for an existing location and one for a character that is
 * created on the way. It follows them from the suggestion list to the connections, the side panel
 * and the database. The text is saved explicitly before the stored chapter is read.
 */
import { expect, test } from 'vitest';
import type {} from '../interface/session/pageHooks';
import { sharedApplication } from './application';
import { enterText, openDocument } from './writing';

test('a name typed after "@" becomes a mention that is linked and opens its record', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Mentions');
  const ids = await application.makeBook('Ebb');
  await page.evaluate(async (ids) => {
    const texts = { description: '', atmosphere: '', rules: '', tags: '' };
    await window.lorewick.locations.save({
      ...ids,
      ...texts,
      name: 'Άργος',
      locationType: 'other',
      color: '',
    });
  }, ids);
  await page.reload({ waitUntil: 'load' });
  await openDocument(page, 'Ebb');
  await enterText(page);

  // The lower-case "άρ" has to find "Άργος", so the search must ignore case beyond the Latin
  // alphabet too.
  await page.keyboard.type('To @άρ');
  await page.waitForSelector('[role="option"]::-p-text(Άργος)');
  await page.keyboard.press('Enter');
  await page.waitForSelector('.entity-mention--location');
  // No space is typed before "with", yet the stored text has one, so it comes from inserting the
  // mention. No record is called "Jonas", so the list offers to create one.
  await page.keyboard.type('with @Jonas');
  await page.waitForSelector('[role="option"]::-p-text(Create "Jonas")');
  await page.keyboard.press('Enter');
  await page.waitForSelector('[role="dialog"] select:focus');
  // Chooses "Workspace-wide" instead of a book for the new character, and creates it.
  for (const key of ['Space', 'Home', 'Enter', 'Enter'] as const) await page.keyboard.press(key);
  await page.waitForSelector('.entity-mention--character');
  // A null book means that the character belongs to the whole workspace.
  expect(await application.rows('SELECT name, manuscript_id AS book FROM characters')).toEqual([
    { name: 'Jonas', book: null },
  ]);
  await page.keyboard.type('aboard');
  await page.waitForSelector('section li ::-p-text(Jonas)'); // the list of connections below the text

  await page.locator('.entity-mention--character').click();
  await page.waitForSelector('aside ::-p-text(Open full page)');
  // Without this, the last words could still be waiting for autosave when the database is read.
  await page.evaluate(() => window.__lorewickFlushPendingSave?.());
  const documents = await application.rows(`SELECT content FROM documents WHERE title = 'Ebb'`);
  // Removes the tags, so that only the text is compared, whatever markup the mentions use.
  expect(String(documents[0]?.content).replace(/<[^>]*>/g, '')).toBe('To Άργος with Jonas aboard');
  // The target may be in either table, so their ids and names are combined first. "Jonas" sorts
  // before "Άργος" because SQLite compares bytes here, not alphabets.
  const linked = `SELECT name, relation FROM links JOIN (SELECT id, name FROM characters UNION SELECT id, name FROM locations)
    record ON record.id = target_id ORDER BY name`;
  expect(await application.rows(linked)).toEqual([
    { name: 'Jonas', relation: 'appears_in' },
    { name: 'Άργος', relation: 'appears_in' },
  ]);
});
