import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { test as plainTest } from 'vitest';
import { MemoryDatabase } from '../database/engine';

const TABLES = `
  CREATE TABLE projects (id TEXT);
  CREATE TABLE documents (id TEXT, type TEXT, content TEXT, word_count INTEGER, source_path TEXT, source_type TEXT);
  CREATE TABLE workspace_settings (key TEXT, value TEXT);`;

/** The bytes of a database file with these tables and the rows that `sql` inserts. */
export function databaseImage(sql = '', tables = TABLES): Uint8Array {
  const db = MemoryDatabase.empty();
  db.run(`${tables}${sql}`);
  const image = db.withImage((bytes) => Uint8Array.from(bytes));
  db.close();
  return image;
}

export const SOME_WRITING = `
  INSERT INTO projects VALUES ('novel');
  INSERT INTO documents (id, type, content, word_count) VALUES ('one', 'chapter', '<p>It was late.</p>', 3);`;

/** The files of a library in each condition. */
const CONDITIONS = {
  writing: { 'lorewick.db': databaseImage(SOME_WRITING) },
  empty: { 'lorewick.db': databaseImage() },
  firstSteps: {
    'lorewick.db': databaseImage("INSERT INTO workspace_settings VALUES ('onboarding_complete', 'true');"),
  },
  damaged: { 'lorewick.db': 'Dear diary, this is no database.' },
  unfinishedRestore: { '.restore-journal.json': '{"version": 1, "phase": "committing"}' },
  folder: {},
} satisfies Record<string, Record<string, string | Uint8Array>>;

export type Condition = keyof typeof CONDITIONS;

/** A temporary application data folder that a test can fill with libraries. */
export class DataFolder {
  readonly path = mkdtempSync(join(tmpdir(), 'lorewick-data-'));

  at(...names: string[]): string {
    return join(this.path, ...names);
  }

  write(name: string, content: string | Uint8Array): string {
    const path = this.at(name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, content);
    return path;
  }

  library(name: string, ...conditions: Condition[]): string {
    mkdirSync(this.at(name), { recursive: true });
    for (const condition of conditions) {
      for (const [file, content] of Object.entries(CONDITIONS[condition]))
        this.write(join(name, file), content);
    }
    return this.at(name);
  }

  /** Writes the registry file. The paths are relative to the data folder. */
  register(active: string, recent: string[] = []): void {
    const inside = (name: string) => (name.trim() ? this.at(name) : name);
    this.write(
      'the-lorewick-workspaces.json',
      JSON.stringify({ activeWorkspacePath: inside(active), recentWorkspacePaths: recent.map(inside) }),
    );
  }
}

export const test = plainTest.extend<{ data: DataFolder }>({
  // biome-ignore lint/correctness/noEmptyPattern: from this pattern, Vitest knows that the fixture needs no others
  data: async ({}, use) => {
    const data = new DataFolder();
    await use(data);
    rmSync(data.path, { recursive: true });
  },
});
