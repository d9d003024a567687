import { randomUUID } from 'node:crypto';
import { countWordsOfHtml } from '../../shared/text/countWordsOfHtml';
import { say } from '../shell/language';
import { type Database, MemoryDatabase, type Value } from './engine';
import { FilePages, type StoredRow } from './filePages';
import { GAP, inPlaceOf, MARK, MOMENTS, readable } from './gaps';
import { applySchema } from './schema/apply';
import { forgetLostReferences, HISTORY, imageColumns, tieLooseEnds } from './schema/references';
import { TABLES } from './schema/tables';

/** From nothing to the worst. A text with a gap is a lost passage; a record that is gone is a lost text. */
export type Damage = 'none' | 'mended' | 'history-lost' | 'passages-lost' | 'texts-lost';

/** What is said of a library that can be read only in part. */
export const TEXTS_LOST = 'The library has lost a part of its texts.';

/** How long a database file was when it was written, from its first 100 bytes. A copy that was cut off is shorter. */
export function wholeSize(start: Buffer): number {
  // Very old programs leave the number of pages as it was.
  const isKnown =
    start.toString('latin1', 0, 15) === 'SQLite format 3' &&
    start.readUInt32BE(24) === start.readUInt32BE(92);
  const pageSize = start.readUInt16BE(16);
  return isKnown ? start.readUInt32BE(28) * (pageSize === 1 ? 65536 : pageSize) : 0;
}

export const isCutOff = (file: Buffer): boolean => file.length >= 100 && file.length < wholeSize(file);

/** A file that is still being copied is empty or cut off, or has its length already and ends in an empty page. */
export function isWhole(file: Buffer): boolean {
  if (file.length < 100) return file.length > 0;
  return !isCutOff(file) && file.subarray(-file.readUInt16BE(16)).some((byte) => byte !== 0);
}

export interface Rescue {
  database: MemoryDatabase;
  damage: Damage;
  /** Titles of the documents that are gone, as far as the library knows them. */
  missing: string[];
}

interface Table {
  name: string;
  /** In the order in which its rows hold them. */
  columns: string[];
  rows: StoredRow[];
  /** The first values of the rows that its index knows, by their numbers; null where that is damaged too. */
  known: Map<number, Value> | null;
  /** Where its pages begin; 0 when nothing says it. */
  root: number;
  isWhole: boolean;
  /** What the rows are called of which a part is gone. */
  torn: string[];
  /** Whether the file knows its name. */
  isListed: boolean;
}

/**
 * A new database with every row of our own tables that a damaged or foreign file still holds. Nothing of the file runs:
 * its rows come from its pages, and all else is our own. Fails when it holds no library.
 */
export function rescue(file: Buffer): Rescue {
  const database = MemoryDatabase.empty();
  try {
    return { database, ...database.savepoint(() => fill(database, file)) };
  } catch (error) {
    database.close();
    throw error;
  }
}

/** What an author can go on without: no writing is in them, or only what it was before. */
const BESIDE_TEXTS = [
  ...HISTORY,
  'projects',
  'workspace_settings',
  'enabled_plugins',
  'ai_providers',
  'style_profiles',
  'media_assets',
  'links',
  'document_authors',
  'reference_books',
  'tags',
  'tag_assignments',
];

