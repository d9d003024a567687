import { expect, test } from 'vitest';
import { sharedApplication } from './application';
import type { Application } from './launch';
import { enterText, isOpen, openDocument, pressWithCtrl } from './writing';

type Page = Application['page'];

/** With the keyboard: toasts may lie over the lower end of the rail. */
async function press(page: Page, name: string): Promise<void> {
  const button = await page.waitForSelector(`::-p-aria([name="${name}"][role="button"])`);
  await page.waitForFunction((element) => !(element as HTMLButtonElement).disabled, {}, button);
  await button?.press('Enter');
}
const text = (page: Page) => page.$eval('.editor-prose', ({ textContent }) => textContent);
const isSelected = (page: Page, passage: string) =>
  page.waitForFunction((words) => getSelection()?.toString() === words, {}, passage);

const EBB = '<p>Für Rückkehr. She <b>could</b> of stayed.</p><p>The the bell rang.</p>';
const FLOOD = `<p>The water came.</p><p>${'It rose past the wall and the boats '.repeat(5)}.</p>`;

test('what the checks find leads to its place, and a suggestion is one step that can be undone', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Analysis');
  const place = await application.makeBook();
  await page.evaluate(
    async (chapters, place) => {
      const { documents } = window.lorewick;
      for (const [title, content] of Object.entries(chapters)) {
        const { document } = await documents.createChapter({ ...place, title });
        await documents.saveDocument({ id: document.id, title, content, wordCount: 9 });
      }
    },
    { Ebb: EBB, Flood: FLOOD },
    place,
  );
  await page.reload({ waitUntil: 'load' });
  await openDocument(page, 'Ebb');
  await page.locator('::-p-aria([name="Review"][role="tab"])').click();

  await press(page, 'Run check');
  await press(page, 'Informal or nonstandard phrasing');
  await isSelected(page, 'could of');
  await press(page, 'Try: could have');
  const mended = 'Für Rückkehr. She could have stayed.The the bell rang.';
  expect(await text(page)).toBe(mended);
  await enterText(page);
  await pressWithCtrl(page, 'z');
  expect(await text(page)).toBe(mended.replace('have', 'of'));

  // The passage goes on after the check: "The the" is "The theme" now.
  await press(page, 'Repeated word "The"');
  await isSelected(page, 'The the');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.type('me');
  await press(page, 'Try: The');
  await page.waitForSelector('::-p-text(This passage has changed.)');
  expect(await text(page)).toContain('The theme bell rang.');

  // A finding of the whole book opens its chapter.
  await press(page, 'Whole Book');
  await press(page, 'Analyze');
  await page.waitForSelector('::-p-text(words analyzed)');
  await press(page, 'Check pace');
  await press(page, 'Long sentence may slow the pace (41 words)');
  await isOpen(page, 'Flood');
  await page.waitForFunction(() => getSelection()?.toString().startsWith('It rose past the wall'));
  const [profile] = await application.rows('SELECT name, tone, source_document_ids FROM style_profiles');
  expect(JSON.parse(String(profile?.source_document_ids))).toHaveLength(2);
});
