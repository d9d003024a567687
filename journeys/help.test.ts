import type { Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { version } from '../package.json';
import { ownApplication } from './application';

const press = (page: Page, name: string) =>
  page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
const isTitled = (page: Page, title: string) => page.waitForSelector(`h1 ::-p-text(${title})`);

const LAST_SEEN = 'lorewick.last-seen-app-version';
const lastSeen = (page: Page) => page.evaluate((key) => localStorage.getItem(key), LAST_SEEN);
const news = (page: Page) => page.$("::-p-text(What's new in The Lorewick)");

test('an author reads what an update brought, once, and finds the help', async () => {
  const { application } = await ownApplication();
  const { page } = application;
  await page.evaluate(async () => {
    await window.lorewick.workspace.markOnboardingComplete();
    await window.lorewick.workspace.createFirstBook({ title: 'Low Water' });
    await window.lorewick.analytics.setConsent(false);
  });
  await page.reload({ waitUntil: 'load' });
  await expect.poll(() => lastSeen(page)).toBe(version);
  expect(await news(page)).toBeNull();

  await page.evaluate((key) => localStorage.setItem(key, '0.1.21'), LAST_SEEN);
  await page.reload({ waitUntil: 'load' });
  await page.waitForSelector('::-p-text(v0.1.23)');
  await press(page, 'Got it');
  await page.reload({ waitUntil: 'load' });

  await press(page, 'Settings');
  expect(await news(page)).toBeNull();
  await page.locator('::-p-aria([name="AI"][role="tab"])').click();
  await press(page, 'Need help setting up Ollama?');
  await isTitled(page, 'Local AI with Ollama');
  await press(page, 'All help');
  await page.locator('main input[type="search"]').fill('copyright');
  await page.locator('main button ::-p-text(Terms of use)').click();
  await page.waitForSelector('::-p-text(Your license)');

  await press(page, 'About');
  await press(page, 'Help & support');
  await isTitled(page, 'Help & support');
});
