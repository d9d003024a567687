import { expect, test } from 'vitest';
import { sharedApplication } from './application';
import type { Application } from './launch';
import { openDocument } from './writing';

type Page = Application['page'];

const press = (page: Page, name: string) => page.locator(`::-p-aria(${name}[role="button"])`).click();
const choose = (page: Page, label: string, option: string) =>
  page.locator(`::-p-aria(${label}[role="combobox"])`).fill(option);
/** Moves the focus to the next control and types a text. */
const tabTo = async (page: Page, text: string) => {
  await page.keyboard.press('Tab');
  await page.keyboard.type(text);
};
const dialogs = (page: Page) => page.$$eval('[role="dialog"]', ({ length }) => length);

async function makeDocuments(application: Application): Promise<void> {
  const { page } = application;
  const { projectId } = await application.makeBook('Ebb');
  await page.evaluate(async (projectId) => {
    for (const [type, title] of [
      ['article', 'Ferries'],
      ['note', 'Boots'],
      ['research', 'Tides'],
    ] as const)
      await window.lorewick.documents.createWorkspaceDocument({ projectId, type, title });
  }, projectId);
  await page.reload({ waitUntil: 'load' });
}

test('an author sets what stands beside a text, by pointer and by keyboard', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Details');
  await makeDocuments(application);
  const stored = (columns: string, title: string) =>
    application.rows(`SELECT ${columns} FROM documents d WHERE title = '${title}'`);

  // Edits the details of a chapter with the keyboard. Each Escape closes one popover.
  await openDocument(page, 'Ebb');
  await page.focus('::-p-aria(Chapter details[role="button"])');
  await page.keyboard.press('Enter');
  await page.waitForSelector('[role="dialog"]');
  await page.keyboard.type('Rev');
  await tabTo(page, 'Dia');
  await tabTo(page, 'Ysa waits for the tide.');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab'); // the focus wraps around to the first control
  await page.keyboard.press('Space');
  await page.keyboard.press('Escape');
  expect(await dialogs(page)).toBe(1);
  await page.keyboard.press('Escape');
  expect(await dialogs(page)).toBe(0);

  // Opens another document at once: the details of the first one must be saved.
  await openDocument(page, 'Ferries');
  expect(await stored('status, scene_type, paragraph_style, subtitle', 'Ebb')).toEqual([
    {
      status: 'revision',
      scene_type: 'dialogue',
      paragraph_style: 'indented',
      subtitle: 'Ysa waits for the tide.',
    },
  ]);

  await press(page, 'Details');
  await choose(page, 'Status', 'completed');
  await choose(page, 'Publish to', 'guest_post');
  await openDocument(page, 'Tides');
  expect(await stored('status, publication_target', 'Ferries')).toEqual([
    { status: 'final', publication_target: 'guest_post' },
  ]);

  await page.locator('[aria-label="Source URL"]').fill('https://tides.example/orrinmere');
  await openDocument(page, 'Boots');
  expect(await stored('source_url', 'Tides')).toEqual([{ source_url: 'https://tides.example/orrinmere' }]);

  await press(page, 'Change where this note is linked');
  await page.keyboard.type('Low Water · Ebb');
  await press(page, 'Save');
  await page.waitForSelector('p::-p-text(Low Water · Ebb)');
  await page.focus('::-p-aria(Add tag[role="button"])');
  for (const name of ['Sea', 'Weather']) {
    // After a tag is chosen, the focus returns to the button.
    await page.waitForFunction(() => document.activeElement?.textContent?.includes('Add tag'));
    await page.keyboard.press('Enter');
    await page.waitForSelector('[aria-label="Search tags..."]');
    await page.keyboard.type(name);
    await page.keyboard.press('Enter');
    await page.waitForSelector('[aria-label="Search tags..."]', { hidden: true });
  }
  await page.waitForSelector('[aria-label="Tags"] ::-p-text(Weather)');
  await page.click('[aria-label="Tags"] ::-p-aria(Save[role="button"])');
  await page.waitForSelector('[aria-label="Tags"] ::-p-aria(Save[role="button"])', { hidden: true });
  expect(await stored('(SELECT title FROM documents WHERE id = d.parent_id) parent', 'Boots')).toEqual([
    { parent: 'Ebb' },
  ]);
  expect(
    await application.rows('SELECT name FROM tags JOIN tag_assignments ON tag_id = id ORDER BY name'),
  ).toEqual([{ name: 'Sea' }, { name: 'Weather' }]);
});
