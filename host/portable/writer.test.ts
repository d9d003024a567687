import {
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { describe, expect } from 'vitest';
import { forbid, refuseFinalPaths, watchRenames } from '../database/file/testDisk';
import { tamper } from '../database/testWorkspace';
import { followMovedWorkspace } from '../safety/rebase';
import { LIMIT, MANIFEST_PATH } from './format';
import { pruneOldRevisions } from './prune';
import { deleteSome, NO_PREFERENCES, readManifest, test } from './testWorkspaces';
import { exportPortableMarkdown } from './writer';

const page = (root: string, ...names: string[]) => readFileSync(join(root, ...names), 'utf8');

test('a folder reads like a shelf of Markdown files', async ({ portable }) => {
  const root = await portable.exportTo();
  expect(basename(root)).toMatch(/ - \d{4}-\d\d-\d\d$/);
  const project = join(root, 'Projects/Αλάτι- -Salt--1');
  expect(readdirSync(join(root, 'Projects'))).toContain('αλάτι- -salt--1 (2)');
  expect(page(project, 'Books/Salt 🧂/Manuscript/001 - One/001 - CON.md')).toBe(`---
title: "CON"
type: "chapter"
tags: ["a","b"]
createdAt: "2026-01-02T03:04:05.678Z"
updatedAt: "2026-01-02T03:04:05.678Z"
status: "draft"
book: "Salt 🧂"
parent: "One"
---
# CON

## Content

She **met** [Ann](../../../../Characters/Ann%20%F0%9F%91%A9%F0%9F%8F%BD%E2%80%8D%F0%9F%9A%80.md), late.

See [that](<https://x.org/a%20(b)>) and [this](../../../../../../Unavailable%20links/Unavailable%20local%20link.md).

\`\`\`

  two blanks, <script> and [a](b)
\`\`\`

![A map](../../../../../../Media/Map-%201.png)

* * *

## Connections

- Parent: [One](Part.md)
- Contains: [\\[map\\](maps/north.png)](../../../../Notes/001%20-%20%5Bmap%5D%28maps-north.png%29.md)
- Contains: [Scene](001%20-%20CON/Scenes/001%20-%20Scene.md)
`);
  expect(page(root, 'Workspace.md')).toContain(
    '(Projects/%CE%91%CE%BB%CE%AC%CF%84%CE%B9-%20-Salt--1/Project.md)',
  );
  expect(readdirSync(join(root, 'References')).sort()).toEqual(['Index (2).md', 'Index.md', 'Untitled.md']);
});

test('a folder has its name on the stick when the export ends', async ({ portable }) => {
  const stick = dirname(await portable.exportTo());
  const renamed = watchRenames(stick);
  await portable.exportTo(stick);
  expect(renamed()).toEqual([]);
});

test('a folder is exported to an encrypted drive whose paths Windows does not know, and imported from it', async ({
  portable,
}) => {
  const drive = dirname(await portable.exportTo());
  refuseFinalPaths(drive);
  await portable.importFrom(await portable.exportTo(drive));
});

test('of more revisions than a folder can hold, the newest of each text remain', async ({ filled: ws }) => {
  await ws.withPortableSnapshot((db) => {
    const add = (document: string, count: number) =>
      db.run(
        `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${count})
         INSERT INTO document_revisions SELECT '${document}' || i, '${document}', 'p', i, '', 0, '' FROM n`,
      );
    add('scene', 20);
    add('chapter', 16_000);
    expect(pruneOldRevisions(db)).toBe(0);
    add('part', 1000);
    const leftOut = pruneOldRevisions(db);
    const titles = db.rows('SELECT title FROM document_revisions ORDER BY rowid').map(({ title }) => title);
    expect(titles.slice(0, 20)).toEqual(Array.from({ length: 20 }, (_, at) => String(at + 1)));
    expect(titles.slice(20, -1000)).toEqual(
      Array.from({ length: 16_001 - leftOut }, (_, at) => String(at + leftOut)),
    );
    expect(leftOut).toBeGreaterThan(20);
  });
});

test('revisions leave space for the three files of each formatted quote', async ({ ws }) => {
  await ws.withPortableSnapshot((db) => {
    const add = (count: number, record: string) =>
      db.run(
        `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${count}) INSERT INTO ${record} FROM n`,
      );
    add(15_000, `document_revisions SELECT i, 'chapter', 'p', '', '', 0, ''`);
    add(1800, `reference_entries SELECT i, 'quote', '', '', '', '', '', 0, '', '', '', '', 'html'`);
    expect(15_000 - pruneOldRevisions(db) + 1800).toBeLessThan(LIMIT.files / 3);
  });
});

test('a folder is whole although its manifest is longer than any text', async ({ portable }) => {
  const { service, destination } = portable;
  const { ticket } = await service.source(1);
  const kinds = [{ id: 'custom:saga', label: 'a'.repeat(LIMIT.text), description: '' }];
  const result = await service.export(1, ticket, { ...NO_PREFERENCES, kinds }, async () => destination);
  expect(statSync(join(result?.path ?? '', MANIFEST_PATH)).size).toBeGreaterThan(LIMIT.text);
});

test('what was deleted comes along as notes, and what it left behind stops nothing', async ({
  ws,
  portable,
}) => {
  await deleteSome(ws);
  const { ticket } = await portable.service.source(1);
  const preferences = {
    ...NO_PREFERENCES,
    pins: { p: { characters: ['ann', 'deleted'], locations: [] }, x: {} },
  };
  const result = await portable.service.export(
    1,
    ticket,
    preferences as never,
    async () => portable.destination,
  );
  const root = result?.path ?? '';
  const deleted = page(root, 'Archive/Activity/Archived Cut.md');
  expect(deleted).toContain('\n\nWhat was cut\n\n');
  expect(deleted).not.toMatch(/rows|entry ids/i);
  expect(page(root, 'Archive/Revisions/Archived revision- Cut.md')).toContain('\n\nOlder still\n');
  expect(readManifest(root).preferences.pins).toEqual({ p: { characters: ['ann'], locations: [] } });

  const imported = await portable.importFrom(root);
  expect(imported.database.rows('SELECT name, manuscript_id FROM characters ORDER BY name')).toMatchObject([
    {},
    { name: 'Bo', manuscript_id: null },
  ]);
  expect(imported.database.rows("SELECT type, content FROM documents WHERE title = 'Orphan'")).toEqual([
    { type: 'note', content: '<p>What was not</p>' },
  ]);
  expect(imported.database.number('SELECT count(*) FROM links')).toBe(2);
  const [{ content } = {}] = imported.database.rows("SELECT content FROM documents WHERE title = 'CON'");
  expect(content).toContain('data-entity-id="unavailable:nobody"');
});

test('the covers of a deleted book come along from a workspace that was moved', async ({ ws, portable }) => {
  await ws.deleteDocument({ documentId: 'book' });
  const payload = `replace(restore_payload, '${ws.workspacePath}', '/former')`;
  await tamper(ws, `UPDATE activity_events SET restore_payload = ${payload}`);
  await ws.coordinateWorkspaceMutation(async () => {
    followMovedWorkspace(ws.database, ws.workspacePath);
    await ws.persist();
  });
  expect(readManifest(await portable.exportTo())).not.toHaveProperty('incomplete');
});

test('an article keeps the file that it came from, and its workspace can be backed up and exported again', async ({
  ws,
  portable,
}) => {
  const file = join(dirname(portable.destination), 'Notes.md');
  writeFileSync(file, 'From a file');
  await ws.importDocuments({ projectId: 'p', filePaths: [file] });
  rmSync(file);
  const imported = await portable.importFrom(await portable.exportTo());
  const [article] = imported.database.rows("SELECT id, source_path FROM documents WHERE title = 'Notes'");
  expect(readFileSync(String(article?.source_path), 'utf8')).toBe('From a file');
  expect(readFileSync(join(imported.workspacePath, `imports/${article?.id}.md`), 'utf8')).toBe('From a file');
  await imported.createBackup(async () => ({ version: 1, preferences: NO_PREFERENCES, journey: null }));
  const db = imported.copyDatabase();
  const again = await exportPortableMarkdown({
    db,
    workspace: imported.workspacePath,
    destination: portable.destination,
    name: 'Again',
  });
  db.close();
  expect(again).not.toHaveProperty('missingFiles');
  expect(Object.values(readManifest(again.path).sourceProvenance ?? {})).toEqual([file]);
});

describe('A picture that cannot be had', () => {
  test.for<[string, string, string]>([
    ['was lost', 'media/Map: 1.png', 'Map (Map: 1.png)'],
    ['lies outside the workspace', 'private.png', 'private.png'],
    ['is none', 'lorewick.db', 'lorewick.db'],
    ['lies on the web', 'https://x.org/a.png?b', 'https://x.org/a.png?b'],
  ])(
    'because it %s leaves a folder to read, which says so and is not imported',
    async ([, source, name], { ws, portable }) => {
      if (source.startsWith('media')) rmSync(join(ws.workspacePath, source));
      else {
        const outside = join(portable.destination, '../private.png');
        writeFileSync(outside, '\x89PNG\r\n\x1a\n', 'latin1');
        const path = { 'private.png': outside, 'lorewick.db': ws.databasePath }[source] ?? source;
        await tamper(ws, `UPDATE documents SET content = '<img src="${path}">' WHERE id = 'chapter'`);
      }
      const root = await portable.exportTo();
      expect(readManifest(root).incomplete).toBe('missing-media');
      expect(page(root, 'README.md')).toContain(`# INCOMPLETE — original files unavailable`);
      expect(page(root, 'Missing files.md')).toContain(`[${name}](`);
      await expect(portable.service.preview(1, async () => root)).rejects.toThrow(
        'validation:missing-originals',
      );
    },
  );

  test('because it is only in the cloud while the computer is offline leaves a folder to read', async ({
    ws,
    portable,
  }) => {
    forbid(join(ws.workspacePath, 'media/Map: 1.png'), 'Unknown system error -11');
    const root = await portable.exportTo();
    expect(page(root, 'Missing files.md')).toContain('[Map (Map: 1.png)](');
  });
});

describe('An export', () => {
  const namesIn = (folder: string) => readdirSync(folder).sort();

  test('never touches what is there, nor shows a folder before it is whole', async ({ portable }) => {
    const { destination } = portable;
    const first = await portable.exportTo();
    writeFileSync(join(first, 'mine.txt'), 'mine');
    mkdirSync(`${first} - 2`);
    let looks = 0;
    const watch = setInterval(() => {
      for (const name of namesIn(destination).filter((entry) => !entry.startsWith('.'))) {
        looks += 1;
        const isWhole = existsSync(join(destination, name, MANIFEST_PATH));
        expect(isWhole || namesIn(join(destination, name)).length === 0, name).toBe(true);
      }
    }, 1);
    const second = await portable.exportTo().finally(() => clearInterval(watch));
    expect(second).toBe(`${first} - 3`);
    expect(looks).toBeGreaterThan(0);
    expect(page(first, 'mine.txt')).toBe('mine');
    expect(namesIn(`${first} - 2`)).toEqual([]);
    expect(namesIn(destination)).toHaveLength(3);
  });

  test.for<[string, string, string]>([
    ['with a picture that has a second name', 'media:io', ''],
    [
      'with a location below one of another book',
      'snapshot:invalid-content PORTABLE_VALIDATION:location:',
      `UPDATE locations SET manuscript_id = 'letters' WHERE id = 'town'`,
    ],
    ['with a table that nobody knows', 'snapshot:unsupported-content', 'CREATE TABLE later (id TEXT)'],
    [
      'with a script in a chapter',
      'serialization:unsupported-content',
      `UPDATE documents SET content = '<script>x</script>' WHERE id = 'scene'`,
    ],
  ])('%s fails with its reason and leaves nothing', async ([, reason, sql], { ws, portable }) => {
    if (sql) await tamper(ws, sql);
    else linkSync(join(ws.workspacePath, 'media/Map: 1.png'), join(portable.destination, '../second'));
    await expect(portable.exportTo()).rejects.toThrow(`PORTABLE_EXPORT_FAILURE:${reason}`);
    expect(namesIn(portable.destination)).toEqual([]);
  });

  test('goes anywhere but into the workspace', async ({ ws, portable }) => {
    const inside = join(ws.workspacePath, 'exports');
    await expect(portable.exportTo(inside)).rejects.toThrow('destination:invalid-destination');
    expect(namesIn(inside)).toEqual([]);
  });
});
