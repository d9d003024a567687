import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { sharedApplication } from './application';
import { removeFolder, temporaryFolder } from './launch';
import { enterText, openDocument, pressWithCtrl } from './writing';

test('an author links the names in a book, credits its editor and takes the story bible along', async () => {
  const application = await sharedApplication();
  const { page } = application;
  const press = (name: string) => page.locator(`::-p-aria(${name}[role="button"])`).click();
  const says = (text: string) => page.waitForSelector(`::-p-text(${text})`);
  await application.startWorkspace('References');
  const ids = await application.makeBook('Ebb');
  await page.evaluate(async (ids) => {
    const texts = { description: '', biography: '', personality: '', appearance: '', goals: '', fears: '' };
    const others = { flaws: '', arc: '', povNotes: '', tags: '', color: '', role: 'minor' } as const;
    const { characters } = window.lorewick;
    await characters.save({ ...ids, ...texts, ...others, name: 'Ysa Marrec', aliases: 'the pilot' });
  }, ids);
  await page.reload({ waitUntil: 'load' });

  // Opens the book's page right after typing: the search for connections has to include the last words.
  await openDocument(page, 'Ebb');
  await enterText(page);
  await page.keyboard.type('Ysa Marrec left. Nobody saw the pilot go.');
  await pressWithCtrl(page, 'k');
  await page.keyboard.type('Low Water');
  await page.locator('[role="option"]::-p-text(Low Water)').click();
  await page.locator('::-p-aria(Overview[role="tab"])').click();
  await press('Find missing connections');
  await page.locator('main button[aria-expanded="false"]::-p-text(Ysa Marrec)').click();
  await says('Matched alias: “the pilot”');
  await press('Link “Ysa Marrec” to Ysa Marrec');
  await says('Linked 1 reference.');
  await says('1 unlinked references');
  await page.locator('::-p-aria(Select all missing references)').click();
  await press('Link selected');
  await says('You’re all connected.');
  const linked = 'SELECT source_type, relation FROM links';
  expect(await application.rows(linked)).toEqual([{ source_type: 'document', relation: 'appears_in' }]);

  // The names in the chapter are now mentions, and stay so while the author goes on writing.
  await openDocument(page, 'Ebb');
  await page.locator('.entity-mention--character::-p-text(the pilot)').wait();
  await enterText(page);
  await page.keyboard.press('Home');
  await page.keyboard.type('So ');
  await press('Go back');
  await page.locator('aside ::-p-aria(Authors[role="button"])').click();
  await press('Add contributor');
  await page.keyboard.type('Jonas Thorn');
  await page.locator('[role="dialog"] label::-p-text(Low Water)').click();
  await press('Save');
  await press('Edit Jonas Thorn');
  await press('Cancel');
  const credits = `SELECT name, title FROM document_authors
    JOIN authors ON authors.id = author_id JOIN documents ON documents.id = document_id`;
  expect(await application.rows(credits)).toEqual([{ name: 'Jonas Thorn', title: 'Low Water' }]);
  // The preview's title page now shows the author.
  await openDocument(page, 'Ebb');
  await page.locator('::-p-aria(Preview[role="tab"])').click();
  await page.waitForSelector('#right-rail-panel-preview .print-title-author::-p-text(Jonas Thorn)');
  await press('Go back');
  const [chapter] = await application.rows(`SELECT content FROM documents WHERE title = 'Ebb'`);
  const content = String(chapter?.content);
  expect(content.replace(/<[^>]*>/g, '')).toBe('So Ysa Marrec left. Nobody saw the pilot go.');
  expect(content.match(/data-entity-mention="true"/g)).toHaveLength(2);

  const folder = temporaryFolder();
  const browser = await page.createCDPSession();
  await browser.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: folder });
  const arrived = async (name: RegExp) => {
    const find = () => readdirSync(folder).find((file) => name.test(file));
    await expect.poll(find).toBeDefined();
    return readFileSync(join(folder, find() ?? ''), 'utf8');
  };
  await page.locator('aside ::-p-aria(Characters[role="button"])').click();
  await press('Export story bible');
  const { version, characters } = JSON.parse(await arrived(/^story-bible-\d{4}-\d\d-\d\d\.json$/));
  expect([version, characters[0].name]).toEqual([1, 'Ysa Marrec']);
  await page.locator('main button::-p-text(Ysa Marrec)').click();
  await press('Export sheet');
  expect(await arrived(/^ysa-marrec-sheet\.html$/)).toContain('<h1>Ysa Marrec</h1>');
  await browser.send('Browser.setDownloadBehavior', { behavior: 'default' });
  removeFolder(folder);

  await page.locator('aside ::-p-aria(Authors[role="button"])').click();
  await press('Edit Jonas Thorn');
  await press('Delete contributor');
  await page.locator('[role="dialog"] [role="status"] button ::-p-text(Delete contributor)').click();
  await says('Author deleted.');
  expect(await application.rows(credits)).toEqual([]);
});
