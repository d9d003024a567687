import { expect, test } from 'vitest';
import { sharedApplication } from './application';
import { enterText, openDocument, pressWithCtrl } from './writing';

test('words written in a chapter count once, and lead to the first milestones', async () => {
  const application = await sharedApplication();
  const { page } = application;
  const shows = (text: string, container = 'main') =>
    page.waitForFunction(
      (wanted, selector) => document.querySelector(selector)?.textContent?.includes(wanted),
      {},
      text,
      container,
    );
  const press = (name: string) => page.locator(`button::-p-text(${name})`).click();
  const isSaved = () => page.waitForFunction(() => !window.__lorewickHasPendingSave?.());
  const write = async (text: string) => {
    await enterText(page);
    await pressWithCtrl(page, 'End');
    await page.keyboard.type(text);
    await isSaved();
  };

  // Sets the time zone so that it is noon: early and late hours have milestones of their own.
  const hours = 12 - new Date().getUTCHours();
  await page.emulateTimezone(`Etc/GMT${hours > 0 ? '-' : '+'}${Math.abs(hours)}`);
  await application.startWorkspace('Journey');
  await application.makeBook('Ebb');
  await page.reload({ waitUntil: 'load' });
  await shows('No words written yet today');
  await openDocument(page, 'Ebb');
  await write('The tide went out, and the lamp stayed lit.');
  await shows('Milestone unlocked: ', 'body');
  await pressWithCtrl(page, 'a');
  await page.keyboard.press('Backspace');
  await isSaved();
  await pressWithCtrl(page, 'z');
  await isSaved();
  await write(' Nobody came to see it.');

  await press('Show navigation');
  await press('Home');
  await shows('14 words written today.');
  await press('View Journey');
  await shows('Level 3 of 21');
  await page.locator('summary::-p-text(Rewards, records, and collections)').click();
  await press('Map');
  const milestone = await page.waitForSelector(
    '::-p-xpath(//main//button[contains(., "First writing session")])',
  );
  await milestone?.press('Enter');
  await shows('Selected milestoneFirst writing session', 'body');
  expect(await milestone?.evaluate((node) => node.textContent)).toBe('First writing sessionUnlocked');

  // After a reload, no milestone is unlocked a second time.
  await page.reload({ waitUntil: 'load' });
  await press('Home');
  await shows('14 words written today.');
  const reached = await page.evaluate(() =>
    Object.entries(localStorage)
      .filter(([key, value]) => key.startsWith('lorewick.author-journey:') && value.includes('session-first'))
      .flatMap(([, value]) => JSON.parse(value).unlocks)
      .map(({ milestoneId }: { milestoneId: string }) => milestoneId),
  );
  expect(reached).toContain('session-first');
  expect(new Set(reached).size).toBe(reached.length);

  await application.startWorkspace('Dunes');
  await shows('No words written yet today');
});
