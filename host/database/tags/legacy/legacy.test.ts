/*
 * Takes a workspace back to the time of free-text tags, opens it again and looks at what the
 * upgrade made of the texts: the tags, the review and the stored state. The first two tests go
 * through the database in this way. The last two call the state validator and the note parser
 * directly.
 */
import { expect } from 'vitest';
import type { LorewickDatabase } from '../../../workspace/lorewickDatabase';
import { openAgain, tamper, test } from '../../testWorkspace';
import { parseNoteTags } from './parse';
import { readLegacyUpgradeState, validateLegacyUpgradeState } from './state';

const KEY = 'tags_legacy_upgrade_v1';

/** A workspace as a version before tags left it: free text in the `tags` columns and no upgrade so far. */
const asBeforeTags = async (ws: LorewickDatabase, rows: string) => {
  // The stored state has to go, because a complete one would end the upgrade at once. The project
  // is needed too: without it, the tags of the records would become conflicts.
  await tamper(
    ws,
    `DELETE FROM workspace_settings WHERE key = '${KEY}';
     INSERT INTO projects (id, name, created_at, updated_at) VALUES ('p', 'Salt', '', '');
     ${rows}`,
  );
  return openAgain(ws);
};

const insert = (table: string, id: string, tags: string) =>
  `INSERT INTO ${table} (id, project_id, name, tags, created_at, updated_at)
   VALUES ('${id}', 'p', '${id}', '${tags}', '', '');`;

const tagNames = (ws: LorewickDatabase) => {
  const tags = ws.getTags().listTags({ workspacePath: ws.workspacePath });
  return tags.map(({ name, usageCount }) => [name, usageCount]);
};

test('Old free text tags become tags at the first opening', async ({ ws }) => {
  const rows = insert('characters', 'a', 'Hero\r\nVillain') + insert('characters', 'b', 'hero, ');
  const opened = await asBeforeTags(ws, rows);
  // "Hero" and "hero" share one normalized name. The spelling that sorts first, with the capital,
  // names the tag.
  expect(tagNames(opened)).toEqual([
    ['Hero', 2],
    ['Villain', 1],
  ]);
  expect(readLegacyUpgradeState(opened.database)).toEqual({ version: 1, status: 'complete', pending: [] });
});

test('What cannot become a tag waits for the author, and is not converted twice', async ({ ws }) => {
  const { workspacePath } = ws;
  // The key of "GROẞ" is "groß". Normalizing that once more would give "gross".
  let opened = await asBeforeTags(ws, insert('locations', 'l', 'GROẞ, north\nsouth'));
  // Locations are split at commas alone, so the newline stays inside the second piece and makes
  // its name invalid.
  const issue = { entityId: 'l', value: 'north\nsouth', reason: 'invalid-canonical-name', name: 'l' };
  expect(opened.getTags().legacyUpgradeReview({ workspacePath })).toMatchObject({
    status: 'exceptions',
    issues: [issue],
  });
  const owner = { entityType: 'location', projectId: 'p', entityId: 'l' } as const;
  expect(opened.getTags().assignmentState(owner).legacyIssues).toEqual(['north\nsouth']);

  // Deleting the assignments plays the author who takes the tag off again. The state still lists
  // "groß" as processed, so the next opening leaves that tag at 0 uses and converts just the two
  // corrected names.
  await tamper(
    opened,
    "DELETE FROM tag_assignments; UPDATE locations SET tags = 'GROẞ, north, south' WHERE id = 'l'",
  );
  opened = await openAgain(opened);
  expect(tagNames(opened)).toEqual([
    ['GROẞ', 0],
    ['north', 1],
    ['south', 1],
  ]);
  expect(opened.getTags().legacyUpgradeReview({ workspacePath })).toEqual({ status: 'complete', issues: [] });
});

test('An upgrade state that this version did not write is refused', () => {
  const pending = [{ entityType: 'item', entityId: 'i', processedNames: ['groß'] }];
  const state = { version: 1, status: 'exceptions', pending };
  expect(validateLegacyUpgradeState(state)).toBe(state);
  // Each value breaks one rule: an extra key, another version, a status that contradicts the
  // pending list, a record listed twice, a type without legacy tags, and a name listed twice.
  const broken = [
    { ...state, extra: 1 },
    { ...state, version: 2 },
    { ...state, status: 'complete' },
    { ...state, pending: [...pending, ...pending] },
    { ...state, pending: [{ ...pending[0], entityType: 'secret' }] },
    { ...state, pending: [{ ...pending[0], processedNames: ['a', 'a'] }] },
  ];
  for (const value of broken) {
    expect(() => validateLegacyUpgradeState(value)).toThrow('TAGS_UPGRADE_STATE_INVALID');
  }
});

test('The tags of a note are what stands between its commas', () => {
  expect(parseNoteTags(' sea ,, salt')).toEqual(['sea', 'salt']);
  expect(parseNoteTags(null)).toEqual([]);
});
