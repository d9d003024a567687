import { MemoryDatabase, type Row } from './engine';

/** What an author can go on without: the texts themselves are elsewhere. */
const HISTORY = ['document_revisions', 'activity_events'];

/** Lost history is gone; everything else that was damaged could be mended. */
export type Damage = 'none' | 'mended' | 'history-lost';

/** Of one table with its indexes, else of everything. */
function isSound(db: MemoryDatabase, table = '1'): boolean {
  try {
    return db.first(`PRAGMA quick_check(${table})`)?.quick_check === 'ok';
  } catch {
    return false;
  }
}

/**
 * A block that a disk has lost may show a full library as an empty one, or refuse every save, while all texts are still
 * there. Indexes are made anew from them, and a damaged history keeps what can be read of it; anything else is refused.
 * Whoever calls it owns the answered database, and no longer the one that it gave.
 */
export function mend(database: MemoryDatabase): { database: MemoryDatabase; damage: Damage } {
  if (isSound(database)) return { database, damage: 'none' };
  try {
    database.run('REINDEX');
  } catch {} // what it could not mend is found now
  if (isSound(database)) return { database, damage: 'mended' };
  try {
    return { database: rebuilt(database), damage: 'history-lost' };
  } catch (error) {
    throw new Error('Database failed integrity probe.', { cause: error });
  } finally {
    database.close();
  }
}

/** A new database with all that the damaged one holds, but for lost parts of its history. */
function rebuilt(damaged: MemoryDatabase): MemoryDatabase {
  const whole = MemoryDatabase.empty();
  try {
    // Tables first: what belongs to them would run with every row, or slow it down.
    const parts = damaged.rows(
      "SELECT type, name, sql FROM sqlite_master WHERE sql <> '' ORDER BY type <> 'table', rowid",
    );
    whole.savepoint(() => {
      for (const { type, name, sql } of parts) {
        whole.run(String(sql));
        if (type === 'table') copyRows(damaged, whole, String(name));
      }
    });
    if (!isSound(whole)) throw new Error('The rebuilt database is damaged too.');
    return whole;
  } catch (error) {
    whole.close();
    throw error;
  }
}

function copyRows(damaged: MemoryDatabase, whole: MemoryDatabase, table: string): void {
  const isWhole = isSound(damaged, table);
  if (!isWhole && !HISTORY.includes(table)) throw new Error(`${table} has lost rows.`);
  const rows = isWhole ? damaged.rows(`SELECT * FROM ${table} ORDER BY rowid`) : readableRows(damaged, table);
  for (const row of rows) {
    const columns = Object.keys(row);
    whole.run(
      // What is left of a row at the edge of the damage may be none.
      `INSERT OR IGNORE INTO ${table} (${columns}) VALUES (${columns.map((column) => `:${column}`)})`,
      Object.fromEntries(columns.map((column) => [`:${column}`, row[column] ?? null])),
    );
  }
}

/** The rows of a table from both its ends, up to the damage between them. */
function readableRows(db: MemoryDatabase, table: string): Row[] {
  const found = new Map<number, Row>();
  for (const order of ['ASC', 'DESC']) {
    try {
      // One by one: a longer answer would be lost with its first damaged row.
      const rowids = `SELECT rowid AS at FROM ${table} WHERE rowid ${order === 'ASC' ? '>' : '<'} :at
        ORDER BY rowid ${order} LIMIT 1`;
      let at = order === 'ASC' ? 0 : Number.MAX_SAFE_INTEGER;
      for (;;) {
        const next = Number(db.first(rowids, { ':at': at })?.at);
        // Within the damage the order of the rows is lost too.
        if (!(order === 'ASC' ? next > at : next < at)) break;
        at = next;
        const row = db.first(`SELECT * FROM ${table} WHERE rowid = :at`, { ':at': at });
        if (row) found.set(at, row);
      }
    } catch {} // here begins the damage
  }
  return [...found].sort(([one], [other]) => one - other).map(([, row]) => row);
}
