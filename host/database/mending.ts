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
  isWhole: boolean;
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
  takeLooseRows(db, loose.rows, damaged);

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
  if (!lost.length) return { damage: 'mended', missing: [] };
  const isBeside = lost.every(({ name }) => BESIDE_TEXTS.includes(name));
  return {
    damage: isBeside ? 'history-lost' : 'texts-lost',
    missing: documents ? titlesOf(db, documents) : [],
  };
}

function readTables(db: Database, pages: FilePages): Table[] {
  const layout = pages.tree(1);
  const parts = new Map(
    layout.rows.flatMap(({ values: [, name, , root, sql] }) =>
      root ? [[name, { root, sql: String(sql) }]] : [],
    ),
  );
  const rootOf = (name: string) =>
    db.number('SELECT rootpage FROM sqlite_master WHERE name = :name', { ':name': name });
  const tables = Object.entries(TABLES).map(([name, definitions]) => {
    const part = parts.get(name);
    const columns = (part && columnsIn(name, part.sql)) ?? Object.keys(definitions);
    // Without its name it may still lie where it does in every new library. Else its pages are found later.
    const tree = part
      ? pages.tree(Number(part.root))
      : {
          ...pages.tree(layout.isWhole ? 0 : rootOf(name), (values) => fits({ name, columns }, values)),
          isWhole: layout.isWhole,
        };
    const index = parts.get(`sqlite_autoindex_${name}_1`);
    const entries = pages.tree(Number(index?.root ?? 0));
    const known = entries.isWhole
      ? new Map(entries.rows.map(({ at, values }) => [at, values[0] ?? null]))
      : null;
    return { name, columns, ...tree, known, isListed: part !== undefined };
  });
  for (const { root } of parts.values()) pages.tree(Number(root)); // nothing of the others is ours
  return tables;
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

function insert(db: Database, { name, columns }: Table, { values }: StoredRow): void {
  const row = columns.flatMap((column, i): [string, Value][] => {
    const definition = TABLES[name]?.[column];
    if (!definition) return [];
    const value = column === 'content' ? (values[i] ?? null) : readable(column, values[i] ?? null);
    if (value !== null || (i < values.length && !definition.includes('NOT NULL'))) return [[column, value]];
    // The row was cut off, or an older version needed no value here.
    return /NOT NULL(?!.*DEFAULT)/.test(definition) ? [[column, inPlaceOf(column) ?? '']] : [];
  });
  db.run(
    `INSERT OR IGNORE INTO ${name} (${row.map(([column]) => column)}) VALUES (${row.map(([column]) => `:${column}`)})`,
    Object.fromEntries(row.map(([column, value]) => [`:${column}`, value])),
  );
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

/** Of several versions of a record the newest counts, and none that the author has deleted. */
function takeLooseRows(db: Database, loose: StoredRow[], damaged: Table[]): void {
  const deleted = new Map(
    db
      .rows(
        "SELECT document_id, created_at FROM activity_events WHERE kind = 'deleted' AND restored_at IS NULL",
      )
      .map((row) => [row.document_id, String(row.created_at)]),
  );
  const timeOf = ({ columns }: Table, { values }: StoredRow) => String(values[columns.indexOf('updated_at')]);
  const placed = loose.flatMap((row) => {
    const table = damaged.find((candidate) => fits(candidate, row.values));
    return table ? { table, row, time: timeOf(table, row) } : [];
  });
  for (const { table, row, time } of placed.sort((one, other) => (one.time < other.time ? 1 : -1))) {
    if (table.name === 'documents' && (deleted.get(row.values[0] ?? null) ?? '') >= time) continue;
    insert(db, table, row);
    table.rows.push(row);
  }
}

/** A row on its own doesn't say to which table it belongs, but each table has its own pattern. */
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
