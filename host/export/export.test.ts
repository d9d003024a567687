import { mkdir, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { JSDOM } from 'jsdom';
import JSZip from 'jszip';
import sharp from 'sharp';
import { expect, vi } from 'vitest';
import type { ExportBookInput, ExportFormat } from '../../shared/records';
import { toAuthorMediaUrl } from '../../shared/text/authorImage';
import { treatAsDrive } from '../database/file/testDisk';
import { test as workspaceTest } from '../database/testWorkspace';
import type { Shell } from '../shell';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';
import { exportBook } from './service';
import { addBook, richBook } from './testBook';
import { writeBook } from './writeBook';

/** PNG files, whatever their extension. `picture` lies in a folder whose name must be escaped in HTML. */
const test = workspaceTest.extend<{ picture: string; cover: string }>({
  picture: async ({ ws }, use) => use(await paint(join(ws.workspacePath, 'Tom & Ann'), 'quay.jpg')),
  cover: async ({ ws }, use) => use(await paint(ws.workspacePath, 'cover.png')),
});

async function paint(folder: string, name: string): Promise<string> {
  await mkdir(folder, { recursive: true });
  const image = sharp({ create: { width: 9, height: 6, channels: 3, background: 'teal' } });
  await writeFile(join(folder, name), await image.png().toBuffer());
  return join(folder, name);
}

const printToPdf = vi.fn<Shell['printToPdf']>(async () => Buffer.from('%PDF'));

const request = (ws: LorewickDatabase, input: Partial<ExportBookInput>) => {
  const whole = {
    projectId: 'project',
    manuscriptId: 'book',
    author: ' Ελένη ',
    ...input,
  } as ExportBookInput;
  return exportBook(ws, whole, printToPdf, writeBook);
};
const exported = async (ws: LorewickDatabase, input: Partial<ExportBookInput>): Promise<Buffer> =>
  readFile((await request(ws, input)).outputPath);

async function unzip(bytes: Buffer) {
  const zip = await JSZip.loadAsync(bytes);
  return {
    names: Object.keys(zip.files),
    text: async (path: string) => (await zip.file(path)?.async('text')) ?? '',
  };
}

/** Throws if an e-reader would show an error instead of the chapter. */
const parseXml = (xml: string) => new JSDOM(xml, { contentType: 'application/xhtml+xml' }).window.document;
const texts = (page: Document, selector: string) =>
  [...page.querySelectorAll(selector)].map(({ textContent }) => textContent);

test('an ePUB holds well-formed pages and each picture once', async ({ ws, picture, cover }) => {
  addBook(ws, richBook(picture, cover));
  const { names, text } = await unzip(await exported(ws, { format: 'epub' }));
  expect(names).toEqual([
    'mimetype',
    'META-INF/container.xml',
    ...['content.opf', 'nav.xhtml', 'styles.css', 'images/cover.png', 'title.xhtml'].map(
      (name) => `OEBPS/${name}`,
    ),
    ...[1, 2, 3, 4, 5].map((number) => `OEBPS/publication-${number}.xhtml`),
    'OEBPS/images/inline-1.png',
    'OEBPS/cover.xhtml',
  ]);
  for (const name of names.filter((path) => /\.(xhtml|opf|xml)$/.test(path))) parseXml(await text(name));
  const navigation = parseXml(await text('OEBPS/nav.xhtml'));
  expect(texts(navigation, 'li')).toEqual(['Dedication', 'Μέρος Α΄', 'Το πρώτο', 'Chapter', 'About']);
  const part = parseXml(await text('OEBPS/publication-2.xhtml'));
  expect(texts(part, '.part-label, h1')).toEqual(['Μέρος Α΄', 'Η ακτή']);
  expect(part.querySelector('.part-description img')?.getAttribute('src')).toBe('images/inline-1.png');
});

test('an ePUB without any title still has one', async ({ ws }) => {
  const chapter = { type: 'chapter', title: '', content: '<p>x</p>' };
  addBook(ws, { type: 'manuscript', title: ' ', children: [chapter] });
  const { outputPath } = await request(ws, { format: 'epub', manuscriptLabel: 'Book', author: ' ' });
  expect(outputPath).toBe(join(ws.workspacePath, 'exports/export.epub'));
  const { text } = await unzip(await readFile(outputPath));
  const metadata = parseXml(await text('OEBPS/content.opf'));
  expect(texts(metadata, 'metadata [id]').slice(1)).toEqual(['Book']);
});

test('photos stand upright in an ePUB, however the camera was held', async ({ ws }) => {
  const photo = join(ws.workspacePath, 'photo.jpg');
  const image = sharp({ create: { width: 9, height: 6, channels: 3, background: 'teal' } });
  await writeFile(photo, await image.jpeg().withMetadata({ orientation: 6 }).toBuffer());
  addBook(ws, {
    type: 'manuscript',
    title: 'x',
    cover_image_path: photo,
    content: `<p>a</p><img src="${photo}">`,
  });
  const zip = await JSZip.loadAsync(await exported(ws, { format: 'epub' }));
  for (const name of ['cover', 'inline-1']) {
    const packed = await zip.file(`OEBPS/images/${name}.jpg`)?.async('nodebuffer');
    const { format, width, height, orientation = 1 } = await sharp(packed).metadata();
    expect([name, format, width, height, orientation]).toEqual([name, 'jpeg', 6, 9, 1]);
  }
});

test('an ePUB keeps the empty lines between scenes on e-readers that ignore most styles', async ({ ws }) => {
  addBook(ws, { type: 'manuscript', title: 'x', content: '<p>a</p><p></p><p>b</p><p></p>' });
  const { text } = await unzip(await exported(ws, { format: 'epub' }));
  const page = parseXml(await text('OEBPS/publication-1.xhtml'));
  expect(texts(page, 'p')).toEqual(['a', '\u00a0', 'b']);
});

test('an HTML page needs nothing beside it', async ({ ws, picture, cover }) => {
  addBook(ws, richBook(picture, cover));
  const { document } = new JSDOM(await exported(ws, { format: 'html' })).window;
  const sources = [...document.images].map(({ src }) => src.slice(0, 22));
  expect(sources).toEqual(Array(3).fill('data:image/png;base64,'));
  expect(document.title).toBe('Νερό & Φως');
  const links = [...document.querySelectorAll('a.print-toc-title')];
  for (const link of links) expect(document.querySelector(link.getAttribute('href') ?? '')).not.toBeNull();
  expect(texts(document, '.preview-dropcap')[0]).toBe('Η θάλασσα\u00a0ήταν ήσυχη  και κρύα σαν γυαλί.');
});

test('a book set in the font that comes with the application brings it along', async ({ ws }) => {
  const settings = JSON.stringify({ fontFamily: 'literata' });
  addBook(ws, { type: 'manuscript', title: 'x', content: '<p>x</p>', layout_settings: settings });
  const html = (await exported(ws, { format: 'html' })).toString();
  expect(html.match(/src:url\(data:font\/woff2;base64,\w/g)).toHaveLength(15);
});

test('a PDF is printed on the chosen paper, and not without its pictures', async ({ ws, picture, cover }) => {
  addBook(ws, richBook(picture, cover));
  const { message, outputPath } = await request(ws, { format: 'pdf', presetKey: 'print-5x8' });
  expect(message).toBe('PDF saved (Print (5×8")).');
  const [html = '', options] = printToPdf.mock.lastCall ?? [];
  expect(options?.pageSize).toEqual({ width: 5, height: 8 });
  expect(html).toContain(`src="${toAuthorMediaUrl(picture)}"`);
  expect(await options?.media?.(toAuthorMediaUrl(picture))).toMatchObject({ type: 'image/png' });

  printToPdf.mockImplementationOnce(async (_, { media }) => {
    await rm(picture);
    await media?.(toAuthorMediaUrl(picture));
    return Buffer.from('half');
  });
  await expect(request(ws, { format: 'pdf' })).rejects.toThrow('missing or unreadable: quay.jpg');
  expect(await readFile(outputPath, 'utf8')).toBe('%PDF');
});

test('a Word document keeps lists, lines and pictures', async ({ ws, picture, cover }) => {
  addBook(ws, richBook(picture, cover));
  const { names, text } = await unzip(await exported(ws, { format: 'docx' }));
  expect(names.filter((name) => name.endsWith('.png')).length).toBeGreaterThan(0);
  const document = parseXml(await text('word/document.xml'));
  const paragraphs = [...document.getElementsByTagName('w:p')].map((paragraph) => {
    const number = paragraph.getElementsByTagName('w:numId')[0]?.getAttribute('w:val');
    const parts = [...paragraph.querySelectorAll('*')].map(({ nodeName, textContent }) => {
      if (nodeName === 'w:t') return textContent;
      return { 'w:br': '/', 'w:drawing': '[picture]' }[nodeName] ?? '';
    });
    return (number ? `#${number} ` : '') + parts.join('');
  });
  expect(paragraphs).toEqual([
    ...['[picture]', '', 'Νερό & Φως', 'Ένα <μυθιστόρημα>', 'Ελένη', 'Στη Μαρία'],
    ...['Μέρος Α΄', 'Η ακτή', 'Where the tide turns.', '[picture]'],
    ...[
      'Το πρώτο',
      'Η θάλασσα\u00a0ήταν ήσυχη  και κρύα σαν γυαλί.',
      '1984. It was cold./- No, he said.',
      '· · ·',
    ],
    ...[
      '[picture]',
      '…the end./Next morning…',
      '#2 one',
      '#3 inner',
      'below',
      '#2 two/more/c/d',
      'a////b',
      'A name, a link.',
    ],
    ...[' ', '#4 three', 'a', 'b', 'About', ''],
  ]);
});

test.for([
  [
    'what an author wrote into a scene break',
    '<p data-scene-break="true"><em>Later,</em><br>in Oslo</p>',
    '_Later,_/in Oslo',
  ],
  [
    'the stanzas of a quoted poem',
    '<blockquote><p>The sea<br>is wide.</p><p>The quay</p></blockquote>',
    '_The sea_/_is wide._//_The quay_',
  ],
  [
    'the empty lines of a quotation',
    '<blockquote><p>The sea</p><p>is wide.</p><p></p><p>The quay</p><p></p></blockquote>',
    '_The sea_/_is wide._//_The quay_',
  ],
  [
    'the separator within a quotation',
    '<blockquote><p>Dear Ann,</p><hr><p>Yours</p></blockquote>',
    '_Dear Ann,_/_* * *_/_Yours_',
  ],
  [
    'the numbers of a list within a quotation',
    '<blockquote><p>Rules:</p><ol start="4"><li><p>Run.</p></li><li><p>Hide.</p></li></ol></blockquote>',
    '_Rules:_/_4. __Run._/_5. __Hide._',
  ],
])('a Word document keeps %s', async ([, content = '', written], { ws }) => {
  addBook(ws, { type: 'manuscript', title: 'x', content });
  const { text } = await unzip(await exported(ws, { format: 'docx' }));
  const paragraph = [...parseXml(await text('word/document.xml')).getElementsByTagName('w:p')].at(-1);
  const runs = [...(paragraph?.getElementsByTagName('w:r') ?? [])].map((run) => {
    const breaks = run.getElementsByTagName('w:br').length;
    if (breaks > 0) return '/'.repeat(breaks);
    return run.getElementsByTagName('w:i').length > 0 ? `_${run.textContent}_` : run.textContent;
  });
  expect(runs.join('')).toBe(written);
});

test('a book is exported to a drive, and not only to a folder on it', async ({ ws }) => {
  addBook(ws, { type: 'manuscript', title: 'x', content: '<p>The sea</p>' });
  treatAsDrive(ws.workspacePath);
  const outputPath = join(ws.workspacePath, 'x.md');
  expect(String(await exported(ws, { format: 'markdown', outputPath }))).toContain('The sea');
});

test('a file that its author has edited since the last export is not replaced unasked', async ({ ws }) => {
  addBook(ws, { type: 'manuscript', title: 'x', content: '<p>The sea</p>' });
  const { outputPath, checksum } = await request(ws, { format: 'docx' });
  const again = () => request(ws, { format: 'docx', outputPath, replaces: checksum });
  await again();
  await writeFile(outputPath, 'edited');
  await expect(again()).rejects.toThrow('This file was changed after its export.');
  expect(await readFile(outputPath, 'utf8')).toBe('edited');
  await request(ws, { format: 'docx', outputPath });
  expect(await readFile(outputPath, 'latin1')).toMatch(/^PK/);
});

const FORMATS: ExportFormat[] = ['markdown', 'docx', 'html', 'pdf', 'epub'];

test.for(FORMATS)(
  'a failed export as %s says why, and leaves the older file as it was',
  async (format, { ws, picture, cover }) => {
    addBook(ws, richBook(picture, cover));
    const outputPath = join(ws.workspacePath, `${'Νερό'.repeat(30)}.${format}`);
    const { outputPath: written } = await request(ws, { format, outputPath });
    await writeFile(written, 'old');
    await rm(picture);
    const before = await readdir(ws.workspacePath);
    await expect(request(ws, { format, outputPath })).rejects.toThrow(
      /^An image used by this book is missing.*: quay.jpg \(Μέρος Α΄\)$/,
    );
    if (format !== 'markdown') {
      await writeFile(cover, 'no picture');
      await expect(request(ws, { format, outputPath })).rejects.toThrow(
        'The assigned book cover is not a readable image.',
      );
    }
    expect(await readdir(ws.workspacePath)).toEqual(before);
    expect(await readFile(written, 'utf8')).toBe('old');
  },
);

test.for(FORMATS)('no file but a picture of the workspace gets into a book as %s', async (format, { ws }) => {
  const outside = await paint(`${ws.workspacePath}-outside`, 'private.png');
  const notes = join(ws.workspacePath, 'notes.png');
  await writeFile(notes, 'no picture');
  await symlink(outside, join(ws.workspacePath, 'link.png'));
  addBook(ws, { type: 'manuscript', title: 'x', children: [{ type: 'chapter', title: 'x' }] });
  for (const path of [outside, notes, join(ws.workspacePath, 'link.png')]) {
    const content = `<figure data-author-image=""><img src="${toAuthorMediaUrl(path)}"></figure>`;
    ws.database.run(`UPDATE documents SET content = :content WHERE type = 'chapter'`, {
      ':content': content,
    });
    await expect(request(ws, { format })).rejects.toThrow(`: ${basename(path)}`);
  }
  if (format !== 'markdown') {
    ws.database.run(`UPDATE documents SET content = '<p>x</p>', cover_image_path = :path`, {
      ':path': outside,
    });
    await expect(request(ws, { format })).rejects.toThrow('The assigned book cover is missing');
  }
  await rm(dirname(outside), { recursive: true });
});

test('only a book of the open project with something in it is exported', async ({ ws }) => {
  addBook(ws, { type: 'manuscript', title: 'Empty', content: '<p></p>' });
  const tries: [Partial<ExportBookInput>, string][] = [
    [{}, 'Nothing to export for this manuscript.'],
    [{ manuscriptId: 'other' }, 'Manuscript not found.'],
    [{ projectId: 'other' }, 'The selected manuscript does not belong to this project.'],
  ];
  for (const [input, message] of tries)
    await expect(request(ws, { format: 'markdown', ...input })).rejects.toThrow(message);
});
