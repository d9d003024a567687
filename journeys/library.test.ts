import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ownApplication } from './application';
import { PIXEL, temporaryFolder } from './launch';
import { showsCaret } from './writing';

test('references are written and found, files and images come in, and what was deleted comes back', async () => {
  const { application, host } = await ownApplication();
  const { page } = application;
  // The name must not contain a double quote, because it is put between quotes in the selector.
  const aria = (name: string, role = 'button') => `::-p-aria([name="${name}"][role="${role}"])`;
  const press = (name: string, role?: string) => page.locator(aria(name, role)).click();
  const sees = (text: string) => page.waitForSelector(`::-p-text(${text})`);
  const folder = temporaryFolder();
  mkdirSync(folder, { recursive: true });
  // Returns the path of the written file, so that a call can stand directly in a dialog's answer
  // or in the dragged files.
  const file = (name: string, content: string | Buffer) => {
    writeFileSync(join(folder, name), content);
    return join(folder, name);
  };

  await application.startWorkspace('Library');
  const { projectId } = await application.makeBook('Ebb');
  // These changes bypass the page's own controls, so the reload below is needed before the page is
  // used.
  await page.evaluate(async (projectId) => {
    await window.lorewick.documents.createWorkspaceDocument({ projectId, type: 'research', title: 'Bells' });
    for (const pluginId of ['library', 'reference-library', 'media'])
      await window.lorewick.plugins.setEnabled({ pluginId, enabled: true });
  }, projectId);
  await page.reload({ waitUntil: 'load' });

  // Creates a reference for a book. Its text mentions a chapter.
  await press('Reference Library');
  await press('New Reference');
  await press('Add book');
  await page.locator('label ::-p-text(Low Water)').click();
  await page.keyboard.press('Escape');
  await page.locator('[role="dialog"] .reference-rich-surface').click();
  await page.keyboard.type('The bell of @Eb');
  await page.waitForSelector('[data-entity-mention-menu] ::-p-text(Ebb)');
  await page.keyboard.press('Enter');
  await page.waitForSelector('[data-reference-mention]');
  await page.keyboard.type('rang');
  await press('Save');
  await page.waitForSelector('[role="dialog"]', { hidden: true });
  await page.locator(aria('Search references', 'searchbox')).fill('anchor');
  await sees('No matching references.');
  // The capitals check that case is ignored, and the phrase spans the mention and the plain text
  // after it.
  await page.locator(aria('Search references', 'searchbox')).fill('EBB RANG');
  await page.waitForSelector('[data-reference-id] ::-p-text(The bell of Ebb rang)');

  // With an unsaved change, neither another page opens nor the window closes.
  await page.locator('.reference-rich-surface').click({ offset: { x: 300, y: 60 } });
  await page.keyboard.type(' twice');
  await page.keyboard.type('\n'.repeat(40)); // the end of a long text stays above the bar with "Save"
  await showsCaret(page);
  await press('Media');
  await application.pressClose();
  await press('Continue editing');
  await press('Save');
  await page.waitForSelector('[data-reference-id] ::-p-text(rang twice)');
  await page.locator('[data-reference-mention]').click();
  await page.waitForSelector('.editor-column');
  await press('Go back');
  await page.locator('[data-reference-id]').click();
  await press('Delete reference');
  await application.answerQuestion('Delete');
  await page.waitForSelector('[data-reference-id]', { hidden: true });
  // Counts in the file as well, since an entry gone from the page could still be stored.
  expect(await application.rows('SELECT count(*) AS entries FROM reference_entries')).toEqual([
    { entries: 0 },
  ]);

  await press('Media');
  // The answer has to be in place before the click that opens the file dialog. The image then
  // appears as "Harbour", without its extension.
  application.answerDialogs({ answer: [file('Harbour.png', PIXEL)] });
  await page.locator(`header ${aria('Import images')}`).click();
  await press('Rename Harbour');
  // Keys go to the focused element, so typing waits for the field. "Quay" has to replace "Harbour"
  // and not extend it, as the stored title shows.
  await page.waitForSelector('[role="dialog"] input:focus');
  await page.keyboard.type('Quay');
  await page.keyboard.press('Enter');
  await press('View Quay');
  await page.waitForSelector('[role="dialog"] img');
  await page.keyboard.press('Escape');
  expect(await application.rows('SELECT title FROM media_assets')).toEqual([{ title: 'Quay' }]);
  await press('Delete Quay');
  await application.answerQuestion('Delete');
  await sees('No images yet');

  await press('Library');
  application.answerDialogs({ answer: [file('Tides.txt', 'Low water comes late.')] });
  await press('Import');
  await page.waitForSelector('[aria-pressed="true"] ::-p-text(Low water comes late.)');
  // `toJSON` makes a plain object of the rectangle, which can be returned from the page. Its `x`
  // and `y` are the corner of the heading, where the file is dropped.
  const { x, y } = await page.$eval('main h1', (title) => title.getBoundingClientRect().toJSON());
  const devtools = await page.createCDPSession();
  const data = { items: [], files: [file('Ropes.MD', '# Ropes')], dragOperationsMask: 1 };
  // The order matters: a drop is accepted only after the drag has entered the page and moved over
  // the target.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await devtools.send('Input.dispatchDragEvent', { type, x, y, data });
  await page.locator('main h3::-p-text(Ropes)').click();
  await page.waitForSelector('.editor-column ::-p-text(Ropes)');
  await press('Go back');

  await press('Research');
  await press('Delete Bells');
  await application.answerQuestion('Delete');
  await sees('No research');
  await press('Activity');
  await press('Restore');
  await sees('Document restored.');
  await press('Research');
  await press('Delete Bells');
  await application.answerQuestion('Delete');
  await application.pressClose();
  // A process ended by a signal gives null, so 0 shows that the host finished by itself, even
  // right after a deletion.
  expect(await host.ended).toBe(0);
});
