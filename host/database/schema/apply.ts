import type { Database } from '../engine';
import { INDEXES, TRIGGERS } from './indexes';
import { JOINT_KEYS, TABLES } from './tables';

/** Creates missing tables, columns, indexes and triggers. Existing ones stay, except triggers that aren't ours. */
export function applySchema(db: Database): void {
  db.run('PRAGMA foreign_keys = ON'); // enforced until the first save: see `stopEnforcingKeys`
  dropForeignTriggers(db);
  for (const [table, columns] of Object.entries(TABLES)) {
    const parts = Object.entries(columns).map(([name, definition]) => `${name} ${definition}`);
    if (JOINT_KEYS[table]) parts.push(`PRIMARY KEY (${JOINT_KEYS[table]})`);
    db.run(`CREATE TABLE IF NOT EXISTS ${table} (${parts.join(', ')})`);
    addMissingColumns(db, table, columns);
  }
  for (const [index, columns] of Object.entries(INDEXES)) {
    db.run(`CREATE INDEX IF NOT EXISTS ${index} ON ${columns}`);
  }
  for (const [trigger, rule] of Object.entries(TRIGGERS)) {
    db.run(`CREATE TRIGGER IF NOT EXISTS ${trigger} ${rule}`);
  }
}

/** Drops all triggers that aren't ours. In a foreign library, one could delete the author's texts at the next save. */
export function dropForeignTriggers(db: Database): void {
  const own = new Set(Object.entries(TRIGGERS).map(([name, rule]) => `CREATE TRIGGER ${name} ${rule}`));
  for (const { name, sql } of db.rows("SELECT name, sql FROM sqlite_master WHERE type = 'trigger'")) {
    if (!own.has(String(sql).replace(/\s+/g, ' ')))
      db.run(`DROP TRIGGER "${String(name).replaceAll('"', '""')}"`);
  }
}

function addMissingColumns(db: Database, table: string, columns: Record<string, string>): void {
  const existing = new Set(db.rows(`PRAGMA table_info(${table})`).map((column) => column.name));
  for (const [name, definition] of Object.entries(columns)) {
    const fillsOldRows = !/PRIMARY KEY|NOT NULL(?!.*DEFAULT)/.test(definition);
    if (existing.has(name) || !fillsOldRows) continue;
    db.run(`ALTER TABLE ${table} ADD COLUMN ${name} ${definition.replace(/ REFERENCES .*/, '')}`);
  }
}