function fill(db: Database, file: Buffer): Omit<Rescue, 'database'> {
  applySchema(db);
  const pages = new FilePages(file);
  const tables = readTables(db, pages);
  for (const table of tables) for (const row of table.rows) insert(db, table, row);
  const damaged = tables.filter(({ isWhole }) => !isWhole);
  const loose = damaged.length ? pages.leftovers() : { rows: [], texts: [], strays: 0 };
  takeLooseRows(db, loose.rows, tables);
  if (damaged.some(({ name }) => name === 'documents')) removeDeleted(db);

  const lost = damaged.filter(({ known, rows, isListed }) => {
    for (const { at } of rows) known?.delete(at);
    // A single page without a meaning is the one that had the names.
    return isListed ? known?.size !== 0 : loose.strays > 1;
  });
  const documents = lost.find(({ name }) => name === 'documents');
  const isLibrary = tables.some(({ name, isListed }) => name === 'documents' && isListed);
  if ((documents || !isLibrary) && !db.number('SELECT count(*) FROM documents'))
    throw new Error('No text can be read any more.');
  if (documents) addTexts(db, loose.texts);
  giveLostOwners(db);
  if (lost.every(({ name }) => HISTORY.includes(name))) forgetLostReferences(db, imageColumns);
  else tieLooseEnds(db);
  const torn = tables.flatMap((table) => (BESIDE_TEXTS.includes(table.name) ? [] : table.torn));
  const isBeside = lost.every(({ name }) => BESIDE_TEXTS.includes(name));
  return {
    damage: !isBeside
      ? 'texts-lost'
      : torn.length
        ? 'passages-lost'
        : lost.length
          ? 'history-lost'
          : 'mended',
    missing: [...(documents ? titlesOf(db, documents) : []), ...torn],
  };
}

function readTables(db: Database, pages: FilePages): Table[] {
  const layout = pages.tree(1, 'table', (rows) => rows.every(({ values }) => isPart(values)));
  const parts = new Map(
    layout.rows.flatMap(({ values: [type, name, , root, sql] }) =>
      root ? [[name, { type, root: Number(root), sql: String(sql) }]] : [],
    ),
  );
  const rootOf = (name: string) =>
    db.number('SELECT rootpage FROM sqlite_master WHERE name = :name', { ':name': name });
  const tables = Object.entries(TABLES).map(([name, definitions]): Table => {
    const part = parts.get(name);
    const index = pages.tree(parts.get(`sqlite_autoindex_${name}_1`)?.root ?? 0, 'index');
    return {
      name,
      columns: (part && columnsIn(name, part.sql)) ?? Object.keys(definitions),
      rows: [],
      known: index.isWhole ? new Map(index.rows.map(({ at, values }) => [at, values[0] ?? null])) : null,
      // Without its name it may still lie where it does in every new library. Else its pages are found later.
      root: part?.root ?? (layout.isWhole ? 0 : rootOf(name)),
      isWhole: layout.isWhole,
      torn: [],
      isListed: part !== undefined,
    };
  });
  for (const table of tables) {
    const isOurs = (row: StoredRow) => ownerOf(row, [table, ...tables]) === table;
    // Those of an older version may fit nowhere.
    const isStrange = (row: StoredRow) => table.isListed && !isPart(row.values) && !ownerOf(row, tables);
    const { rows, isWhole } = pages.tree(
      table.root,
      'table',
      (found) => !found.length || found.some(isOurs) || found.every(isStrange),
    );
    table.rows = rows;
    if (!rows.every((row) => isKnown(row, table))) table.known = null; // it is older, or that of another table
    if (table.isListed) table.isWhole = isWhole && (table.known?.size ?? 0) <= rows.length;
  }
  // Nothing of the others is ours.
  for (const [name, { type, root }] of parts)
    if (type === 'index' || !TABLES[String(name)]) pages.tree(root, type === 'index' ? 'index' : 'table');
  return tables;
}

/** A line of the list that every database begins with. */
const isPart = ([type, , , root, , ...others]: Value[]): boolean =>
  ['table', 'index', 'view', 'trigger'].includes(String(type)) && typeof root === 'number' && !others.length;

const isKnown = ({ at, values }: StoredRow, { known }: Table): boolean => known?.get(at) === values[0];

/** A row on its own doesn't say to which table it belongs: an index may know it, and each table has its own pattern. */
function ownerOf(row: StoredRow, tables: Table[]): Table | undefined {
  const fitting = tables.filter((table) => fits(table, row.values));
  return (
    fitting.find((table) => isKnown(row, table)) ??
    fitting.find(({ columns }) => columns.length === row.values.length) ??
    fitting[0] ??
    tables.find((table) => isKnown(row, table)) // a part of it is lost
  );
}

