/*
 * Tests how documents are listed, saved, created, changed and deleted, against a real workspace
 * database. Each database test starts from the rows of `fill`, often damages or extends them with
 * raw SQL through `tamper`, calls the workspace's methods, and compares the replies with what a
 * later read returns. Several tests reopen the workspace or read again after a failure, to show
 * what was really stored. The expected values depend on the ids, sort orders and ages in `fill`,
 * so a change there affects many tests.
 */
import { setImmediate } from 'node:timers/promises';
import { describe, expect } from 'vitest';
import type { DocumentRecord, DocumentSaveInput } from '../../../shared/records';
import type { LorewickDatabase } from '../../workspace/lorewickDatabase';
import { openAgain, tamper, test } from '../testWorkspace';
import { collectDocumentDescendantIds } from './delete';
import { readDocumentsAhead } from './read';

/**
 * The project "p" with the book "b": chapter "one", part "part" with the chapters "x" and "y", chapter "two".
 * One note belongs to chapter "x", another to no document. The project "q" has the book "other".
 */
const fill = (ws: LorewickDatabase) =>
  tamper(
    ws,
    `INSERT INTO projects (id, name, created_at, updated_at) VALUES ('p', 'Salt', '', ''), ('q', 'Tar', '', '');
     INSERT INTO documents (id, project_id, parent_id, type, title, content, sort_order, created_at, updated_at)
     VALUES ('b', 'p', NULL, 'manuscript', 'Salt', '', 0, '1', '1'),
       ('one', 'p', 'b', 'chapter', 'One', '<p>One</p>', 0, '1', '1'),
       ('part', 'p', 'b', 'part', 'Part I', '', 1, '1', '1'),
       ('two', 'p', 'b', 'chapter', 'Two', '<p>Two</p>', 2, '1', '1'),
       ('x', 'p', 'part', 'chapter', 'X', '<p>X</p>', 0, '1', '1'),
       ('y', 'p', 'part', 'chapter', 'Y', '<p>Y</p>', 1, '1', '1'),
       ('note', 'p', 'x', 'note', 'On X', '', 0, '1', '1'),
       ('idea', 'p', NULL, 'note', 'Idea', '', 0, '2', '2'),
       ('other', 'q', NULL, 'manuscript', 'Tar', '', 0, '1', '1');`,
  );

/**
 * The defaults describe chapter "one". A test that passes just another id therefore also writes
 * this title and text into that document.
 */
const save = (ws: LorewickDatabase, input: Partial<DocumentSaveInput>) =>
  ws.saveDocument({ id: 'one', title: 'One', content: '<p>One</p>', wordCount: 1, ...input });

const column = (ws: LorewickDatabase, sql: string) =>
  ws.database.rows(sql).map((row) => Object.values(row)[0]);

test('A project is listed by kind, place and age', async ({ ws }) => {
  await fill(ws);
  // Without the tag tables, the empty project still lists, because `asListed` returns before it
  // creates a `TagStore`. Project "p" has rows and so reaches the missing tables.
  await tamper(
    ws,
    "DROP TABLE tag_assignments; DROP TABLE tags; INSERT INTO projects VALUES ('e','','','','','')",
  );
  expect(ws.getDocuments('e')).toEqual([]);
  expect(() => ws.getDocuments('p')).toThrow('TAGS_NOT_INITIALIZED');
  const reopened = await openAgain(ws);
  // Type outranks position, so the part comes before chapter "one" despite its higher sort order.
  // Chapters "one" and "x" tie in both sort order and age and keep the order they were read in;
  // the two notes tie in sort order, and the older comes first.
  expect(reopened.getDocuments('p').map(({ id }) => id)).toEqual([
    'b',
    'part',
    'one',
    'x',
    'y',
    'two',
    'note',
    'idea',
  ]);
});

