/*
 * Edits two notes in turn on the notes page, in the main editor and in the panel beside a chapter,
 * leaving each place soon after typing. Each edit adds to the text of the one before, so a lost or
 * outdated version would show in the final content. The database is read only after the window has
 * closed and the host has ended.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ownApplication } from './application';
import { readDatabase } from './launch';
import { isOpen, openDocument } from './writing';

test('a note is written on its page and beside a chapter, and nothing typed is lost on the way', async () => {
  const { application, host } = await ownApplication();
  const { page } = application;
  const aria = (name: string, role = 'button') => `::-p-aria([name="${name}"][role="${role}"])`;
  const press = (name: string, role?: string) => page.locator(aria(name, role)).click();
  await application.startWorkspace('Notes');
  await application.makeBook('Ebb');
  // The path is fetched while the page still exists. `application.rows` asks the page for it on
  // each call, so it could not be used after the window has closed.
  const { activePath: database } = await page.evaluate(() => window.lorewick.workspace.listDirectories());
  const notes = () =>
    readDatabase(
      join(database, 'lorewick.db'),
      `SELECT title, content, note_color AS color FROM documents WHERE type = 'note' ORDER BY created_at`,
    );
  await page.reload({ waitUntil: 'load' });

  await press('Notes');
  await press('Create your first note');
  await isOpen(page, 'New Note');
  await page.locator('[aria-label="Document title"]').fill('Boats');
  // Enter moves from the title to the text, so "Three lamps" becomes the content.
  await page.keyboard.press('Enter');
  await page.keyboard.type('Three lamps');

  await openDocument(page, 'Ebb');
  await press('Notes', 'tab');
  await press('New note');
  await press('Create note');
  // Waits until the new note has taken the focus, so that a late change of focus cannot disturb
  // the typing.
  await page.waitForFunction(() => document.activeElement?.getAttribute('aria-label') === 'Note title');
  await page.locator('[aria-label="Note title"]').fill('Tides');
  await page.locator('[aria-label="Note content"]').click();
  await page.keyboard.type('At noon');
  // Opens the note in the main editor before autosave has run: the text just typed must not be lost.
  await openDocument(page, 'Tides');
  await page.locator('main .editor-prose').click();
  await page.keyboard.press('End');
  // Continues "At noon" from the panel, which gives "At noon and".
  await page.keyboard.type(' and');

  await openDocument(page, 'Ebb');
  await page.locator('[role="tabpanel"] li ::-p-text(Tides)').click();
  await page.locator('[aria-label="Note content"]').click();
  await page.keyboard.press('End');
  // The panel must have taken over the text from the main editor: adding to an old copy would lose
  // " and".
  await page.keyboard.type(' at six');
  await press('Show navigation');
  await press('Notes');
  await page.locator('main li ::-p-text(Boats)').click({ button: 'right' });
  // Only "Boats" gets a colour, stored as "sage". "Tides" keeps null.
  await press('Sage', 'menuitemradio');
  await page.waitForSelector('[role="menu"]', { hidden: true });

  await openDocument(page, 'Ebb');
  await page.locator('[role="tabpanel"] li ::-p-text(Tides)').click();
  await page.locator('[aria-label="Note content"]').click();
  await page.keyboard.press('End');
  // Closes right after the last key, so closing itself has to save the "!" before the host ends.
  await page.keyboard.type('!');
  await application.pressClose();
  expect(await host.ended).toBe(0);
  expect(notes()).toEqual([
    { title: 'Boats', content: '<p>Three lamps</p>', color: 'sage' },
    { title: 'Tides', content: '<p>At noon and at six!</p>', color: null },
  ]);
});
