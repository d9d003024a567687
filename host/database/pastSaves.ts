import type { Database } from './engine';

/**
 * Every opened library leaves in its file under which mark it has saved, and how often, the newest at the end. Whoever
 * opens that file and saves leaves the others as they are: so one file tells whether it holds all that another held.
 */
export const PAST_SAVES = 'past_saves';

/** So many openings are remembered. Of an older one a file no longer says that it holds its work. */
const REMEMBERED = 200;

function readSaves(db: Database): [mark: string, count: number][] {
  const row = db.first('SELECT value FROM workspace_settings WHERE key = :key', { ':key': PAST_SAVES });
  const saves = String(row?.value).matchAll(/\b(\w+):(\d+)/g);
  return [...saves].map(([, mark = '', count]) => [mark, Number(count)]);
}

export function noteSave(db: Database, mark: string): void {
  const saves = readSaves(db);
  const [, count] = saves.find(([one]) => one === mark) ?? [mark, 0];
  const others = saves.filter(([one]) => one !== mark).slice(1 - REMEMBERED);
  db.run(`INSERT OR REPLACE INTO workspace_settings (key, value, updated_at) VALUES (:key, :value, :now)`, {
    ':key': PAST_SAVES,
    ':value': [...others, [mark, count + 1]].map((save) => save.join(':')).join(' '),
    ':now': new Date().toISOString(),
  });
}

/** For a library that has lost something: it holds no longer all that was saved into it. */
export const forgetSaves = (db: Database): void =>
  db.run('DELETE FROM workspace_settings WHERE key = :key', { ':key': PAST_SAVES });

/** Whether one library was made from what the other one is now. */
export function holdsAllOf(one: Database, other: Database): boolean {
  const [mark, count] = readSaves(other).at(-1) ?? [];
  return readSaves(one).some(([known, later]) => known === mark && later >= Number(count));
}
