import { expect, test } from 'vitest';
import { sharedApplication } from './application';
import { showsCaret } from './writing';

test('an author makes people, edits them without losing a word, and finds them again', async () => {
  const application = await sharedApplication();
  const { page } = application;
  const press = (name: string) => page.locator(`main ::-p-aria(${name}[role="button"])`).click();
  const answer = (name: string) => page.locator(`[role="dialog"] ::-p-aria(${name}[role="button"])`).click();
  const fill = (label: string, text: string) =>
    page.locator(`::-p-aria(${label}[role="textbox"])`).fill(text);
  const choose = (label: string, option: string) =>
    page.locator(`main ::-p-aria(${label}[role="combobox"])`).fill(option);
  const openSection = (name: string) => page.locator(`aside ::-p-aria(${name}[role="button"])`).click();
  /** Waits until the page shows these cards, in this order. */
  const lists = (...names: string[]) =>
    page.waitForFunction(
      (wanted) =>
        [...document.querySelectorAll('main > div:not([hidden]) button[class*="card"]')]
          .map((card) => card.getAttribute('aria-label'))
          .join() === wanted,
      {},
      names.join(),
    );
  const shows = (name: string) =>
    page.waitForFunction((text) => document.querySelector('main article h1')?.textContent === text, {}, name);
  const stored = (columns: string) =>
    application.rows(`SELECT ${columns} FROM characters ORDER BY created_at`);

  await application.startWorkspace('Characters');
  await page.evaluate(() => window.lorewick.workspace.createFirstBook({ title: 'Low Water' }));
  await page.reload({ waitUntil: 'load' });
  await openSection('Characters');

  // Creates the first character with the button on the empty page, the second one with the button above the list.
  await press('Add your first character');
  await answer('Save');
  await page.waitForSelector('[role="dialog"] ::-p-text(Enter a character name.)');
  await page.keyboard.type('Ysa Marrec'); // the name field has the focus
  await page.locator('[role="dialog"] [contenteditable="true"]').click();
  await page.keyboard.type('Born on the steps.');
  await answer('Save');
  await shows('Ysa Marrec');
  await press('Characters');
  await press('Add character');
  await page.keyboard.type('Corvin Dace');
  // Escape closes only the open list, not the dialog around it.
  await page.locator('[role="dialog"] select').click();
  await page.waitForFunction(() => document.activeElement?.tagName === 'OPTION');
  await page.keyboard.press('Escape');
  await page.waitForFunction(() => document.activeElement?.tagName === 'SELECT');
  await answer('Save');
  await shows('Corvin Dace');

  // With an unsaved form, the page asks before it shows anything else, and the window stays open.
  await press('Edit');
  await fill('Goals', 'To own the tide.');
  await press('Characters');
  await answer('Stay');
  await application.pressClose();
  await page.waitForSelector('main ::-p-text(Save or cancel Character changes before closing.)');
  await openSection('Home');
  await answer('Save');
  await page.waitForSelector('main ::-p-text(Welcome)');
  expect(await stored('name, goals, biography')).toEqual([
    { name: 'Ysa Marrec', goals: '', biography: 'Born on the steps.' },
    { name: 'Corvin Dace', goals: 'To own the tide.', biography: '' },
  ]);

  await openSection('Characters');
  await lists('Corvin Dace', 'Ysa Marrec');
  await press('Ysa Marrec');
  await press('Edit');
  await choose('Role', 'protagonist');
  await press('Save');
  await press('Pin');
  await press('Characters');
  await lists('Ysa Marrec', 'Corvin Dace');

  // A click on a role in the profile lists the characters with that role.
  await press('Ysa Marrec');
  await press('Filter by role: Protagonist');
  await lists('Ysa Marrec');
  await press('Clear search and filters');
  await page.keyboard.press('/');
  await page.keyboard.type('corv');
  await lists('Corvin Dace');
  await press('List view');
  await press('Edit character');
  await shows('Corvin Dace');
  await page.locator('main [contenteditable="true"]').click();
  await page.keyboard.type('\n'.repeat(60)); // far down in a long biography, the buttons stay within reach
  for (let line = 0; line < 40; line += 1) await page.keyboard.press('ArrowUp');
  await showsCaret(page);
  // A field comes back below the bar when the author goes on typing after scrolling away.
  await page.focus('main textarea');
  await page.$eval('main', (main) => main.scrollTo(0, main.scrollHeight));
  await page.keyboard.type('Tall.');
  await showsCaret(page);
  await press('Cancel');
  await press('Delete character');
  await answer('Delete character');
  await page.waitForFunction(() => !document.querySelector('[role="dialog"], main article'));
  expect(await stored('name, role')).toEqual([{ name: 'Ysa Marrec', role: 'protagonist' }]);
});
