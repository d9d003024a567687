import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { LorewickDatabase } from '../../workspace/lorewickDatabase';
import { migrateSchema } from '../../workspace/migrate';
import { type Database, MemoryDatabase } from '../engine';
import { applySchema } from './apply';

const open = (fixture = '') => {
  const db = MemoryDatabase.empty();
  if (fixture) db.run(fixture);
  return db;
};
const upgrade = (db: Database) => {
  applySchema(db);
  migrateSchema(db);
  return db;
};
const layout = (db: Database) => db.rows('SELECT type, name, sql FROM sqlite_master ORDER BY name');

// The tables of the first version that the upgrade reads or extends.
const FIRST_LAYOUT = `
  CREATE TABLE projects (id TEXT PRIMARY KEY, name TEXT NOT NULL, description TEXT, created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL);
  CREATE TABLE documents (id TEXT PRIMARY KEY, project_id TEXT NOT NULL, parent_id TEXT, type TEXT NOT NULL,
    title TEXT NOT NULL, content TEXT DEFAULT '', status TEXT DEFAULT 'draft', source_type TEXT, source_path TEXT,
    source_url TEXT, word_count INTEGER DEFAULT 0, created_at TEXT NOT NULL, updated_at TEXT NOT NULL);
  CREATE TABLE authors (id TEXT PRIMARY KEY, project_id TEXT NOT NULL, name TEXT NOT NULL, bio TEXT DEFAULT '',
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL);
  CREATE TABLE ai_memories (id TEXT PRIMARY KEY, project_id TEXT NOT NULL, category TEXT NOT NULL DEFAULT 'other',
    content TEXT NOT NULL, created_at TEXT NOT NULL, updated_at TEXT NOT NULL);
  INSERT INTO projects VALUES ('p', 'Sea', NULL, '2024', '2024');
  INSERT INTO authors VALUES ('a', 'p', 'Ann', '', '2024', '2024');
  INSERT INTO ai_memories VALUES ('m', 'p', 'other', 'The lamp is red', '2024', '2024');`;

const addDocument = (
  db: Database,
  id: string,
  type: string,
  parent: string | null,
  createdAt: string,
  title = id,
) =>
  db.run(
    `INSERT INTO documents (id, project_id, parent_id, type, title, created_at, updated_at)
     VALUES (:id, 'p', :parent, :type, :title, :at, :at)`,
    { ':id': id, ':parent': parent, ':type': type, ':title': title, ':at': createdAt },
  );

test('the first layout gains what it lacks and keeps every row', () => {
  const db = open(FIRST_LAYOUT);
  addDocument(db, 'book', 'manuscript', null, '2024');
  upgrade(db);
  expect(db.first('SELECT project_type FROM projects')).toEqual({ project_type: 'novel' });
  expect(db.first('SELECT sort_order, manuscript_status, tags, subtitle FROM documents')).toEqual({
    sort_order: 0,
    manuscript_status: 'draft',
    tags: '',
    subtitle: null,
  });
  expect(db.first('SELECT role, custom_role, entity_kind FROM authors')).toEqual({
    role: 'author',
    custom_role: '',
    entity_kind: 'person',
  });
  expect(db.first('SELECT content, manuscript_id FROM ai_memories')).toEqual({
    content: 'The lamp is red',
    manuscript_id: null,
  });
  const columns = (table: string, of: Database) =>
    of.rows(`PRAGMA table_info(${table})`).map(({ name }) => name);
  const fresh = upgrade(open());
  for (const table of ['projects', 'documents', 'authors', 'ai_memories']) {
    expect(columns(table, db).sort()).toEqual(columns(table, fresh).sort());
  }
});

test('a workspace of the first layout opens with its book in place', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'lorewick-'));
  try {
    const db = open(FIRST_LAYOUT);
    addDocument(db, 'book', 'manuscript', null, '2024', 'The Lamp');
    addDocument(db, 'one', 'chapter', 'book', '2024');
    await writeFile(join(folder, 'lorewick.db'), db.withImage(Buffer.from));
    const ws = new LorewickDatabase(folder);
    await ws.initialize();
    const { project, documents, onboardingComplete } = await ws.getWorkspaceSnapshot();
    expect(project?.name).toBe('Sea');
    expect(documents.map(({ title }) => title)).toEqual(['The Lamp', 'one']);
    expect(onboardingComplete).toBe(false);
  } finally {
    await rm(folder, { recursive: true });
  }
});

test('a second run changes neither the layout nor a row', () => {
  const db = open(FIRST_LAYOUT);
  addDocument(db, 'one', 'chapter', 'book', '2024-01');
  addDocument(db, 'two', 'chapter', 'book', '2024-02');
  upgrade(db);
  const before = { layout: layout(db), changes: db.changes };
  upgrade(db);
  expect({ layout: layout(db), changes: db.changes }).toEqual(before);
  expect(db.number('PRAGMA user_version')).toBe(0);
});

describe('chapters without an order', () => {
  const orders = (db: Database) =>
    Object.fromEntries(
      db.rows('SELECT id, sort_order FROM documents').map((row) => [row.id, row.sort_order]),
    );
  const chapters = () => {
    const db = upgrade(open(FIRST_LAYOUT));
    addDocument(db, 'late', 'chapter', 'book', '2024-03');
    addDocument(db, 'early', 'part', 'book', '2024-01');
    addDocument(db, 'inner', 'chapter', 'early', '2024-02');
    addDocument(db, 'scene', 'scene', 'book', '2024-02');
    return db;
  };

  test('are numbered by age under each parent', () => {
    expect(orders(upgrade(chapters()))).toEqual({ early: 0, late: 1, inner: 0, scene: 0 });
  });
  test('keep their places once any of them has one', () => {
    const db = chapters();
    db.run("UPDATE documents SET sort_order = 4 WHERE id = 'early'");
    expect(orders(upgrade(db))).toEqual({ early: 4, late: 0, inner: 0, scene: 0 });
  });
});

test.each([
  ['novel', 'Newsletter 12', null, 'newsletter'],
  ['novel', 'newsletter 12', null, null],
  ['novel', 'Newsletters', null, null],
  ['newsletter', 'Spring', '', 'newsletter'],
  ['newsletter', 'Spring', 'novel', 'novel'],
])('in a project of type %s the book "%s" of kind %s gets the kind %s', (project, title, kind, expected) => {
  const db = upgrade(open(FIRST_LAYOUT));
  addDocument(db, 'book', 'manuscript', null, '2024', title);
  db.run('UPDATE projects SET project_type = :type', { ':type': project });
  db.run('UPDATE documents SET manuscript_kind = :kind', { ':kind': kind });
  upgrade(db);
  expect(db.first('SELECT manuscript_kind FROM documents')).toEqual({ manuscript_kind: expected });
});
