/*
 * Tests the import of an Atticus backup from the JSON file to the rows, cover files and backup
 * copies that it leaves in the workspace. A local HTTP server plays the host of the cover images,
 * and `library` builds a backup full of odd cases whose links point to it, so the server has to
 * listen before a test calls `library`. Most tests first write an old book, then check whether it
 * was replaced, kept or brought back. The last table needs no workspace and checks how single
 * content nodes become HTML.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test as plainTest } from 'vitest';
import { openAgain, tamper, test } from '../database/testWorkspace';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';
import { atticusNodeToHtml } from './atticusHtml';
import { readNodes } from './atticusRead';

/**
 * Served as the cover, and later compared byte by byte with the file that the import saved.
 */
const PICTURE = Buffer.from('89504e470d0a1a0a', 'hex');
let server: Server;
let address: string;
beforeAll(async () => {
  // Covers a redirect, a picture, a web page in place of a picture, and a 404. The 404 carries the
  // picture as its body, so an import that ignored the status would save it.
  server = createServer(({ url }, answer) => {
    if (url === '/moved') answer.writeHead(302, { location: 'cover.jpg' }).end();
    else if (url === '/cover.jpg') answer.end(PICTURE);
    else if (url === '/page.png') answer.end('<h1>Log in</h1>');
    else answer.writeHead(404).end(PICTURE);
  });
  // Port 0 lets the system pick a free one, so the address is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => void server.close());

const text = (...texts: string[]) => texts.map((one) => ({ type: 'p', children: [{ text: one }] }));
/**
 * The id doubles as the title, so the expected rows can be read against the ids below. The text
 * makes each word count 2.
 */
const chapter = (_id: string, type: string, parentChapterId?: string) => ({
  _id,
  title: _id,
  type,
  parentChapterId,
  children: text('Two words'),
});

/**
 * A function, because `address` is still unset when the file loads. The first book has an unknown
 * and a repeated front matter id, a section that no id lists, a chapter placed before its part,
 * and a scene inside a chapter.
 */
const library = () => [
  {
    _id: 'b',
    title: ' Saltmarrow ',
    subtitle: 'A <fen> story',
    author: ['Ada Quill'],
    coverImageUrl: `${address}/moved`,
    createdAt: '2024-01-02T03:04:05.000Z',
    frontMatter: [chapter('Legal', 'copyrights'), chapter('Unlisted', 'toc')],
    frontMatterIds: ['Legal', 'gone', 'Legal'],
    chapters: [
      chapter('Early', 'chapter', 'North'),
      chapter('North', 'part', 'b'),
      chapter('Ebb', 'chapter', 'North'),
      chapter('Quay', 'scene', 'Ebb'),
    ],
  },
  { title: '', chapters: [], coverImageUrl: `${address}/page.png` },
  { title: 'Lost', chapters: [], coverImageUrl: `${address}/gone.png` },
];

/**
 * Text is written as it is, so that a file that is not JSON can be tested too.
 */
const write = (ws: LorewickDatabase, content: unknown) => {
  const path = join(ws.workspacePath, 'atticus.json');
  writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content));
  return path;
};
const titles = (ws: LorewickDatabase) =>
  ws.database.rows('SELECT title FROM documents ORDER BY rowid').map(({ title }) => title);
/**
 * Finds the copies of the library by the name that the import gives them.
 */
const copies = (ws: LorewickDatabase) =>
  readdirSync(join(ws.workspacePath, 'backups')).filter((name) => name.startsWith('pre-atticus-import-'));

async function writeOldBook(ws: LorewickDatabase) {
  const project = await ws.createProject({ name: 'Old' });
  await ws.createManuscript({ projectId: project.snapshot.project?.id ?? '', title: 'Old book' });
}

test('the books of a backup take the place of the library, and the library can come back', async ({ ws }) => {
  await writeOldBook(ws);
  const summary = await ws.importAtticusBackup(write(ws, library()));
  // The 8 documents are 3 books and 5 parts of the first one. The two warnings stand for the web
  // page and the 404: a failed cover does not stop the import, and an empty title is reported as
  // "Untitled Book".
  expect(summary).toMatchObject({
    projectName: 'Ada Quill',
    manuscriptCount: 3,
    documentCount: 8,
    coverWarnings: ['Could not download cover for "Untitled Book".', 'Could not download cover for "Lost".'],
  });
  // The join keeps documents that have a parent, so the three books themselves drop out and 5 rows
  // remain.
  const rows = ws.database.rows(
    `SELECT d.title, d.type, d.section_kind AS section, p.title AS place, d.sort_order AS at, d.word_count AS words
     FROM documents d JOIN documents p ON p.id = d.parent_id ORDER BY d.sort_order`,
  );
  const common = { section: null, words: 2 };
  // "Legal" comes once although it is listed twice, and "Unlisted" not at all. "Early" names a
  // part that comes after it and so lands directly in the book, while the scene "Quay" becomes a
  // chapter in the part of its parent chapter. The order runs from 0 to 4 through the whole book,
  // not anew in each part.
  expect(rows).toEqual([
    { ...common, title: 'Legal', type: 'section', section: 'copyright', place: 'Saltmarrow', at: 0 },
    { ...common, title: 'Early', type: 'chapter', place: 'Saltmarrow', at: 1 },
    { ...common, title: 'North', type: 'part', place: 'Saltmarrow', at: 2 },
    { ...common, title: 'Ebb', type: 'chapter', place: 'North', at: 3 },
    { ...common, title: 'Quay', type: 'chapter', place: 'North', at: 4 },
  ]);
  const [book] = ws.database.rows("SELECT * FROM documents WHERE title = 'Saltmarrow'");
  // The subtitle becomes the content of the book, with its angle brackets escaped, and the
  // creation time of the backup becomes the time of the last update.
  expect(book).toMatchObject({
    content: '<p>A &lt;fen&gt; story</p>',
    updated_at: '2024-01-02T03:04:05.000Z',
  });
  // The link of this cover leads through the redirect, so equal bytes show that it was followed.
  expect(readFileSync(String(book?.cover_image_path))).toEqual(PICTURE);
  // Opened again to prove that the import reached the disk and not just the open database.
  expect(titles(await openAgain(ws))).toHaveLength(8);

  const [copy = ''] = copies(ws);
  await ws.restoreBackup({ backupPath: join(ws.workspacePath, 'backups', copy) });
  expect(titles(ws)).toEqual(['Old book']);
});