test('A list read again holds what changed anew and everything else as it was', async ({ ws }) => {
  await fill(ws);
  const byId = () => new Map(ws.getDocuments('p').map((document) => [document.id, document]));
  const before = byId();
  // Reverses the returned array, which must be a copy: otherwise the cached list would be reversed
  // for the next reader.
  ws.getDocuments('p').reverse();
  expect([...byId().values()]).toEqual([...before.values()]);

  // Leaves `updated_at` and the text of "one" alone, so the next read takes the text from the
  // previous list while the new sort order still has to appear.
  await tamper(
    ws,
    "UPDATE documents SET sort_order = 7 WHERE id = 'one'; DELETE FROM documents WHERE id = 'y'",
  );
  const after = byId();
  expect(after.get('one')).toMatchObject({ content: '<p>One</p>', sortOrder: 7 });
  expect(after.has('y')).toBe(false);
  // Compares by identity: "one" is a new object, while every other remaining document must be the
  // very object of the earlier list.
  expect([...after.values()].filter((document) => document !== before.get(document.id))).toHaveLength(1);

  const undone = ws.coordinateWorkspaceMutation(async () => {
    expect(() =>
      ws.database.savepoint(() => {
        ws.database.run("UPDATE documents SET content = '' WHERE id = 'one'");
        // The text shrinks from 10 bytes to 0 under an unchanged `updated_at`. The differing
        // length is what makes `readChangedRows` fetch it again.
        expect(byId().get('one')?.content).toBe('');
        throw new Error('Undone');
      }),
    ).toThrow('Undone');
    // Had the list read inside the savepoint been cached, the emptied text could survive the
    // rollback here.
    expect(byId().get('one')).toBe(after.get('one'));
    await ws.persist();
  });
  await undone;
});

test('A list read ahead is the same, and holds what changes meanwhile', async ({ ws }) => {
  await fill(ws);
  // Together with the 8 documents of "p" this makes 128 rows, which are read in steps of 50, 50
  // and 28 before an empty step ends the loop. The falling sort orders run against the order of
  // insertion, so the rows must be sorted after reading.
  await tamper(
    ws,
    `INSERT INTO documents (id, project_id, type, title, content, sort_order, created_at, updated_at)
     WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 120)
     SELECT 'note ' || i, 'p', 'note', i, '', -i, '', '' FROM n`,
  );
  const expected = ws.getDocuments('p');
  await readDocumentsAhead(ws, 'p');
  expect(ws.getDocuments('p')).toEqual(expected);

  const ahead = readDocumentsAhead(ws, 'p');
  await setImmediate(); // by now, `readDocumentsAhead` has read the chapter that changes next
  // Changes the database after `readDocumentsAhead` took its `stamp`. The list it caches is thus
  // already outdated, and `getDocuments` has to notice that and read again.
  ws.database.run("UPDATE documents SET title = 'Won' WHERE id = 'one'");
  await ahead;
  expect(ws.getDocuments('p').find(({ id }) => id === 'one')?.title).toBe('Won');
});

describe('Saving', () => {
  // Blank titles get a name that depends on the type. In the last case a null status keeps the old
  // value, whereas the scene type and source address are cleared by null and the subtitle by a
  // blank text.
  test.for<[string, Partial<DocumentSaveInput>, Partial<DocumentRecord>]>([
    ['a blank title', { title: '  ' }, { title: 'Untitled Chapter' }],
    ['a blank title of a note', { id: 'idea', title: '' }, { title: 'Untitled Note' }],
    ['a blank title of a book', { id: 'b', title: '' }, { title: 'Untitled' }],
    ['fields left out', {}, { sceneType: 'dialogue', status: 'revision', subtitle: 'S', sourceUrl: 'u' }],
    [
      'cleared fields',
      { sceneType: null, status: null as never, subtitle: ' ', sourceUrl: null },
      { sceneType: null, status: 'revision', subtitle: null, sourceUrl: null },
    ],
  ])('%s', async ([, input, expected], { ws }) => {
    await fill(ws);
    // Gives the fields values first, as a field that was left out could otherwise be lost without
    // the test noticing.
    await tamper(
      ws,
      "UPDATE documents SET scene_type = 'dialogue', status = 'revision', subtitle = 'S', source_url = 'u'",
    );
    const { document } = await save(ws, input);
    expect(document).toMatchObject(expected);
    // Compares the reply with a read from a reopened workspace, so a value that was returned but
    // not stored would fail.
    expect((await openAgain(ws)).getDocumentById(document.id)).toEqual(document);
  });

  test('changes the tags with the text, or neither', async ({ ws }) => {
    await fill(ws);
    const { workspacePath } = ws;
    const tag = await ws.getTags().createTag({ workspacePath, name: 'Sea', colorKey: 'blue' });
    const owner = { entityType: 'document' as const, projectId: 'p', entityId: 'b' };
    const tagEdit = { workspacePath, owner, expectedIds: [], tagIds: [tag.id] };
    await save(ws, { id: 'b', tagEdit });
    // The same `tagEdit` still expects no tags, but the first save has assigned one. The conflict
    // must also keep the new text from being stored.
    await expect(save(ws, { id: 'b', content: 'lost', tagEdit })).rejects.toThrow('TAGS_ASSIGNMENT_CONFLICT');
    // The book is first in the list because its type ranks highest. Its text is the default of
    // `save`, written by the first call.
    expect(ws.getDocuments('p')[0]).toMatchObject({
      content: '<p>One</p>',
      canonicalTags: [{ name: 'Sea' }],
    });
    // One entry for two calls: the failed save must leave no trace in the log.
    expect(ws.listActivities('p')).toHaveLength(1);
  });

  test('an unknown document fails', async ({ ws }) => {
    await expect(save(ws, { id: 'gone' })).rejects.toThrow('Document not found: gone');
  });
});

