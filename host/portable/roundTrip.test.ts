/*
 * Exports a filled workspace to a folder, imports that folder and compares the result with what
 * was stored before. The first test compares rows table by table; the others use `tamper` to put
 * old or odd content straight into the database, then read back the one scene or location
 * concerned. The imported scene is found by its title, because the import gives rows new ids.
 */
import { readFileSync } from 'node:fs';
import { expect } from 'vitest';
import { tamper } from '../database/testWorkspace';
import { everyRow, PICTURE, test, underOldIds } from './testWorkspaces';

test('every row, text, picture, comment, tag and link comes back as it was', async ({ ws, portable }) => {
  const root = await portable.exportTo();
  const imported = await portable.importFrom(root);
  const [before, after] = [everyRow(ws), underOldIds(imported, root)];
  // Two empty tables would be equal without proving anything, so a table without rows fails here.
  expect(Object.values(before).every((rows) => rows.length > 0)).toBe(true);
  // A soft assertion lets the loop go on, so one run names each table that differs.
  for (const table of Object.keys(before)) expect.soft(after[table], table).toEqual(before[table]);
  const { enabledPluginIds } = imported.getPluginPreferences();
  expect(enabledPluginIds).toEqual(
    expect.arrayContaining(['feature:manuscripts', 'feature:newsletter-issues', 'media']),
  );
  // `arrayContaining` accepts further ids, so the one that must stay off needs its own check.
  expect(enabledPluginIds).not.toContain('feature:blog-posts');
});

test('a link that was pasted with a line end in its address still leads there', async ({ ws, portable }) => {
  const link = (address: string) => `<p><a href="${address}">tides</a></p>`;
  // URL parsing drops tabs and line ends, so "low", line end, tab, "water" comes back as
  // "lowwater".
  await tamper(
    ws,
    `UPDATE documents SET content = '${link('\nhttps://x.org/low\n\twater')}' WHERE id = 'scene'`,
  );
  const imported = await portable.importFrom(await portable.exportTo());
  const [scene] = imported.database.rows("SELECT content FROM documents WHERE title = 'Scene'");
  expect(scene?.content).toBe(link('https://x.org/lowwater'));
});

test('a Word document that an older version has imported comes along without the ids of its bookmarks and notes', async ({
  ws,
  portable,
}) => {
  // Called without arguments, it gives the same markup without the two ids, which is the expected
  // result. The link to `#footnote-1` stays in both.
  const article = (bookmark = '', note = '') =>
    `<p><a${bookmark}></a>Low <a href="#footnote-1">[1]</a></p><ol><li${note}>water</li></ol>`;
  const stored = article(' id="_Toc1"', ' id="footnote-1"');
  await tamper(ws, `UPDATE documents SET content = '${stored}' WHERE id = 'scene'`);
  const imported = await portable.importFrom(await portable.exportTo());
  const [scene] = imported.database.rows("SELECT content FROM documents WHERE title = 'Scene'");
  expect(scene?.content).toBe(article());
});

test('what older versions left behind comes along: pictures within a text, and tags that nobody has settled', async ({
  ws,
  portable,
}) => {
  const picture = `data:image/png;base64,${Buffer.from(PICTURE, 'latin1').toString('base64')}`;
  const pending = [{ entityType: 'location', entityId: 'town', processedNames: ['north'] }];
  const upgrade = JSON.stringify({ version: 1, status: 'exceptions', pending });
  await tamper(
    ws,
    `UPDATE documents SET content = '<p><img src="${picture}"></p>' WHERE id = 'scene';
     UPDATE locations SET tags = 'north, salt\ntar' WHERE id = 'town';
     INSERT OR REPLACE INTO workspace_settings VALUES ('tags_legacy_upgrade_v1', '${upgrade}', '')`,
  );
  const imported = await portable.importFrom(await portable.exportTo());
  const [scene] = imported.database.rows("SELECT content FROM documents WHERE title = 'Scene'");
  // Without a match `path` is empty, and reading it fails the test.
  const [, path = ''] = /^<p><img src="(.*)"><\/p>$/.exec(String(scene?.content)) ?? [];
  expect(readFileSync(path, 'latin1')).toBe(PICTURE);
  const { workspacePath } = imported;
  const tags = imported.getTags();
  // The author has deleted the tag "north", made from an old tag text. The import must not make it from the text again.
  expect(tags.listTags({ workspacePath }).map(({ name }) => name)).toEqual(['Sea', 'Ω']);
  expect(tags.legacyUpgradeReview({ workspacePath })).toMatchObject({
    status: 'exceptions',
    issues: [{ name: 'Town', value: 'salt\ntar' }],
  });
});
