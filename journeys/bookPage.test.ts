import { expect, test } from 'vitest';
import { sharedApplication } from './application';
import { isOpen, pressWithCtrl } from './writing';

test('an author sets a book up on its page', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Book page');
  await page.evaluate(async () => {
    const { snapshot } = await window.lorewick.workspace.createFirstBook({ title: 'Low Water' });
    const projectId = snapshot.project?.id ?? '';
    for (const name of ['Anna', 'Boris']) await window.lorewick.authors.save({ projectId, name });
  });
  await page.reload({ waitUntil: 'load' });
  const press = (name: string) => page.locator(`::-p-aria(${name}[role="button"])`).click();
  const openTab = (name: string) => page.locator(`::-p-aria(${name}[role="tab"])`).click();
  const heading = (title: string) => page.waitForSelector(`h1::-p-text(${title})`);

  await page.waitForSelector('header input');
  await pressWithCtrl(page, 'k');
  await page.keyboard.type('Low Water');
  await page.locator('[role="option"]::-p-text(Low Water)').click();
  await heading('Low Water');

  // The click on "Save" leaves the title, so both fields are saved at the same moment.
  await press('Edit description');
  await page.keyboard.type('Once a month the sea shows a road.');
  await press('Edit title');
  await pressWithCtrl(page, 'a');
  await page.keyboard.type('Ebb');
  await press('Save');
  await heading('Ebb');

  await openTab('Overview');
  await page.locator('input[type="number"]').fill('50000');
  await page.keyboard.press('Enter');
  await page.waitForSelector('::-p-text(Goal saved.)');
  await page.waitForSelector('label::-p-text(Boris)');
  await page.evaluate(() => {
    for (const box of document.querySelectorAll<HTMLElement>('label:has([class*=avatar]) input')) box.click();
  });

  await openTab('Research');
  await press('New Research');
  await isOpen(page, 'New Research');
  await page.click('[aria-label="Go back"]');
  await heading('Ebb');
  await page.waitForSelector('h3::-p-text(New Research)');
  page.once('dialog', (dialog) => void dialog.accept());
  await press('Delete New Research');
  await page.waitForSelector('::-p-text(No research yet.)');

  const books = await application.rows('SELECT title, content, word_goal FROM documents');
  expect(books).toEqual([
    { title: 'Ebb', content: '<p>Once a month the sea shows a road.</p>', word_goal: 50000 },
  ]);
  expect(await application.rows('SELECT count(*) AS credits FROM document_authors')).toEqual([
    { credits: 2 },
  ]);
});
