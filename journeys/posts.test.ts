import { expect, test } from 'vitest';
import type {} from '../interface/session/pageHooks';
import { sharedApplication } from './application';
import { isOpen } from './writing';

test('posts and issues are written, renamed, given a status and found in every view', async () => {
  const application = await sharedApplication();
  const { page } = application;
  const press = (name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
  const filterBy = (label: string, option: string) =>
    page.locator(`::-p-aria([name="${label}"][role="combobox"])`).fill(option);
  /** Waits until the page shows these posts in this order. */
  const shows = (...titles: string[]) =>
    page.waitForFunction(
      (wanted) =>
        [...document.querySelectorAll('main h3 > button, main td:first-child > button')]
          .map((title) => title.textContent)
          .join() === wanted,
      {},
      titles.join(),
    );
  const write = async (title: string) => {
    await isOpen(page, 'Draft Title');
    await page.locator('[aria-label="Document title"]').fill(title);
    await page.locator('.editor-prose').click();
    await page.keyboard.type('The tide went out.');
    await page.waitForFunction(() => !window.__lorewickHasPendingSave?.());
  };

  await application.startWorkspace('Posts');
  await page.evaluate(async () => {
    await window.lorewick.workspace.createFirstBook({ title: 'Low Water' });
    for (const pluginId of ['feature:blog-posts', 'feature:newsletter-issues'])
      await window.lorewick.plugins.setEnabled({ pluginId, enabled: true });
  });
  await page.reload({ waitUntil: 'load' });
  for (const title of ['Ebb', 'Flood']) {
    await press('Blog Posts');
    await press('New post');
    await write(title);
  }
  await press('Blog Posts');
  await shows('Flood', 'Ebb');

  await page.focus('main div:has(> [aria-label="Rename Ebb"]) select');
  for (const key of ['Enter', 'End', 'Enter'] as const) await page.keyboard.press(key);
  await page.waitForSelector('[data-status="completed"] select:focus'); // the field keeps the focus after saving
  await press('Rename Ebb');
  await page.locator('[role="dialog"] input').fill('Neap');
  await page.keyboard.press('Enter');
  await shows('Neap', 'Flood');
  for (const view of ['Detail', 'Table', 'List']) {
    await press(view);
    await shows('Neap', 'Flood');
  }
  await filterBy('Sort', 'oldest');
  await shows('Flood', 'Neap');
  await filterBy('Status', 'active');
  await page.waitForSelector('::-p-text(1 showing · 2 total · 1 completed hidden · 4 words)');

  await press('Newsletters');
  await press('New Newsletter');
  await press('Create newsletter');
  await page.waitForSelector('h3::-p-text(Newsletter 1)');
  await press('New issue');
  await write('Spring');
  await page.reload({ waitUntil: 'load' });
  await press('Newsletters');
  await shows('Spring');
  await press('Blog Posts');
  await shows('Flood');

  const posts = await application.rows(
    `SELECT title, status, article_kind AS kind, word_count AS words FROM documents
     WHERE type = 'article' ORDER BY title`,
  );
  expect(posts).toEqual([
    { title: 'Flood', status: 'draft', kind: 'blog', words: 4 },
    { title: 'Neap', status: 'final', kind: 'blog', words: 4 },
    { title: 'Spring', status: 'draft', kind: 'newsletter', words: 4 },
  ]);
});
