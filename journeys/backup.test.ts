/*
 * Takes libraries through backup and restore, and reads the database files directly to see what
 * each one holds. The first test sends a backup out of the workspace and back in, and also covers
 * settings that live in local storage. The second reloads the window in the middle of a restore.
 * The third damages the library between two starts on the same data folder, so the second start
 * has to come up without it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ownApplication, sharedApplication } from './application';
import { readDatabase, removeFolder, temporaryFolder } from './launch';
import { enterText, openDocument, pressWithCtrl } from './writing';

const FIELDS = 'lorewick-story-bible-custom-field-defs';

test('a backup has the letters just typed, travels through a file, and brings everything back', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Backups');
  const { projectId } = await application.makeBook('Ebb');
  await page.evaluate(
    (fields, projectId) => {
      const eyes = [{ id: 'eyes', label: 'Eyes', appliesTo: 'character' }];
      // These definitions are kept in local storage by project id, not in the database. The backup
      // has to carry them separately.
      localStorage.setItem(fields, JSON.stringify({ [projectId]: eyes }));
    },
    FIELDS,
    projectId,
  );
  await page.reload({ waitUntil: 'load' });
  await openDocument(page, 'Ebb');
  await enterText(page);
  await page.keyboard.type('The tide went out.');

  // Makes a backup before autosave has run: it has to contain the sentence that was just typed.
  const { backup } = await page.evaluate(() => window.lorewick.workspace.createBackup());
  // Reads the file at the given path, whether or not it is the open library. The same query
  // therefore serves for the backup, the restored library and the snapshot.
  const chapter = (database: string) =>
    readDatabase(database, "SELECT content FROM documents WHERE title = 'Ebb'")[0]?.content;
  expect(chapter(join(backup.path, 'lorewick.db'))).toBe('<p>The tide went out.</p>');

  const outside = temporaryFolder();
  application.answerDialogs({ title: 'Export backup to folder', answer: [outside] });
  const { exportedPath } = await page.evaluate(
    (backupPath) => window.lorewick.workspace.exportBackup({ backupPath }),
    backup.path,
  );
  expect(exportedPath).toBe(join(outside, backup.filename));
  // With the original deleted, the restore further down can only get its text from the exported
  // folder.
  const left = await page.evaluate(
    (backupPath) => window.lorewick.workspace.deleteBackup({ backupPath }),
    backup.path,
  );
  expect(left.backups).toEqual([]);

  // Replaces the text and the settings, which the restore has to bring back.
  await enterText(page);
  await pressWithCtrl(page, 'a');
  await page.keyboard.type('Nothing.');
  // An empty object replaces the definitions. If the restore left local storage alone, the
  // comparison at the end would find no "Eyes".
  await page.evaluate((fields) => localStorage.setItem(fields, '{}'), FIELDS);

  application.answerDialogs({ title: 'Restore workspace backup', answer: [exportedPath] });
  const imported = await page.evaluate(() => window.lorewick.workspace.importBackup());
  // The imported copy gets a name of its own, so it isn't mistaken for a backup that was made
  // here.
  expect(imported.backup?.filename).toMatch(/^imported-.*\.lorewick-backup$/);
  // The page reports that something has changed during the backup, so the backup fails.
  await page.evaluate('__lorewickNativeBackup.confirm = () => false');
  await expect(page.evaluate(() => window.lorewick.workspace.createBackup())).rejects.toThrow(
    'NATIVE_BACKUP_PREPARATION',
  );
  // Unlike a backup, a restore succeeds even if the page reports a change: the page must not keep the old library.
  const restored = await page.evaluate(
    (backupPath) => window.lorewick.workspace.restoreBackup({ backupPath }),
    imported.backup?.path ?? '',
  );
  // The result is either a restored library or a report of what was lost. This check also tells
  // the compiler that the fields used below exist.
  if ('lost' in restored) throw new Error('The backup is damaged.');
  expect(restored.documents.map(({ title }) => title)).toContain('Ebb');
  expect(chapter(restored.databasePath)).toBe('<p>The tide went out.</p>');
  // The text that the restore replaced isn't gone: it is in a snapshot taken just before,
  // including the word that was typed last.
  expect(chapter(join(restored.preRestoreSnapshotPath, 'lorewick.db'))).toBe('<p>Nothing.</p>');
  await page.reload({ waitUntil: 'load' });
  await openDocument(page, 'Ebb');
  const fields = await page.evaluate((key) => JSON.parse(localStorage.getItem(key) ?? '{}'), FIELDS);
  expect(fields[projectId]).toMatchObject([{ label: 'Eyes' }]);
  removeFolder(outside);
});

test('a window that is reloaded during a restore shows the restored text', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Impatient');
  await application.makeBook('Ebb');
  await page.reload({ waitUntil: 'load' });
  await openDocument(page, 'Ebb');
  const { backup } = await page.evaluate(() => window.lorewick.workspace.createBackup());
  await enterText(page);
  await page.keyboard.type('Nothing.');
  await page.evaluate((backupPath) => {
    document.title = 'Old page';
    // The result isn't awaited, because the reload takes the page away before the call has to
    // answer.
    void window.lorewick.workspace.restoreBackup({ backupPath });
    // The delay lets this call return to the test first. A reload at once could end the evaluation
    // with an error.
    setTimeout(() => location.reload(), 100);
  }, backup.path);
  // The old page is complete too, so its changed title is what tells it from the new one.
  await page.waitForFunction(() => document.readyState === 'complete' && document.title !== 'Old page');
  await openDocument(page, 'Ebb');
  // The backup was made before anything was typed, so the restored chapter is empty and "Nothing."
  // must not come back.
  expect(await page.$eval('.editor-prose', ({ textContent }) => textContent)).toBe('');
});

test('a library that no longer opens is restored from the recovery page', async () => {
  // Both starts use this folder. The second one finds the library and the backup that the first
  // one left.
  const dataFolder = temporaryFolder();
  const environment = { LOREWICK_USER_DATA_PATH: dataFolder };
  const library = join(dataFolder, 'workspaces/default');
  const first = await ownApplication(environment);
  await first.application.page.evaluate(async () => {
    await window.lorewick.workspace.createFirstBook({ title: 'Low Water' });
    await window.lorewick.workspace.markOnboardingComplete();
  });
  await first.application.page.reload({ waitUntil: 'load' });
  await first.application.page.waitForSelector('header input');
  await first.application.page.evaluate(() => window.lorewick.workspace.createBackup());
  await first.application.pressClose();
  // The application must have ended before its database is overwritten, or it could still write to
  // the file.
  expect(await first.host.ended).toBe(0);
  // The file still exists and has a plausible size, but it doesn't begin with the header of an
  // SQLite database, so it can't be opened.
  writeFileSync(join(library, 'lorewick.db'), 'x'.repeat(9000));

  const { application, host } = await ownApplication(environment);
  await application.page.locator('::-p-text(Restore latest backup)').click();
  await application.page.waitForSelector('header input');
  const { workspacePath, documents } = await application.page.evaluate(() =>
    window.lorewick.documents.getInitialDocument(),
  );
  // The library is restored in its old place, not in a new folder beside it.
  expect(workspacePath).toBe(library);
  expect(documents).toContainEqual(expect.objectContaining({ title: 'Low Water' }));
  await application.pressClose();
  expect(await host.ended).toBe(0);
  removeFolder(dataFolder);
});
