import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import JSZip from 'jszip';
import { extractText, extractTextItems } from 'unpdf';
import { expect, test } from 'vitest';
import { ownApplication, sharedApplication } from './application';
import { removeFolder, temporaryFolder } from './launch';

test('an author exports a book from its page', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Export');
  await page.evaluate(async () => {
    const { snapshot } = await window.lorewick.workspace.createFirstBook({ title: 'Νερό & Φως' });
    const projectId = snapshot.project?.id ?? '';
    const manuscriptId = snapshot.documents[0]?.id ?? '';
    const { document } = await window.lorewick.documents.createChapter({
      projectId,
      manuscriptId,
      title: 'Ebb',
    });
    await window.lorewick.documents.saveDocument({
      id: document.id,
      content: '<p>Η θάλασσα ήταν ήσυχη.</p>',
    });
  });
  await page.reload({ waitUntil: 'load' });
  const press = (name: string) => page.locator(`::-p-aria(${name}[role="button"])`).click();
  await page.locator('main ::-p-text(Νερό & Φως)').click();
  await press('Export');
  await page.waitForSelector('[role="dialog"]');

  // No answer is set for the file dialog, so it counts as cancelled, and nothing is exported.
  await press('Export Book');
  expect(await page.$('[role="dialog"] :is([role="status"], [role="alert"])')).toBeNull();

  const folder = temporaryFolder();
  for (const [format, name, start] of [
    ['ePUB', 'book.epub', 'PK'],
    ['PDF', 'book.pdf', '%PDF-'],
  ] as const) {
    application.answerDialogs({ title: 'Save exported book', answer: join(folder, 'book') });
    await press(format);
    await press('Export Book');
    await page.waitForSelector(`[role="dialog"] [role="status"]::-p-text(${name})`);
    expect(readFileSync(join(folder, name), 'latin1').startsWith(start)).toBe(true);
  }
  const { text } = await extractText(new Uint8Array(readFileSync(join(folder, 'book.pdf'))));
  const numbers = text.map((page) => page.match(/^\d+$/m)?.[0]);
  expect(numbers).toEqual([undefined, undefined, '3', '4']); // title page and blank page show no page number

  application.answerDialogs({ title: 'Save exported book', answer: join(folder, 'book.epub/no folder') });
  await press('Markdown (.md)');
  await press('Export Book');
  await page.waitForSelector('[role="dialog"] [role="alert"]');
  await press('Close');
  removeFolder(folder);
});

test('a verse below a full-page image is printed there, not beside it, and needs no other page', async () => {
  const application = await sharedApplication();
  await application.startWorkspace('Picture book');
  const book = await application.makeBook('Ducks');
  const folder = temporaryFolder();
  await application.page.evaluate(
    async (input) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 500 });
      await window.lorewick.documents.createBookSection({
        ...input,
        sectionKind: 'full_page_image',
        content:
          `<figure class="author-image-block author-image-block--full"><img src="${canvas.toDataURL()}"></figure>` +
          '<p>Quack, says the duck.<br>Quack.<br>Quack.<br>Quack.</p><p></p>',
      });
      await window.lorewick.export.book(input);
    },
    { ...book, format: 'pdf', outputPath: join(folder, 'book.pdf') } as const,
  );
  const { items } = await extractTextItems(new Uint8Array(readFileSync(join(folder, 'book.pdf'))));
  const verse = items.flat().find(({ str }) => str.startsWith('Quack'));
  expect(verse?.x).toBeLessThan(200); // the page is 432 points wide, and the text in its middle
  expect(items).toHaveLength(5); // title, its empty back, image, contents, chapter
  removeFolder(folder);
});

test('a page break within a chapter begins a page on e-readers, which lay a text out in columns', async () => {
  const application = await sharedApplication();
  await application.startWorkspace('Poems');
  const book = await application.makeBook();
  const folder = temporaryFolder();
  const outputPath = join(folder, 'book.epub');
  await application.page.evaluate(
    async (input) => {
      const pageBreak = '<div data-page-break="true"></div>';
      const content = `<p>Ebb</p>${pageBreak}<p>Flood</p>${pageBreak}<p></p>`; // the last one needs no page
      await window.lorewick.documents.createBookSection({ ...input, sectionKind: 'prologue', content });
      await window.lorewick.export.book(input);
    },
    { ...book, format: 'epub', outputPath } as const,
  );
  const zip = await JSZip.loadAsync(readFileSync(outputPath));
  const read = (name: string) => zip.file(`OEBPS/${name}`)?.async('text') ?? '';
  const columns = await application.page.evaluate(
    async (page, css) => {
      const reader = document.createElement('div');
      reader.style.cssText =
        'position: fixed; width: 300px; height: 400px; columns: 300px; column-fill: auto';
      const root = reader.attachShadow({ mode: 'open' });
      root.adoptedStyleSheets = [await new CSSStyleSheet().replace(css)];
      root.append(...new DOMParser().parseFromString(page, 'application/xhtml+xml').body.children);
      document.body.append(reader);
      const lefts = [...root.querySelectorAll('p')].map((line) => line.getBoundingClientRect().left);
      reader.remove();
      return new Set(lefts).size;
    },
    await read('publication-1.xhtml'),
    await read('styles.css'),
  );
  expect(columns).toBe(2);
  removeFolder(folder);
});

test('the window asks before it ends an export, and nothing of it stays behind', async () => {
  const printers = temporaryFolder();
  const { application, host } = await ownApplication({ TMPDIR: printers });
  const { page } = application;
  await application.startWorkspace('Long');
  const { projectId, manuscriptId } = await application.makeBook('Ebb');
  const folder = temporaryFolder();
  const printing = () => readdirSync(printers).filter((name) => name.startsWith('lorewick-print-'));
  await page.evaluate(
    async (input) => {
      const { documents } = await window.lorewick.documents.getInitialDocument();
      const id = documents.find(({ type }) => type === 'chapter')?.id ?? '';
      await window.lorewick.documents.saveDocument({
        id,
        content: '<p>The tide went out.</p>'.repeat(40_000),
      });
      window.lorewick.export.book(input).catch(() => {});
    },
    { projectId, manuscriptId, format: 'pdf', outputPath: join(folder, 'book.pdf') } as const,
  );
  await expect.poll(printing).toHaveLength(1);
  await application.pressClose(); // asks about the running export; no answer means "Keep open"
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(printing()).toHaveLength(1);
  application.answerDialogs({ title: 'The Lorewick', answer: 1 });
  await application.pressClose();
  expect(await host.ended).toBe(0);
  expect([printing(), readdirSync(folder)]).toEqual([[], []]);
  for (const made of [printers, folder]) removeFolder(made);
});
