/*
 * Spoils copies of one exported folder in many ways and checks that the scan refuses them with the
 * right code, then checks that harmless changes are accepted. The export is made once, before the
 * tests; a test that needs a folder calls `startCopy` first and changes just the copy. The helpers
 * differ in how far they go: `change` leaves the manifest as it was, while `forge` also corrects
 * the checksum, so that the scan gets past it to the check under test.
 */
import { execFileSync } from 'node:child_process';
import {
  appendFileSync,
  cpSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { LorewickDatabase } from '../workspace/lorewickDatabase';
import { PortableImportError, portableImportError, referenceTo } from './errors';
import { hash, MANIFEST_PATH, portableYaml } from './format';
import type { PortableManifest } from './manifest';
import { scanPortableMarkdown } from './scan';
import { type PortableSchema, readSchema } from './schema';
import { fillWorkspace, readManifest } from './testWorkspaces';
import { exportPortableMarkdown } from './writer';

const folder = mkdtempSync(join(tmpdir(), 'lorewick-scan-'));
const copy = join(folder, 'copy');
let whole = '';
let schema: PortableSchema;

beforeAll(async () => {
  const ws = new LorewickDatabase(join(folder, 'workspace'));
  await ws.initialize();
  await fillWorkspace(ws);
  const db = ws.copyDatabase();
  schema = readSchema(db);
  // The workspace is exported once, because that is slow compared with copying the folder.
  // `schema` comes from the same database, so the scan compares the rows with the columns they
  // were exported from.
  whole = (
    await exportPortableMarkdown({ db, workspace: ws.workspacePath, destination: folder, name: 'Salt' })
  ).path;
  db.close();
  await ws.closeWhenIdle();
});
afterAll(() => rmSync(folder, { recursive: true }));

const startCopy = () => {
  // `force` matters for the first test, when there is no copy yet, and after a test that has moved
  // the copy away.
  rmSync(copy, { recursive: true, force: true });
  cpSync(whole, copy, { recursive: true });
};

/**
 * The manifest keeps the old size and checksum, so a changed page is refused with `checksum`
 * before its content is interpreted.
 */
const change = (path: string, edit: (text: string) => string) =>
  writeFileSync(join(copy, path), edit(readFileSync(join(copy, path), 'utf8')));

/**
 * The manifest isn't among the files that it lists, so an edit here needs no new checksum.
 */
const changeManifest = (edit: (manifest: PortableManifest) => void) => {
  const manifest = readManifest(copy);
  edit(manifest);
  writeFileSync(join(copy, MANIFEST_PATH), portableYaml(manifest));
};

/** Changes a file and, as an attacker would, its checksum in the manifest. */
const forge = (path: string, edit: (text: string) => string) => {
  // The file must be written before it is read again, since the size and hash must be those of the
  // new bytes.
  change(path, edit);
  const content = readFileSync(join(copy, path));
  changeManifest(({ files }) => {
    files[path] = { bytes: content.length, sha256: hash(content) };
  });
};

const entryOf = (id: string) => {
  const found = readManifest(copy).records.find((entry) => entry.id === id);
  if (!found) throw new Error(`${id} is not in the folder.`);
  return found;
};
const chapter = () => entryOf('document:chapter');
const chapterHtml = () => chapter().fields.content?.html ?? '';

/** Removes the exact HTML of a chapter, so that only the Markdown is left, and appends `metadata` to its metadata. */
const dropCompanion = (metadata: string) => {
  // With empty `metadata` this rewrites the same text, and the checksum stays the same.
  forge(chapter().metadata ?? '', (text) => text + metadata);
  changeManifest(({ files, records }) => {
    const { fields } = records.find(({ id }) => id === 'document:chapter') ?? {};
    const { html = '' } = fields?.content ?? {};
    delete files[html];
    rmSync(join(copy, html));
    // Two ways to bring in HTML that skipped the check. With metadata, the field has no
    // descriptor, so its value can come just from the YAML. Without, the descriptor stays but
    // names no HTML file, so the value comes from the Markdown.
    if (metadata) delete fields?.content;
    else delete fields?.content?.html;
  });
};

// Each row has a name, the expected error code and a function that spoils the fresh copy. Codes
// show which check must answer: an unlisted link is `unsafe-path`, while a listed page that became
// a link already fails when it is read.
test.each<[string, PortableImportError['code'], () => unknown]>([
  [
    'a page changed in an editor',
    'checksum',
    () => change(chapter().file, (text) => text.replace('She', 'He')),
  ],
  [
    'a page saved with other line ends',
    'checksum',
    () => change('README.md', (text) => text.replaceAll('\n', '\r\n')),
  ],
  ['a file that came in', 'unexpected-file', () => writeFileSync(join(copy, 'Media/new.png'), '')],
  ['a false Finder file', 'unexpected-file', () => writeFileSync(join(copy, '.DS_Store'), Buffer.alloc(31))],
  ['a link to another place', 'unsafe-path', () => symlinkSync('/etc', join(copy, 'Notes'))],
  [
    'a page that is a link',
    'invalid-content',
    () => {
      // The page is moved and linked to, so its bytes still match the checksum. Just the check for
      // links can refuse it.
      renameSync(join(copy, 'README.md'), join(folder, 'README.md'));
      symlinkSync(join(folder, 'README.md'), join(copy, 'README.md'));
    },
  ],
  [
    'a pipe in the place of a page',
    'invalid-content',
    () => {
      rmSync(join(copy, 'README.md'));
      // Opening a pipe without a writer would normally wait, so a reader that did so would hang
      // this test.
      execFileSync('mkfifo', [join(copy, 'README.md')]);
    },
  ],
  [
    'a page with a second name elsewhere',
    'invalid-content',
    () => {
      // A hard link can't be created over an existing name, so a leftover is removed first.
      rmSync(join(folder, 'second'), { force: true });
      // The content is untouched, but the page now has two links, and `readInside` accepts just
      // one.
      linkSync(join(copy, 'README.md'), join(folder, 'second'));
    },
  ],
  [
    'a path that leads out',
    'invalid-content',
    () =>
      changeManifest(({ files }) => {
        files['../workspace/lorewick.db'] = { bytes: 1, sha256: hash('') };
      }),
  ],
  ['a file that is too large', 'invalid-content', () => forge('README.md', () => ' '.repeat(2 ** 24 + 1))],
  [
    'YAML with aliases',
    'invalid-content',
    () => appendFileSync(join(copy, MANIFEST_PATH), 'a: &a [*a, *a]\n'),
  ],
  [
    'YAML nested without end',
    'invalid-content',
    () => appendFileSync(join(copy, MANIFEST_PATH), `a: ${'['.repeat(99_999)}${']'.repeat(99_999)}\n`),
  ],
  [
    'YAML that reaches for the prototype',
    'invalid-content',
    () => appendFileSync(join(copy, MANIFEST_PATH), 'a: {"__proto__":{"isAdmin":true}}\n'),
  ],
  ['a script', 'invalid-content', () => forge(chapterHtml(), (html) => `${html}<script>alert(1)</script>`)],
  [
    'an event handler',
    'invalid-content',
    () => forge(chapterHtml(), () => '<img src="" onerror="alert(1)">'),
  ],
  [
    'text nested without end',
    'invalid-content',
    () => forge(chapterHtml(), () => '<mark>'.repeat(200_000) + '</mark>'.repeat(200_000)),
  ],
  [
    'a picture from elsewhere',
    'invalid-content',
    () => forge(chapterHtml(), () => '<img src="../../../../../../../etc/passwd">'),
  ],
  ['formatted text that nobody looked through', 'invalid-content', () => dropCompanion('')],
  [
    'formatted text among the metadata',
    'invalid-content',
    () => dropCompanion('content: "<img src=\\"/etc/passwd\\">"\n'),
  ],
  [
    'a page with a dangerous link',
    'invalid-content',
    () => forge('README.md', (text) => `${text}\n[Start](javascript:alert(1))\n`),
  ],
  [
    'a page with a link that leads out',
    'invalid-content',
    () => forge('README.md', (text) => `${text}\n<img src="../x">`),
  ],
  [
    'a record under the name of another',
    'invalid-content',
    () =>
      forge(entryOf('character:bo').metadata ?? '', (text) => text.replace('character:bo', 'character:ann')),
  ],
  [
    'a column that this version does not know',
    'invalid-content',
    () => forge(entryOf('character:bo').metadata ?? '', (text) => `${text}rank: 1\n`),
  ],
  [
    'tags that contradict each other',
    'invalid-content',
    () => forge(entryOf('character:ann').file, (text) => text.replace('["Sea","Ω"]', '["Ω","Sea"]')),
  ],
  [
    'a format of the future',
    'invalid-content',
    () =>
      changeManifest((manifest) => {
        // The cast gets a number past the type checker that `PortableManifest` doesn't allow.
        manifest.format_version = 3 as never;
      }),
  ],
])('a folder with %s is refused', async (_, code, spoil) => {
  startCopy();
  spoil();
  // If the scan succeeds, `failure` is its result, and the instance check below fails. Errors of
  // other kinds are converted first, so that they have a code as well.
  const failure = await scanPortableMarkdown(copy, schema).catch((error) =>
    portableImportError('validation', error),
  );
  expect(failure).toBeInstanceOf(PortableImportError);
  expect((failure as PortableImportError).code).toBe(code);
});

test('a refusal names the file without saying what it is called', async () => {
  startCopy();
  change('README.md', (text) => text.toUpperCase());
  // The message carries `referenceTo` of the path, so a title used as a file name doesn't get into
  // an error text.
  await expect(scanPortableMarkdown(copy, schema)).rejects.toThrow(
    `PORTABLE_IMPORT_FAILURE:validation:checksum:${referenceTo('README.md')}`,
  );
});

describe('a folder is taken', () => {
  test('after it was renamed, shown in the Finder, opened as a vault and read from a disk that spells accents apart', async () => {
    startCopy();
    const project = join(copy, dirname(entryOf('project:p').file));
    // This spells an accented letter as a letter and a separate accent. The manifest keeps the
    // composed spelling, so both reading and the search for unlisted files must cope.
    renameSync(project, project.normalize('NFD'));
    const store = Buffer.alloc(64);
    // The smallest header that `isFinderStore` accepts: its eight starting bytes, the offset 16 at
    // positions 8 and 16, and the size 8 at position 12. The end, 16 + 4 + 8 = 28, lies within the
    // 64 bytes.
    store.set([0, 0, 0, 1, 0x42, 0x75, 0x64, 0x31]);
    for (const [value, offset] of [
      [16, 8],
      [8, 12],
      [16, 16],
    ] as const)
      store.writeUInt32BE(value, offset);
    writeFileSync(join(copy, '.DS_Store'), store);
    for (const name of ['._README.md', 'Media/Thumbs.db', 'desktop.ini'])
      writeFileSync(join(copy, name), 'x');
    mkdirSync(join(copy, '.obsidian/plugins'), { recursive: true });
    writeFileSync(join(copy, '.obsidian/plugins/x.json'), '{}');
    // An empty folder holds no file that could be unlisted, so it is accepted.
    mkdirSync(join(copy, 'Nothing'));
    const moved = join(dirname(copy), 'Renamed');
    renameSync(copy, moved);
    const { counts } = await scanPortableMarkdown(moved, schema);
    // `chapters` includes scenes. Counts that aren't named here may have other values.
    expect(counts).toMatchObject({ books: 2, chapters: 2, notes: 2, research: 1, posts: 1, assets: 1 });
  });
});