/** Older versions had them in another order. Null for what is no such table. */
function columnsIn(table: string, sql: string): string[] | null {
  if (!holdsRowsAlone(sql)) return null;
  const db = MemoryDatabase.empty();
  try {
    db.run(sql);
    const columns = db.rows(`PRAGMA table_info(${table})`);
    return columns.length ? columns.map(({ name }) => String(name)) : null;
  } catch {
    return null;
  } finally {
    db.close();
  }
}

/** Whether a part of a library is a table or an index without any expression: one that a stranger wrote may never end. */
export function holdsRowsAlone(sql: string): boolean {
  const plain = sql
    .replace(/'[^']*'|"[^"]*"|`[^`]*`|\[[^\]]*\]/g, 'x')
    .replace(/\s+/g, ' ')
    .replace(/CHECK ?\( ?\w+ IN ?\([\w, ]*\) ?\)/gi, ''); // one of a few values
  return (
    /^CREATE (TABLE |(UNIQUE )?INDEX [^()]*\([\w, ]*\)$)/i.test(plain) &&
    !/\b(AS|CHECK|SELECT|LIKE|GLOB|CONFLICT)\b|DEFAULT ?\(|;|--|\/\*/i.test(plain)
  );
}

function insert(db: Database, { name, columns, torn }: Table, { values }: StoredRow): void {
  const before = db.changes;
  let isTorn = false;
  const row = columns.flatMap((column, i): [string, Value][] => {
    const definition = TABLES[name]?.[column];
    if (!definition) return [];
    const value = column === 'content' ? (values[i] ?? null) : readable(column, values[i] ?? null);
    isTorn ||= value !== (values[i] ?? null);
    if (value !== null || (values[i] === null && !definition.includes('NOT NULL'))) return [[column, value]];
    // The row was cut off, or an older version needed no value here.
    return /NOT NULL(?!.*DEFAULT)/.test(definition) ? [[column, inPlaceOf(column) ?? '']] : [];
  });
  db.run(
    `INSERT OR IGNORE INTO ${name} (${row.map(([column]) => column)}) VALUES (${row.map(([column]) => `:${column}`)})`,
    Object.fromEntries(row.map(([column, value]) => [`:${column}`, value])),
  );
  const { title, name: called } = Object.fromEntries(row);
  if (isTorn && db.changes > before) torn.push(String(title || called || MARK.trim()));
}

/** What is left of chapters whose beginning is lost, with their titles and places, comes into a book of its own. */
function addTexts(db: Database, texts: string[]): void {
  const book = randomUUID();
  for (const text of texts) {
    const [beforeDates = ''] = text.split(/\d{4}-\d\d-\d\dT[\d:.]+Z/, 1); // they are stored behind the text
    const html = beforeDates.slice(0, beforeDates.lastIndexOf('>') + 1).replace(GAP, MARK);
    if (html.includes('\ufffd\ufffd') || countWordsOfHtml(html) < FEWEST_WORDS) continue;
    db.run(
      `INSERT INTO documents (id, project_id, parent_id, type, title, content, word_count, created_at, updated_at)
         SELECT :id, project_id, :book, 'chapter', :title, :html, :words, max(created_at), max(updated_at)
         FROM documents GROUP BY project_id ORDER BY count(*) DESC LIMIT 1`,
      {
        ':id': randomUUID(),
        ':book': book,
        ':title': say('Recovered'),
        ':html': html,
        ':words': countWordsOfHtml(html),
      },
    );
  }
}

const FEWEST_WORDS = 20;

/** Of several versions of a record the newest counts. */
function takeLooseRows(db: Database, loose: StoredRow[], tables: Table[]): void {
  const candidates = [...tables.filter(({ isWhole }) => !isWhole), ...tables];
  const placed = loose.flatMap((row) => {
    const table = isPart(row.values) ? undefined : ownerOf(row, candidates);
    if (!table || table.isWhole || (table.known && !isKnown(row, table))) return [];
    return { table, row, time: String(row.values[table.columns.indexOf('updated_at')] ?? '') };
  });
  for (const { table, row } of placed.sort(
    (one, other) => Number(one.time < other.time) - Number(one.time > other.time),
  )) {
    insert(db, table, row);
    table.rows.push(row);
  }
}

/** What the author has deleted still lies in the file for a while. */
const removeDeleted = (db: Database): void =>
  db.run(`
    DELETE FROM documents WHERE EXISTS (
      SELECT 1 FROM activity_events WHERE document_id = documents.id AND kind = 'deleted' AND restored_at IS NULL
        AND activity_events.created_at >= documents.updated_at
    )`);

function fits({ name, columns }: Pick<Table, 'name' | 'columns'>, values: Value[]): boolean {
  const definitions = TABLES[name] ?? {};
  return (
    values.length <= columns.length &&
    columns.every((column, i) => {
      const definition = definitions[column] ?? '';
      const value = values[i];
      if (value === undefined && MOMENTS.includes(column)) return true;
      if (value === undefined) return !/PRIMARY KEY|NOT NULL(?!.*DEFAULT)/.test(definition);
      if (value === null) return !/PRIMARY KEY|NOT NULL/.test(definition);
      if (!definition.startsWith('TEXT')) return typeof value === 'number';
      if (typeof value !== 'string') return false;
      if (/^id$|_id$/.test(column) && /\s/.test(value)) return false;
      if (column.endsWith('_at')) return /^\d{4}/.test(value);
      if (column.endsWith('_path')) return /[\\/]/.test(value);
      return !definition.includes("'{}'") || /^(\{.*\})?$/s.test(value);
    })
  );
}

/** A chapter is shown in its book, and a book in its project: what has lost them would be there and not be seen. */
function giveLostOwners(db: Database): void {
  const name = { ':name': say('Recovered') };
  db.run(`
    UPDATE documents SET project_id = (SELECT project_id FROM documents GROUP BY 1 ORDER BY count(*) DESC LIMIT 1)
    WHERE project_id = ''`);
  db.run(
    `INSERT INTO documents (id, project_id, type, title, created_at, updated_at)
       SELECT parent_id, min(project_id), 'manuscript', coalesce(
           (SELECT document_title FROM activity_events WHERE document_id = documents.parent_id
            ORDER BY created_at DESC LIMIT 1), :name), min(created_at), max(updated_at)
       FROM documents
       WHERE type IN ('chapter', 'part', 'section') AND parent_id NOT IN (SELECT id FROM documents)
       GROUP BY parent_id`,
    name,
  );
  db.run(
    `INSERT INTO projects (id, name, created_at, updated_at)
       SELECT project_id, :name, min(created_at), max(updated_at)
       FROM documents WHERE project_id NOT IN (SELECT id FROM projects) GROUP BY project_id`,
    name,
  );
}

/** The history knows them. Where no index says what there was, it has to tell that too. */
function titlesOf(db: Database, { known }: Table): string[] {
  const lost = known && new Set(known.values());
  return db
    .rows(`
      SELECT id, title, max(created_at) FROM (
        SELECT document_id AS id, title, created_at FROM document_revisions
        UNION ALL SELECT document_id, document_title, created_at FROM activity_events WHERE document_id <> ''
      ) AS history
      WHERE id NOT IN (SELECT id FROM documents) AND NOT EXISTS (
        SELECT 1 FROM activity_events
        WHERE document_id = history.id AND kind = 'deleted' AND restored_at IS NULL
      ) GROUP BY id`)
    .filter(({ id = null }) => !lost || lost.has(id))
    .map(({ title }) => String(title));
}
