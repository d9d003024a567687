import { DOCUMENT_TYPES } from '../../shared/records/enumerations';
import { type Database, MemoryDatabase, type Row, type Value } from './engine';
import { FilePages, type StoredRow } from './filePages';
import { MOMENTS } from './gaps';
import { HISTORY } from './schema/references';
import { TABLES } from './schema/tables';

export interface Table {
  name: string;
  /** In the order in which its rows hold them. */
  columns: string[];
  rows: StoredRow[];
  /** The first values of the rows that its index knows, by their numbers; null where that is damaged too. */
  known: Map<number, Value> | null;
  /** Where its pages begin; 0 when nothing says it. */
  root: number;
  isWhole: boolean;
  /** The rows of which a part is gone. */
  torn: Row[];
  /** Whether the file knows its name. */
  isListed: boolean;
}

/** Our own tables, as far as the file leads to them. */
export function readTables(db: Database, pages: FilePages): Table[] {
  const found = pages.tree(1, 'table', (rows) => rows.every(({ values }) => isPart(values)));
  // The first page may come from another database.
  const isAnother = found.isWhole && !found.rows.some(({ values }) => values[1] === 'documents');
  const layout = isAnother ? { rows: [], isWhole: false } : found;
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

/** Whether a block was lost that SQLite doesn't miss, since it lay inside a text. */
export function hasGap(db: MemoryDatabase): boolean {
  const size = db.number('PRAGMA page_size');
  const tables = db.rows("SELECT name, rootpage FROM sqlite_master WHERE type = 'table'");
  const ours = tables.filter(({ name }) => TABLES[String(name)] && !HISTORY.includes(String(name)));
  return db.withImage(({ buffer, byteOffset, length }) => {
    const pages = new FilePages(Buffer.from(buffer, byteOffset, length), size);
    return ours.some(({ rootpage }) => pages.hasGap(Number(rootpage)));
  });
}

/** A line of the list that every database begins with. */
export const isPart = ([type, , , root, , ...others]: Value[]): boolean =>
  ['table', 'index', 'view', 'trigger'].includes(String(type)) && typeof root === 'number' && !others.length;

export const isKnown = ({ at, values }: StoredRow, { known }: Table): boolean => known?.get(at) === values[0];

/** A row on its own doesn't say to which table it belongs: an index may know it, and each table has its own pattern. */
export function ownerOf(row: StoredRow, tables: Table[]): Table | undefined {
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
  if (!runsNothing(sql)) return null;
  const db = MemoryDatabase.empty();
  try {
    db.run(sql.replace(/\bCOLLATE\s+\w+/gi, ''));
    const columns = db.rows(`PRAGMA table_info(${table})`);
    return columns.length ? columns.map(({ name }) => String(name)) : null;
  } catch {
    return null;
  } finally {
    db.close();
  }
}

/**
 * Whether a part of a library is a table or an index that takes all rows as ours do. Another program's order may be
 * unknown here, and what has to be unique or one of a few values there would refuse the author's next chapter.
 */
export const holdsRowsAlone = (sql: string): boolean =>
  runsNothing(sql) &&
  !/\bCOLLATE\b/i.test(sql) &&
  // Only tags have names and colours that not every row may have.
  (!/\b(UNIQUE|CHECK)\b/i.test(sql) || /^CREATE (TABLE|UNIQUE INDEX \S+\s+ON) \W?tags\b/i.test(sql));

/** Whether it has no expression: one that a stranger wrote may never end. */
function runsNothing(sql: string): boolean {
  const plain = sql
    .replace(/'[^']*'|"[^"]*"|`[^`]*`|\[[^\]]*\]|(['"`[]).*/gs, 'x$1') // the last has no end
    .replace(/\s+/g, ' ')
    .replace(/CHECK ?\( ?\w+ IN ?\([\w, ]*\) ?\)/gi, ''); // one of a few values
  return (
    /^CREATE (TABLE |(UNIQUE )?INDEX [^()]*\([\w, ]*\)$)/i.test(plain) &&
    !/\b(AS|CHECK|SELECT|LIKE|GLOB|CONFLICT)\b|DEFAULT ?\(|[;'"`[]|--|\/\*/i.test(plain)
  );
}

const isDocumentType = (type: string): boolean => DOCUMENT_TYPES.some((known) => known === type);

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
      // The beginning of a note looks alike.
      if (name === 'documents' && column === 'type' && values.length < columns.length)
        return isDocumentType(value);
      if (column.endsWith('_path')) return /[\\/]/.test(value);
      return !definition.includes("'{}'") || /^(\{.*\})?$/s.test(value);
    })
  );
}
