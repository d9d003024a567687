/*
 * Exports a workspace as a folder of Markdown files and imports that folder as a second workspace.
 * The chapter's text is checked in the exported file and again in the editor after the import.
 * Custom labels kept in the browser's `localStorage` have to make the same journey. Both file
 * dialogs are answered in advance, and the second gets the folder that the first one produced.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { sharedApplication } from './application';
import { removeFolder, temporaryFolder } from './launch';
import { enterText, openDocument } from './writing';

const named = (page: Page, role: string, name: string) =>
  page.locator(`::-p-aria([name="${name}"][role="${role}"])`);
const press = (page: Page, name: string) => named(page, 'button', name).click();
const says = (page: Page, text: string) => page.waitForSelector(`::-p-text(${text})`);

test('a workspace leaves as a folder to read, and comes back as a workspace of its own', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Salt & Tar');
  const { projectId } = await application.makeBook('Ebb');
  // The two labels are stored under different keys: one list is filed by project id inside a
  // shared entry, the other has the database path in its key. An import therefore has to bring
  // them over to the new workspace explicitly.
  await page.evaluate(async (projectId) => {
    const { databasePath } = await window.lorewick.documents.getInitialDocument();
    const eyes = [{ id: 'eyes', label: 'Eyes', appliesTo: 'character' }];
    const saga = [{ id: 'custom:saga', label: 'Saga', description: '' }];
    localStorage.setItem('lorewick-story-bible-custom-field-defs', JSON.stringify({ [projectId]: eyes }));
    localStorage.setItem(`lorewick.customManuscriptKinds.v1:${databasePath}`, JSON.stringify(saga));
  }, projectId);
  await page.reload({ waitUntil: 'load' });
  await openDocument(page, 'Ebb');
  await enterText(page);
  await page.keyboard.type('The tide went out.');

  // Leaves the chapter right after typing: the export has to contain the last words.
  await press(page, 'Show navigation');
  await press(page, 'Settings');
  await named(page, 'tab', 'Backups & Data').click();
  const outside = temporaryFolder();
  application.answerDialogs({ title: 'Export portable copy (Markdown)', answer: [outside] });
  await press(page, 'Export portable copy');
  await says(page, 'Portable copy saved.');
  // The temporary folder starts empty, so its first entry is the export. If there is none, the
  // name is empty and the next check fails.
  const [name = ''] = readdirSync(outside);
  // The "&" has to survive in the folder's name, which ends with a date.
  expect(name).toMatch(/^Salt & Tar - \d{4}-\d\d-\d\d$/);
  const folder = join(outside, name);
  const [project = ''] = readdirSync(join(folder, 'Projects'));
  const chapters = join(folder, 'Projects', project, 'Books/Low Water/Manuscript');
  // Only the end of the file name is compared, so something may stand before the title.
  const [chapter = ''] = readdirSync(chapters).filter((file) => file.endsWith('Ebb.md'));
  // The line breaks on both sides check that the paragraph stands on a line of its own.
  expect(readFileSync(join(chapters, chapter), 'utf8')).toContain('\nThe tide went out.\n');

  application.answerDialogs({ title: 'Import portable copy (Markdown)', answer: [folder] });
  await press(page, 'Import portable copy');
  await says(page, 'Portable copy preview');
  await named(page, 'textbox', 'New workspace name').fill('Another life');
  await press(page, 'Create new workspace');
  await says(page, 'New workspace created. The original remains open.');
  await press(page, 'Open new workspace');
  // The name alone is not enough: the new workspace also has to be the active one before the
  // chapter is opened, as the original has a chapter "Ebb" too.
  await page.waitForFunction(async () => {
    const { recent } = await window.lorewick.workspace.listDirectories();
    return recent.some(({ name, isActive }) => isActive && name === 'Another life');
  });
  // The page has the focus, so that it can be scrolled by keyboard.
  await page.waitForSelector('main:focus');
  await openDocument(page, 'Ebb');
  expect(await page.$eval('.editor-prose', ({ textContent }) => textContent)).toBe('The tide went out.');
  // Asks for the project and database path again, because those of the new workspace are needed. A
  // missing list cannot be spread and makes the test fail here.
  const labels = await page.evaluate(async () => {
    const { project, databasePath } = await window.lorewick.documents.getInitialDocument();
    const read = (key: string) => JSON.parse(localStorage.getItem(key) ?? '{}');
    const fields = read('lorewick-story-bible-custom-field-defs')[project?.id ?? ''];
    const kinds = read(`lorewick.customManuscriptKinds.v1:${databasePath}`);
    return [...fields, ...kinds].map(({ label }: { label: string }) => label);
  });
  expect(labels).toEqual(['Eyes', 'Saga']);
  // The import must only read the folder and leave it in place. The test removes it afterwards.
  expect(existsSync(folder)).toBe(true);
  removeFolder(outside);
});
