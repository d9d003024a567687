/*
 * Follows one typed sentence from the editor into the statistics. The test makes a workspace and a
 * book in the shared application, writes, waits until nothing is left to save, and then compares
 * the figures and walks through charts and tabs, where finding the next button is itself the
 * check.
 */
import { expect, test } from 'vitest';
import type {} from '../interface/session/pageHooks';
import { sharedApplication } from './application';
import { enterText, openDocument } from './writing';

test('words written in a chapter stand in the statistics of the day', async () => {
  const application = await sharedApplication();
  const { page } = application;
  const press = (name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
  // Looks up the <dt> with this label and yields the text of the node after it. A missing label or
  // an empty value is not truthy, so it is polled for again.
  const figure = (label: string) =>
    page.waitForFunction(
      (text) =>
        [...document.querySelectorAll('dt')].find((term) => term.textContent === text)?.nextSibling
          ?.textContent,
      {},
      label,
    );

  await application.startWorkspace('Statistics');
  await application.makeBook('Ebb');
  await page.reload({ waitUntil: 'load' });
  await openDocument(page, 'Ebb');
  await enterText(page);
  await page.keyboard.type('The tide went out, and the lamp stayed lit.');
  // Goes on once no save is pending. A missing hook counts as nothing pending.
  await page.waitForFunction(() => !window.__lorewickHasPendingSave?.());

  await press('Home');
  await press('View your history');
  // The sentence has nine words; comma and full stop add none.
  expect(await (await figure('Words today')).jsonValue()).toBe('9');
  expect(await (await figure('Book words')).jsonValue()).toBe('9');
  await press('Words over time All writing in this workspace');
  await press('9 words');
  await press('Weekly');
  await press('9 words');
  await press('Activity calendar All writing in this workspace');
  await press('Months');
  await page.locator('::-p-aria([name="Author\'s Journey Your level and rewards"][role="tab"])').click();
  await page.locator('::-p-aria([name="Map"][role="tab"])').click();
  // The chosen tab has to outlast a reload.
  await page.reload({ waitUntil: 'load' });
  await press('Stats & Journey');
  await page.waitForSelector('[aria-selected="true"]::-p-text(Map)');
});
