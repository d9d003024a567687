import type { KeyInput, Page } from 'puppeteer-core';

/** Presses a key together with Ctrl. */
export async function pressWithCtrl(page: Page, key: KeyInput): Promise<void> {
  await page.keyboard.down('Control');
  await page.keyboard.press(key);
  await page.keyboard.up('Control');
}

/** Until the document stands there to be written in. */
export const isOpen = (page: Page, title: string) =>
  page.waitForFunction(
    (text) => document.querySelector<HTMLTextAreaElement>('[aria-label="Document title"]')?.value === text,
    { polling: 'raf' },
    title,
  );

/** Puts the focus into the text, until the editor has set its own caret: it does so a moment later than the focus. */
export async function enterText(page: Page): Promise<void> {
  await page.focus('.editor-prose');
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 30)));
}

/** Opens a document through the search, from wherever the author is. */
export async function openDocument(page: Page, title: string): Promise<void> {
  await page.waitForSelector('header input');
  await pressWithCtrl(page, 'k');
  await page.keyboard.type(title);
  await page.locator(`[role="option"]::-p-text(${title})`).click();
  await isOpen(page, title);
}
