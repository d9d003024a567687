import type { ElementHandle } from 'puppeteer-core';
import { expect, test } from 'vitest';
import type {} from '../interface/session/pageHooks';
import { sharedApplication } from './application';

test('books made at home are written in, pinned, and found in the library', async () => {
  const application = await sharedApplication();
  const { page } = application;
  /** Clicks the first button whose name begins with `name`. */
  const press = async (name: string, within = 'body') => {
    const found = await page.waitForFunction(
      (wanted, container) =>
        [...document.querySelectorAll(`${container} button`)].find((button) =>
          (button.ariaLabel ?? button.textContent?.trim())?.startsWith(wanted),
        ),
      {},
      name,
      within,
    );
    await (found as ElementHandle<Element>).click();
  };
  const shelf = (...titles: string[]) =>
    page.waitForFunction(
      (wanted) =>
        [...document.querySelectorAll('main h3')].map((title) => title.textContent).join() === wanted,
      {},
      titles.join(),
    );
  const editorShows = (title: string) =>
    page.waitForFunction(
      (wanted) => document.querySelector<HTMLTextAreaElement>('main textarea')?.value === wanted,
      {},
      title,
    );
  const create = async (title: string) => {
    await page.locator('[role="dialog"] input').fill(title);
    await press('Create book', '[role="dialog"]');
    await page.waitForFunction(() => !document.querySelector('[role="dialog"]'));
  };

  await application.startWorkspace('Home');
  await page.evaluate(() => window.lorewick.workspace.createFirstBook({ title: 'Low Water' }));
  await page.reload({ waitUntil: 'load' });
  await press('Add Book');
  await create('Saltmarrow');
  await press('Home');
  await shelf('Saltmarrow', 'Low Water');
  await press('Pin manuscript', 'article:last-child');
  await shelf('Low Water', 'Saltmarrow');

  await press('+ New Chapter', 'article');
  await page.locator('main textarea').fill('Ebb');
  await page.waitForFunction(() => !window.__lorewickHasPendingSave?.());
  await press('Home');
  await press('Continue where you left offLow Water / Ebb');
  await editorShows('Ebb');

  await press('Home');
  await press('Books');
  await press('Grid');
  await press('Oldest first');
  await shelf('Low Water', 'Saltmarrow');
  await press('Draft', 'main section');
  await press('Published', '[role="listbox"]');
  await shelf('Saltmarrow', 'Low Water');
  await page.reload({ waitUntil: 'load' });
  await press('Books');
  await shelf('Saltmarrow', 'Low Water');
  const published = `SELECT title FROM documents WHERE manuscript_status = 'published'`;
  expect(await application.rows(published)).toEqual([{ title: 'Low Water' }]);
});
