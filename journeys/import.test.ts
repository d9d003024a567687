import { copyFileSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { sharedApplication } from './application';
import { removeFolder, temporaryFolder } from './launch';

test('an author looks at a manuscript before it goes into the book', async () => {
  const application = await sharedApplication();
  const { page } = application;
  const folder = temporaryFolder();
  const manuscript = join(folder, 'saltmarrow.docx');
  const damaged = join(folder, 'damaged.docx');
  copyFileSync(join(import.meta.dirname, '../host/import/fixtures/saltmarrow.docx'), manuscript);
  writeFileSync(damaged, readFileSync(manuscript).subarray(0, 3000));

  await application.startWorkspace('Import');
  await page.evaluate(async () => {
    const { snapshot } = await window.lorewick.workspace.createFirstBook({ title: 'Saltmarrow' });
    await window.lorewick.documents.createChapter({
      projectId: snapshot.project?.id ?? '',
      manuscriptId: snapshot.documents[0]?.id ?? '',
      title: 'Already here',
    });
  });
  await page.reload({ waitUntil: 'load' });
  const press = (name: string) => page.locator(`::-p-aria(${name}[role="button"])`).click();
  const stored = () =>
    application.rows(
      `SELECT title, type FROM documents WHERE type <> 'manuscript' ORDER BY parent_id IS NOT
         (SELECT id FROM documents WHERE type = 'manuscript'), sort_order`,
    );
  const old = { title: 'Already here', type: 'chapter' };
  await page.locator('main ::-p-text(Saltmarrow)').click();
  await press('Import');

  application.answerDialogs({ title: 'Import manuscript', answer: damaged });
  await press('Choose DOCX');
  await page.waitForSelector('[role="dialog"] [role="alert"]::-p-text(This DOCX could not be read.)');

  application.answerDialogs({ title: 'Import manuscript', answer: manuscript });
  await press('Choose DOCX');
  await page.waitForSelector('[role="dialog"] ::-p-text(1 Parts · 3 Chapters · 1 matter sections)');
  await page.waitForSelector('[role="dialog"] ::-p-text(Embedded images are not imported.)');
  expect(await stored()).toEqual([old]);

  await press('Import into Book');
  await page.waitForFunction(() => !document.querySelector('[role="dialog"]'));
  await page.waitForSelector('main ::-p-text(Chapter 2: Rope)');
  expect(await stored()).toEqual([
    old,
    { title: 'Opening', type: 'chapter' },
    { title: 'Part One — The Fen', type: 'part' },
    { title: 'Epilogue', type: 'section' },
    { title: 'Chapter 1: The Surveyor', type: 'chapter' },
    { title: 'Chapter 2: Rope', type: 'chapter' },
  ]);
  removeFolder(folder);
});

test('a preview is good for one import into its own book, until the workspace is left', async () => {
  const application = await sharedApplication();
  const { page } = application;
  const folder = temporaryFolder();
  const manuscript = join(folder, 'ebb.md');
  writeFileSync(manuscript, '# Chapter 1\n\nThe tide went out.\n');
  await application.startWorkspace('Previews');
  const chosen = { title: 'Import manuscript', answer: manuscript };
  application.answerDialogs(chosen, chosen, chosen);
  const answers = await page.evaluate(async () => {
    const { documents, workspace } = window.lorewick;
    const { snapshot } = await workspace.createFirstBook({ title: 'Ebb' });
    const book = { projectId: snapshot.project?.id ?? '', manuscriptId: snapshot.documents[0]?.id ?? '' };
    const analyze = async (format: 'md' | 'docx') =>
      (await documents.analyzeBookManuscript({ ...book, format }))?.analysisId ?? '';
    const confirm = (analysisId: string, change: object = {}) =>
      documents.confirmBookManuscriptImport({ ...book, analysisId, mode: 'detected', ...change }).then(
        (all) => `${all.length} documents`,
        ({ message }: Error) => message,
      );

    const first = await analyze('md');
    const second = await analyze('md');
    return [
      await analyze('docx').catch(({ message }: Error) => message),
      await confirm(first, { manuscriptId: 'another' }),
      await confirm(first, { mode: 'all' }),
      await confirm(first),
      await confirm(first),
      await workspace.create({ name: 'Elsewhere' }).then(() => confirm(second)),
    ];
  });
  const expired = 'This import preview expired. Choose the file again.';
  expect(answers.map((answer) => answer.replace(/^.*Error: /, ''))).toEqual([
    'Choose the selected file format.',
    expired,
    'Invalid import mode.',
    '2 documents',
    expired,
    expired,
  ]);
  removeFolder(folder);
});
