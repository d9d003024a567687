import { describe, expect } from 'vitest';
import type { TagAssignmentEdit, TagEntityType } from '../../../shared/records';
import type { LorewickDatabase } from '../../workspace/lorewickDatabase';
import { openAgain, tamper, test } from '../testWorkspace';

/** A project "p" with the book "b", its chapter "ch", notes, and characters "c" (in no book) and "odd" (in "ch"). */
const fill = (ws: LorewickDatabase) =>
  tamper(
    ws,
    `INSERT INTO projects (id, name, created_at, updated_at) VALUES ('p', 'Salt', '', '');
     INSERT INTO documents (id, project_id, parent_id, type, title, created_at, updated_at) VALUES
       ('b', 'p', NULL, 'manuscript', 'Salt', '', ''), ('ch', 'p', 'b', 'chapter', 'One', '', ''),
       ('n', 'p', NULL, 'note', 'Idea', '', ''), ('lost', 'p', 'gone', 'note', 'Lost', '', '');
     INSERT INTO characters (id, project_id, manuscript_id, name, created_at, updated_at) VALUES
       ('c', 'p', NULL, 'Ann', '', ''), ('odd', 'p', 'ch', 'Bo', '', '');`,
  );

const edit = (
  ws: LorewickDatabase,
  entityType: TagEntityType,
  entityId: string,
  expectedIds: string[],
  tagIds: string[],
): TagAssignmentEdit => ({
  workspacePath: ws.workspacePath,
  owner: { entityType, projectId: 'p', entityId },
  expectedIds,
  tagIds,
});

describe('A tag', () => {
  test('has one name however it is written', async ({ ws }) => {
    const { workspacePath } = ws;
    const make = (name: string) => ws.getTags().createTag({ workspacePath, name, colorKey: 'red' });
    const street = await make(' Straße ');
    expect(street).toMatchObject({ name: 'Straße', normalizedName: 'strasse', colorKey: 'red' });
    await expect(make('STRASSE')).rejects.toThrow('TAGS_DUPLICATE_NAME');
    const renamed = await ws.getTags().renameTag({ workspacePath, id: street.id, name: 'STRASSE' });
    expect(renamed.name).toBe('STRASSE');
    expect((await openAgain(ws)).getTags().listTags({ workspacePath })).toEqual([
      { ...renamed, usageCount: 0, typeCounts: {} },
    ]);
  });

  test.for([
    ['𝔘'.repeat(80), null],
    ['a'.repeat(81), 'TAGS_INVALID_NAME'],
    ['two\tcolumns', 'TAGS_INVALID_NAME'],
    ['  ', 'TAGS_INVALID_NAME'],
  ] as const)('is refused for a name that cannot be shown: %s', async ([name, failure], { ws }) => {
    const made = ws.getTags().createTag({ workspacePath: ws.workspacePath, name, colorKey: 'red' });
    if (failure) await expect(made).rejects.toThrow(failure);
    else expect((await made).name).toBe(name);
  });

  test('is never read or changed for another workspace', async ({ ws }) => {
    const elsewhere = { workspacePath: '/elsewhere', name: 'x', colorKey: 'red' as const };
    expect(() => ws.getTags().listTags(elsewhere)).toThrow('TAGS_WORKSPACE_CHANGED');
    await expect(ws.getTags().createTag(elsewhere)).rejects.toThrow('TAGS_WORKSPACE_CHANGED');
  });
});

