import type { KeyInput, Page } from 'puppeteer-core';

/** Presses a key together with Ctrl. */
export async function pressWithCtrl(page: Page, key: KeyInput): Promise<void> {
  await page.keyboard.down('Control');
  await page.keyboard.press(key);
  await page.keyboard.up('Control');
}

/** Waits until a document with this title is open in the editor. */
export const isOpen = (page: Page, title: string) =>
  page.waitForFunction(
    (text) => document.querySelector<HTMLTextAreaElement>('[aria-label="Document title"]')?.value === text,
    { polling: 'raf' },
    title,
  );

/** Focuses the text, and waits until the editor has set its caret, which it does a moment later. */
export async function enterText(page: Page): Promise<void> {
  await page.focus('.editor-prose');
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 30)));
}

/** Waits until the caret's paragraph, which has one line, is visible and not covered by a bar. */
export const showsCaret = (page: Page) =>
  page.waitForFunction(() => {
    const node = getSelection()?.focusNode;
    const line = node instanceof Element ? node : node?.parentElement;
    const { left = 0, top = 0, height = 0 } = line?.getBoundingClientRect() ?? {};
    return line?.contains(document.elementFromPoint(left + 2, top + height / 2));
  });

/** Opens a document with the search. */
export async function openDocument(page: Page, title: string): Promise<void> {
  await page.waitForSelector('header input');
  await pressWithCtrl(page, 'k');
  await page.keyboard.type(title);
  await page.locator(`[role="option"]::-p-text(${title})`).click();
  await isOpen(page, title);
}