// Positive goals are rounded, so 0.3 is kept as 0, while an exact 0 and negative numbers clear the
// goal.
test.for([
  [1234.5, 1235],
  [0.3, 0],
  [0, null],
  [-10, null],
  [null, null],
] as const)('A word goal of %s is kept as %s', async ([wordGoal, kept], { ws }) => {
  await fill(ws);
  expect((await ws.setWordGoal({ documentId: 'one', wordGoal })).document.wordGoal).toBe(kept);
});

describe('A note', () => {
  // An expected null stands for a rejected change. Fields left out keep their value, blank tags
  // become null, and a null parent detaches the note. The last three parents fail for different
  // reasons: one doesn't exist, one lies in project "q", and a part isn't among `NOTE_PARENTS`.
  test.for([
    [
      { parentId: 'two', tags: ' sea, salt ' },
      { parentId: 'two', tags: 'sea, salt' },
    ],
    [{ tags: ' ' }, { parentId: 'x', tags: null }],
    [{ parentId: null }, { parentId: null, tags: 'old' }],
    [{ parentId: 'gone' }, null],
    [{ parentId: 'other' }, null],
    [{ parentId: 'part' }, null],
  ] as const)('changed by %j becomes %j', async ([change, expected], { ws }) => {
    await fill(ws);
    await tamper(ws, "UPDATE documents SET tags = 'old'");
    const changed = ws.updateNoteMetadata({ documentId: 'note', ...change });
    if (expected) expect((await changed).document).toMatchObject(expected);
    else await expect(changed).rejects.toThrow('Notes can only link to a book, chapter, scene, or post');
  });

  test('whose chapter was deleted can be detached, coloured, and nothing else can', async ({ ws }) => {
    await fill(ws);
    // Deletes the chapter alone, so the note keeps a `parent_id` that leads nowhere. Even a change
    // of tags then fails, because the parent is checked again; setting it to null gets past the
    // check.
    await ws.deleteDocument({ documentId: 'x' });
    await expect(ws.updateNoteMetadata({ documentId: 'note', tags: 'sea' })).rejects.toThrow(
      'Notes can only',
    );
    await ws.updateNoteMetadata({ documentId: 'note', parentId: null });
    const { document } = await ws.setNoteColor({ documentId: 'idea', colorId: 'sage' });
    // A new colour doesn't count as an edit: `updatedAt` keeps the value from `fill`.
    expect(document).toMatchObject({ noteColorId: 'sage', updatedAt: '2' });
    await expect(ws.setNoteColor({ documentId: 'one', colorId: 'sage' })).rejects.toThrow(
      'Only notes support custom colors.',
    );
  });
});

test.for([
  [{ type: 'note' }, { title: 'New Note', articleKind: null }],
  [
    { type: 'research', articleKind: 'blog', sourceUrl: 'u' },
    { title: 'New Research', articleKind: null, sourceUrl: 'u' },
  ],
  [{ type: 'article' }, { title: 'New Post', articleKind: 'blog' }],
  [
    { type: 'article', articleKind: 'newsletter', parentId: 'b' },
    { title: 'New Issue', parentId: 'b' },
  ],
] as const)('Created from %j: %j', async ([input, expected], { ws }) => {
  await fill(ws);
  const { document, documents } = await ws.createWorkspaceDocument({ projectId: 'p', ...input });
  // Status, content and sort order aren't passed to the insert, so these values are the defaults
  // of the columns.
  expect(document).toMatchObject({ ...expected, status: 'draft', content: '', sortOrder: 0 });
  // A single document is read without tags, whereas the list adds `canonicalTags`, which is empty
  // for a new document.
  expect(documents).toContainEqual({ ...document, canonicalTags: [] });
  expect(ws.listActivities('p')).toMatchObject([{ kind: 'created', documentId: document.id }]);
});

