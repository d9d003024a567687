/*
 * Checks the open chapter for mistakes first, then analyzes the whole book and reads the stored
 * profile from the database.
 */
import { expect, test } from 'vitest';
import { sharedApplication } from './application';
import { openDocument } from './writing';

test('a book is analysed chapter by chapter, and the open one is checked as it stands', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Analysis');
  await application.makeBook('Ebb', 'Flood');
  await page.reload({ waitUntil: 'load' });
  await openDocument(page, 'Ebb');
  // "could of" is the mistake that the check has to find. The repeated sentence only gives the
  // chapter some length.
  await page.type('.editor-prose', `She could of stayed. ${'The bell rang at noon. '.repeat(10)}`);
  await page.locator('::-p-aria([name="Review"][role="tab"])').click();
  await page.locator('::-p-aria([name="Run check"][role="button"])').click();
  await page.waitForSelector('::-p-text(Try: could have)');

  await page.locator('::-p-aria([name="Whole Book"][role="button"])').click();
  await page.locator('::-p-aria([name="Analyze"][role="button"])').click();
  await page.waitForSelector('::-p-text(words analyzed)');
  const [profile] = await application.rows('SELECT source_document_ids FROM style_profiles');
  // The ids are stored as JSON text. Two are expected, so Flood counts although nothing was
  // written in it.
  expect(JSON.parse(String(profile?.source_document_ids))).toHaveLength(2);
});