test('what is written while the covers come is in the copy, also when an older version comes back', async ({
  ws,
}) => {
  // The state of the database file before the old book exists, put back later in the middle of the
  // import.
  const older = readFileSync(ws.databasePath);
  let calls = 0;
  await ws.importAtticusBackup(write(ws, library()), async () => {
    // Acts on the second call alone: the old book is written while the import runs, then the file
    // is overwritten with the state that lacks it. The copy must hold the book all the same.
    if (++calls !== 2) return;
    await writeOldBook(ws);
    writeFileSync(ws.databasePath, older);
  });
  const [copy = ''] = copies(ws);
  await ws.restoreBackup({ backupPath: join(ws.workspacePath, 'backups', copy) });
  expect(titles(ws)).toEqual(['Old book']);
});

// A string given to `toThrow` needs to be just a part of the message, so the last case can leave
// out the rest. In that case the first book is in order and the second lacks its chapters, so one
// bad book refuses the whole backup.
test.for<[what: string, content: unknown, message: string]>([
  ['a diary', 'Dear diary', 'The selected file is no Atticus backup.'],
  ['no books', [], 'Atticus backup does not contain any books.'],
  ['an object', { title: 'a' }, 'Atticus backup does not contain any books.'],
  [
    'too many chapters',
    [{ title: 'a', chapters: Array(20_001).fill({}) }],
    'This Atticus backup holds too many chapters.',
  ],
  [
    'half a book',
    [{ title: 'a', chapters: [] }, { title: 'b' }],
    'Book 2 of this Atticus backup has no list',
  ],
])('%s leaves the library as it was', async ([, content, message], { ws }) => {
  await writeOldBook(ws);
  await expect(ws.importAtticusBackup(write(ws, content))).rejects.toThrow(message);
  expect(titles(ws)).toEqual(['Old book']);
  expect(copies(ws)).toHaveLength(1);
});

test('an import that fails half-way leaves the library as it was', async ({ ws }) => {
  await writeOldBook(ws);
  // The trigger refuses a chapter in the middle of the first book, so the failure comes while the
  // import is writing rows, not while it checks the file.
  await tamper(
    ws,
    `CREATE TRIGGER refuse BEFORE INSERT ON documents WHEN NEW.title = 'Ebb'
     BEGIN SELECT RAISE(ABORT, 'The disk is full.'); END`,
  );
  await expect(ws.importAtticusBackup(write(ws, library()))).rejects.toThrow('The disk is full.');
  expect(titles(ws)).toEqual(['Old book']);
  // The second look is at the database opened afresh, since the file could differ from what the
  // open one shows.
  expect(titles(await openAgain(ws))).toEqual(['Old book']);
});

// Among the rules shown: a heading yields its inline content without an element around it,
// underlining is dropped, and a link encloses the emphasis. A script link leaves its text, loose
// text in a list goes, and an image with a local path leaves an empty paragraph.
plainTest.each([
  [
    { type: 'h1', children: [{ text: 'a & b', bold: true, italic: true }] },
    '<strong><em>a &amp; b</em></strong>',
  ],
  [{ type: 'p', children: [{ text: 'a', bold: true, underline: true }] }, '<p><strong>a</strong></p>'],
  [
    { type: 'align_center', children: [{ text: 'a', italic: true, link: 'https://a.org/' }] },
    '<p style="text-align:center"><a href="https://a.org/"><em>a</em></a></p>',
  ],
  [{ type: 'p', children: [{ text: 'a', href: 'javascript:alert(1)' }] }, '<p>a</p>'],
  [{ type: 'p', children: [{ text: 'a\nb', italic: true }] }, '<p><em>a<br>b</em></p>'],
  [
    { type: 'ul', children: [{ type: 'li', children: [{ text: 'a' }] }, { text: 'b' }] },
    '<ul><li>a</li></ul>',
  ],
  [{ type: 'image', src: 'https://a.org/a.png' }, '<p><img src="https://a.org/a.png" alt="" /></p>'],
  [{ type: 'image', src: '/home/ada/secret.png' }, '<p></p>'],
  [{ type: 'scene', children: text('a', 'b') }, '<p>a</p><p>b</p>'],
  [{ type: 'ornamental-break' }, '<hr />'],
])('content %j', (node, html) => {
  // The raw node passes through `readNodes` first, as an expected result may come from either
  // step.
  expect(atticusNodeToHtml(readNodes([node]))).toBe(html);
});