describe('Assignments', () => {
  test('change only from what the editor saw, and go with their tag or entity', async ({ ws }) => {
    await fill(ws);
    const { workspacePath } = ws;
    const tags = ws.getTags();
    const [one, two] = await Promise.all(
      ['one', 'two'].map((name) => tags.createTag({ workspacePath, name, colorKey: 'blue' })),
    ).then((made) => made.map(({ id }) => id) as [string, string]);
    await tags.saveAssignments(edit(ws, 'character', 'c', [], [one, two]));
    await tags.saveAssignments(edit(ws, 'document', 'n', [], [one]));
    const stale = tags.saveAssignments(edit(ws, 'character', 'c', [one], []));
    await expect(stale).rejects.toThrow('TAGS_ASSIGNMENT_CONFLICT');

    const owner = { entityType: 'character', projectId: 'p', entityId: 'c' } as const;
    expect(tags.assignmentState(owner).assignedIds).toEqual([one, two].sort());
    expect(tags.assignmentState({ ...owner, entityId: null }).assignedIds).toEqual([]);
    expect(ws.getCharactersByProject('p')[0]?.canonicalTags?.map(({ name }) => name)).toEqual(['one', 'two']);

    await tags.deleteTag({ workspacePath, id: two });
    expect(tags.assignmentState(owner).assignedIds).toEqual([one]);
    await tamper(ws, "DELETE FROM characters WHERE id = 'c'");
    expect(tags.listTags({ workspacePath })).toMatchObject([{ usageCount: 1, typeCounts: { document: 1 } }]);
  });

  test.for([
    ['a chapter has no tags of its own', 'document', 'ch', [], 'TAGS_TARGET_MISSING'],
    ['the tag is gone', 'character', 'c', ['gone'], 'TAGS_TAG_MISSING'],
    ['an id comes twice', 'character', 'c', ['x', 'x'], 'TAGS_ASSIGNMENT_INVALID'],
    ['contributors are not tagged this way', 'author', 'c', [], 'TAGS_ASSIGNMENT_INVALID'],
  ] as const)('are refused when %s', async ([, kind, id, tagIds, failure], { ws }) => {
    await fill(ws);
    const saved = ws.getTags().saveAssignments(edit(ws, kind, id, [], [...tagIds]));
    await expect(saved).rejects.toThrow(failure);
  });
});

test("A tag's page tells where each thing belongs and whether it can be opened", async ({ ws }) => {
  await fill(ws);
  const { workspacePath } = ws;
  const { id } = await ws.getTags().createTag({ workspacePath, name: 'sea', colorKey: 'teal' });
  const tagged = { document: ['b', 'ch', 'lost'], character: ['c', 'odd'] };
  const rows = Object.entries(tagged).flatMap(([kind, ids]) =>
    ids.map((entity) => `('${id}', '${kind}', '${entity}', '2024-05-01')`),
  );
  await tamper(ws, `INSERT INTO tag_assignments VALUES ${rows.join(', ')}`);
  const salt = { id: 'b', title: 'Salt' };
  expect(ws.getTags().getDetail({ workspacePath, id })).toMatchObject({
    tag: { name: 'sea', usageCount: 5 },
    books: [salt],
    entities: [
      { entityId: 'b', group: 'books', books: [salt], available: true, documentType: 'manuscript' },
      { entityId: 'ch', group: 'manuscript', books: [salt], available: true },
      { entityId: 'lost', group: 'notes', books: [], available: false },
      { entityId: 'c', group: 'characters', name: 'Ann', books: [], available: true },
      { entityId: 'odd', group: 'characters', books: [], available: false },
    ],
  });
  expect(ws.getTags().getDetail({ workspacePath, id: 'gone' })).toBeNull();
});

test.for([
  ["INSERT INTO tags VALUES ('t', 'sea ', 'sea', 'red', '2024-05-01', '2024-05-01')"],
  ["INSERT INTO tags VALUES ('t', 'Sea', 'SEA', 'red', '2024-05-01', '2024-05-01')"],
  ["INSERT INTO tag_assignments VALUES ('t', 'character', 'gone', '2024-05-01')"],
  ['DROP TABLE tag_assignments'],
])('Damaged tags keep the workspace closed and its file as it was: %s', async ([damage = ''], { ws }) => {
  await tamper(ws, damage);
  await expect(openAgain(ws)).rejects.toThrow('TAGS_INTEGRITY_INVALID');
});
