import { expect } from 'vitest';
import { tamper, test as workspaceTest } from '../database/testWorkspace';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';

/**
 * Project "p" with the books "a" (its chapter "a1") and "b" (its chapter "b1") and the note "n" outside both.
 * Locations: "town" and "inn" below it in book "a", "port" in "b", "world" in no book. Characters: "ann" in "a"
 * and "bo" in no book. Project "q" has the book "c" with the location "moon".
 */
const STORY = `
  INSERT INTO projects (id, name, created_at, updated_at) VALUES ('p', 'Salt', '1', '1'), ('q', 'Tar', '2', '2');
  INSERT INTO documents (id, project_id, parent_id, type, title, created_at, updated_at) VALUES
    ('a', 'p', NULL, 'manuscript', 'A', '', ''), ('a1', 'p', 'a', 'chapter', 'One', '', ''),
    ('b', 'p', NULL, 'manuscript', 'B', '', ''), ('b1', 'p', 'b', 'chapter', 'One', '', ''),
    ('n', 'p', NULL, 'note', 'Idea', '', ''), ('c', 'q', NULL, 'manuscript', 'C', '', '');
  INSERT INTO locations (id, project_id, manuscript_id, parent_location_id, name, created_at, updated_at) VALUES
    ('town', 'p', 'a', NULL, 'Town', '', ''), ('inn', 'p', 'a', 'town', 'Inn', '', ''),
    ('port', 'p', 'b', NULL, 'Port', '', ''), ('world', 'p', NULL, NULL, 'World', '', ''),
    ('moon', 'q', 'c', NULL, 'Moon', '', '');
  INSERT INTO characters (id, project_id, manuscript_id, name, created_at, updated_at) VALUES
    ('ann', 'p', 'a', 'Ann', '', ''), ('bo', 'p', NULL, 'Bo', '', '');`;

/** For tests that need a story: `story` is a workspace with the records of `STORY`. */
export const test = workspaceTest.extend<{ story: LorewickDatabase }>({
  story: async ({ ws }, use) => {
    await tamper(ws, STORY);
    await use(ws);
  },
});

const everything = (ws: LorewickDatabase) =>
  ws.database
    .rows("SELECT name FROM sqlite_master WHERE type = 'table'")
    .map(({ name }) => [name, ws.database.rows(`SELECT * FROM ${name}`)]);

/** Expects a change to fail with the message, and to leave every table as it was. */
export async function expectRefused(
  ws: LorewickDatabase,
  change: () => Promise<unknown>,
  message: string | RegExp,
): Promise<void> {
  const before = everything(ws);
  await expect(change()).rejects.toThrow(message);
  expect(everything(ws)).toEqual(before);
}
