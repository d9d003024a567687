/*
 * Tests the check of a workspace before it is exported, using the filled workspace as the sound
 * starting point. That workspace must pass without an issue, as otherwise the later cases would
 * prove little. The cases in the table each damage it by SQL and look for the issue that names the
 * damage. The last test leaves the records alone and gives faulty preferences instead.
 */
import { expect } from 'vitest';
import { tamper } from '../database/testWorkspace';
import { emptyPortablePreferences } from './preferences';
import { NO_PREFERENCES, test } from './testWorkspaces';
import { validatePortableSnapshot } from './validate';

test('a sound workspace raises no objection', async ({ filled }) => {
  expect(validatePortableSnapshot(filled.database, emptyPortablePreferences())).toEqual([]);
});

// Each entry holds a title, the SQL that does the damage, and the expected issue as entity, field,
// rule and state joined by colons.
test.for<[string, string, string]>([
  [
    'a chapter in a note',
    `UPDATE documents SET parent_id = 'idea2' WHERE id = 'chapter'`,
    'chapter:parent_id:parent-type:unsupported',
  ],
  [
    'a scene on its own',
    `UPDATE documents SET parent_id = NULL WHERE id = 'scene'`,
    'scene:parent_id:required-parent:missing',
  ],
  [
    'a part in itself',
    `UPDATE documents SET parent_id = 'part' WHERE id = 'part'`,
    'part:parent_id:hierarchy-cycle:malformed',
  ],
  [
    'a place that is no number',
    `UPDATE documents SET sort_order = -1 WHERE id = 'book'`,
    'document:sort_order:sort-order:malformed',
  ],
  [
    'a location in itself',
    `UPDATE locations SET parent_location_id = 'inn' WHERE id = 'town'`,
    'location:parent_location_id:hierarchy-cycle:malformed',
  ],
  [
    'a location below one of another book',
    `UPDATE locations SET manuscript_id = NULL WHERE id = 'inn'`,
    'location:parent_location_id:location-scope:wrong-scope',
  ],
  [
    'a portrait of another project',
    `UPDATE media_assets SET project_id = 'q'`,
    'document:layout_settings.book_covers:required-reference:wrong-scope',
  ],
  [
    'an item linked to another book',
    `UPDATE links SET target_id = 'issue' WHERE id = 'l2'`,
    'connection:book_scope:connection-scope:wrong-scope',
  ],
  [
    'an unknown relation',
    `UPDATE links SET relation = 'enemy' WHERE id = 'l1'`,
    'connection:relation:connection-relation:unsupported',
  ],
  [
    'an unknown kind of reference',
    `UPDATE reference_entries SET type = 'quote' WHERE id = 'index'`,
    'reference:type:reference-type:unsupported',
  ],
  [
    'a tag with a blank at its end',
    `UPDATE tags SET name = 'Sea ' WHERE id = 't2'`,
    'snapshot:tag-definition:required-reference:malformed',
  ],
  [
    'formatted text without its record',
    `DELETE FROM characters WHERE id = 'ann'; DELETE FROM links WHERE id = 'l1'`,
    'snapshot:rich-owner:required-reference:dangling',
  ],
  [
    'a deleted text that cannot be read',
    `INSERT INTO activity_events (id, project_id, kind, document_title, restore_payload, created_at) VALUES ('a', 'p', 'deleted', 'x', '{', '')`,
    'snapshot:archive.payload:record-shape:malformed',
  ],
])('%s is named', async ([, sql, expected], { filled }) => {
  await tamper(filled, sql);
  const issues = validatePortableSnapshot(filled.database, NO_PREFERENCES);
  // Puts an issue into the form used in the table. The reference is left out, so a case does not
  // check which record is named.
  const told = issues.map(({ entity, field, rule, state }) => [entity, field, rule, state].join(':'));
  // One change can disturb several records, as the map serves as a cover and as a portrait, so
  // other issues may stand beside the expected one.
  expect(told).toContain(expected);
});

test('a pinned character of another project is named', async ({ filled }) => {
  // Pins are grouped by project. Ann belongs to 'p' but is pinned under 'q', and the array below
  // also demands that this is the only issue.
  const pins = { q: { characters: ['ann'], locations: [] } };
  expect(validatePortableSnapshot(filled.database, { ...NO_PREFERENCES, pins })).toMatchObject([
    { entity: 'preferences', field: 'pins.characters', state: 'wrong-scope' },
  ]);
});