describe('Deleting', () => {
  test('a book takes all that lies in it, and its items with their links, but nothing else', async ({
    ws,
  }) => {
    await fill(ws);
    // Link 3 names a character with the same id as the item "ring". It must survive, which shows
    // that links are matched by type as well as id. Link 2 goes with chapter "one", and link 1
    // with the item it points to.
    await tamper(
      ws,
      `INSERT INTO items (id, project_id, manuscript_id, name, created_at, updated_at) VALUES
         ('ring', 'p', 'b', 'Ring', '', ''), ('map', 'p', NULL, 'Map', '', '');
       INSERT INTO characters (id, project_id, manuscript_id, name, created_at, updated_at)
         VALUES ('ann', 'p', 'b', 'Ann', '', '');
       INSERT INTO links (id, project_id, source_type, source_id, target_type, target_id, created_at, updated_at)
         VALUES ('1', 'p', 'character', 'ann', 'item', 'ring', '', ''), ('2', 'p', 'document', 'one', 'character', 'ann', '', ''),
         ('3', 'p', 'character', 'ring', 'item', 'map', '', '');`,
    );
    const left = await ws.deleteDocument({ documentId: 'b' });
    // The note under chapter "x" is a descendant of the book and goes too; "idea" has no parent
    // and stays.
    expect(left.map(({ id }) => id)).toEqual(['idea']);
    expect(column(ws, 'SELECT id FROM items')).toEqual(['map']);
    expect(column(ws, 'SELECT id FROM links')).toEqual(['3']);
    // The character belongs to the deleted book but is kept, unlike the book's items.
    expect(column(ws, 'SELECT id FROM characters')).toEqual(['ann']);
    expect(ws.getDocuments('q')).toHaveLength(1);
  });

  test('a part leaves its chapters in its place', async ({ ws }) => {
    await fill(ws);
    const documents = await ws.deleteDocument({ documentId: 'part' });
    const chapters = documents.filter(({ type }) => type === 'chapter');
    // The part was at 1, so "x" and "y" take 1 and 2. That pushes "two" from 2 to 3, while "one"
    // lies before the part and isn't touched.
    expect(chapters.map(({ id, parentId, sortOrder }) => [id, parentId, sortOrder])).toEqual([
      ['one', 'b', 0],
      ['x', 'b', 1],
      ['y', 'b', 2],
      ['two', 'b', 3],
    ]);
  });

  // The first four cases fail in the checks of `dissolvePart`, before any write. In the last, "x"
  // still gets the highest safe integer and is updated, then "y" would exceed it, so the savepoint
  // has to undo the move of "x".
  test.for<[string, string]>([
    ["UPDATE documents SET type = 'section' WHERE id = 'x'", "Cannot safely preserve this Part's children."],
    ["UPDATE documents SET project_id = 'q' WHERE id = 'x'", "Cannot safely preserve this Part's children."],
    [
      "UPDATE documents SET parent_id = 'one' WHERE id = 'part'",
      "Cannot safely preserve this Part's children.",
    ],
    ["UPDATE documents SET sort_order = -1 WHERE id = 'two'", "Cannot safely preserve this Part's order."],
    [
      `UPDATE documents SET sort_order = ${2 ** 53 - 1} WHERE id = 'part'`,
      'Part order exceeds supported range.',
    ],
  ])('a part fails whole after %s', async ([damage, failure], { ws }) => {
    await fill(ws);
    await tamper(ws, damage);
    // Taken after the damage, so the comparison covers just what the failed deletion might have
    // changed.
    const before = ws.getDocuments('p');
    await expect(ws.deleteDocument({ documentId: 'part' })).rejects.toThrow(failure);
    expect(ws.getDocuments('p')).toEqual(before);
    expect(ws.listActivities('p')).toEqual([]);
  });

  test('finds each document once, after what lies under it, even in a circle', () => {
    const links = { b: 'y', y: 'x', x: 'b', z: 'x', other: null };
    const documents = Object.entries(links).map(([id, parentId]) => ({ id, parentId }) as DocumentRecord);
    // From "b" the walk goes to "x" and on to "y", whose child "b" counts as visited from the
    // start. So "y" comes first, then its sibling "z", then their parent "x"; "b" itself isn't
    // returned.
    expect(collectDocumentDescendantIds('b', documents)).toEqual(['y', 'z', 'x']);
  });
});
