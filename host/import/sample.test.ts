import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { openAgain, tamper, test } from '../database/testWorkspace';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';

/** A library of an older version, with the sample book and these chapters. */
async function writeOldLibrary(ws: LorewickDatabase, title: string, chapters: string[]) {
  const { snapshot } = await ws.createProject({ name: 'Old' });
  const projectId = snapshot.project?.id ?? '';
  const { document } = await ws.createManuscript({ projectId, title });
  for (const chapter of chapters)
    await ws.createChapter({ projectId, manuscriptId: document.id, title: chapter });
  const character = (id: string, name: string, goals: string) =>
    `INSERT INTO characters (id, project_id, name, goals, created_at, updated_at)
     VALUES ('${id}', '${projectId}', '${name}', '${goals}', '2024', '2024');`;
  await tamper(
    ws,
    `${character('john', ' JOHN ', '')}
     ${character('first maria', 'Maria', '')}
     ${character('unnamed', 'Unnamed Character', '')}
     ${character('blank', 'Side character 2', '')}
     ${character('kept', 'Johnny, a character', 'To find the orchard')}
     INSERT INTO links (id, project_id, source_type, source_id, target_type, target_id, relation, created_at, updated_at)
     VALUES ('l', '${projectId}', 'character', 'blank', 'character', 'john', 'related', '', '');
     DELETE FROM workspace_settings WHERE key LIKE 'professional_demo%'`,
  );
  return projectId;
}

const count = (ws: LorewickDatabase, table: string) => ws.database.number(`SELECT count(*) FROM ${table}`);
const flag = (ws: LorewickDatabase) => ws.getWorkspaceSetting('professional_demo_v1');

test('the old sample book becomes a demonstration, once, and can be had back', async ({ ws }) => {
  await writeOldLibrary(ws, 'THE GLASS ORCHARD (sample)', ['Storm on the road', 'The city']);
  const upgraded = await openAgain(ws);
  expect(flag(upgraded)).toBe('true');
  expect(['locations', 'timeline_events', 'links'].map((table) => count(upgraded, table))).toEqual([
    10, 8, 51,
  ]);
  expect(
    upgraded.database.rows("SELECT id, name FROM characters WHERE created_at = '2024' ORDER BY id"),
  ).toEqual([
    { id: 'first maria', name: 'Ilka Marsh' },
    { id: 'john', name: 'Rezuv Doduviza' },
    { id: 'kept', name: 'Johnny, a character' },
  ]);
  // "Storm on the road" matches two of the `CHAPTER_SLOTS`, and the second one determines its goal.
  expect(
    upgraded.database.rows(
      "SELECT title, word_goal, scene_type FROM documents WHERE type = 'chapter' ORDER BY title",
    ),
  ).toEqual([
    { title: 'Storm on the road', word_goal: 4000, scene_type: 'transition' },
    { title: 'The city', word_goal: 4500, scene_type: 'exposition' },
  ]);
  expect(
    upgraded.database.number(
      `SELECT count(*) FROM links l WHERE
         NOT EXISTS (SELECT 1 FROM documents WHERE id = source_id UNION SELECT 1 FROM characters WHERE id = source_id
           UNION SELECT 1 FROM timeline_events WHERE id = source_id)`,
    ),
  ).toBe(0);

  const again = await openAgain(ws);
  expect(count(again, 'links')).toBe(51);
  const [copy = ''] = readdirSync(join(ws.workspacePath, 'backups'));
  expect(copy).toMatch(/^pre-sample-upgrade-.*\.db$/);
  await again.restoreBackup({ backupPath: join(ws.workspacePath, 'backups', copy) });
  expect(count(again, 'links')).toBe(1);
});

test('a sample book without chapters gets everything but their links', async ({ ws }) => {
  await writeOldLibrary(ws, 'The Glass Orchard', []);
  expect(count(await openAgain(ws), 'links')).toBe(26);
});

test.for<[string, string, (ws: LorewickDatabase, projectId: string) => Promise<unknown>]>([
  ['any other book', 'The Glass-Orchard', async () => {}],
  [
    'a sample beside a book of the author',
    'The Glass Orchard',
    (ws, projectId) => ws.createManuscript({ projectId, title: 'Beyond' }),
  ],
  [
    "a sample whose people are the author's by now",
    'The Glass Orchard',
    (ws) => tamper(ws, "UPDATE characters SET biography = 'The killer.' WHERE id = 'unnamed'"),
  ],
  [
    'a sample that the author wrote on',
    'The Glass Orchard',
    async (ws) => {
      const id = String(ws.database.first("SELECT id FROM documents WHERE type = 'chapter'")?.id);
      await ws.saveDocument({ id, title: 'Storm', content: '<p>Mine.</p>' });
    },
  ],
])('%s is left alone for good', async ([, title, work], { ws }) => {
  const projectId = await writeOldLibrary(ws, title, ['Storm']);
  await work(ws, projectId);
  const opened = await openAgain(ws);
  expect([flag(opened), count(opened, 'characters'), count(opened, 'links')]).toEqual(['skipped', 5, 1]);
  expect(readdirSync(join(ws.workspacePath, 'backups'))).toEqual([]);
});
