import { MemoryDatabase, type Row } from './engine';

/** What an author can go on without: the texts themselves are elsewhere. */
const HISTORY = ['document_revisions', 'activity_events'];

/** From nothing to the worst. A text with a gap is a lost passage; a record that is gone is a lost text. */
export type Damage = 'none' | 'mended' | 'history-lost' | 'passages-lost' | 'texts-lost';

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
    return { database: rebuilt(database, HISTORY), damage: 'history-lost' };
  } catch {
    return { database: rebuilt(database), damage: 'texts-lost' };
  } finally {
    database.close();
  }
}

/** What `mend` says of a database that can be read only in part. */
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

/** SQLite reads nothing of a file that was cut off, unless it has its length again. Fails when too little is left. */
export const openDamaged = (file: Buffer): MemoryDatabase =>
  MemoryDatabase.open(Buffer.concat([file], Math.max(file.length, wholeSize(file))));

/** A new database with everything that the damaged one still holds. Fails when a table not in `mayLose` has lost rows. */
export function rebuilt(damaged: MemoryDatabase, mayLose?: readonly string[]): MemoryDatabase {
  const whole = MemoryDatabase.empty();
  try {
    // Tables first: what belongs to them would run with every row, or slow it down. SQLite's own can't be created.
    const parts = damaged.rows(`
      SELECT type, name, sql FROM sqlite_master WHERE sql <> '' AND name NOT GLOB 'sqlite_*'
      ORDER BY type <> 'table', rowid`);
    whole.savepoint(() => {
      for (const { type, name, sql } of parts) {
        whole.run(String(sql));
        if (type === 'table') copyRows(damaged, whole, String(name), mayLose);
      }
    });
    if (!isSound(whole)) throw new Error('The rebuilt database is damaged too.');
    return whole;
  } catch (error) {
    whole.close();
    throw error;
  }
}

function copyRows(
  damaged: MemoryDatabase,
  whole: MemoryDatabase,
  table: string,
  mayLose: readonly string[] = [table],
): void {
  const isWhole = isSound(damaged, table);
  if (!isWhole && !mayLose.includes(table)) throw new Error(`${table} has lost rows.`);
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

/** No gap between two readable rows is searched further than this. */
const LONGEST_GAP = 500_000;

/** Every row that can be read: from both ends up to the damage, and what lies between. */
function readableRows(db: MemoryDatabase, table: string): Row[] {
  const found = new Map<number, Row>();
  const take = (at: number): void => {
    const row = db.first(`SELECT * FROM ${table} WHERE rowid = :at`, { ':at': at });
    if (row) found.set(at, row);
  };
  const readOn = (from: number, isBeyond: '>' | '<'): number => {
    const order = isBeyond === '>' ? 'ASC' : 'DESC';
    const next = `SELECT rowid AS at FROM ${table} WHERE rowid ${isBeyond} :at ORDER BY rowid ${order} LIMIT 1`;
    let last = from;
    try {
      for (;;) {
        const at = Number(db.first(next, { ':at': last })?.at);
        // Within the damage the order of the rows is lost too.
        if (!(isBeyond === '>' ? at > last : at < last)) break;
        take(at);
        last = at;
      }
    } catch {} // here begins the damage
    return last;
  };
  const start = readOn(0, '>');
  const end = Math.min(readOn(Number.MAX_SAFE_INTEGER, '<'), start + LONGEST_GAP);
  for (let at = start + 1; at < end; at++) {
    try {
      take(at);
    } catch {}
  }
  return [...found].sort(([one], [other]) => one - other).map(([, row]) => row);
}
