import { readFile } from 'node:fs/promises';
import { writeWhole } from '../database/atomicFile';
import type { Database, MemoryDatabase } from '../database/engine';
import { keepDatabaseFile, timestampSlug } from '../database/keptCopies';
import { openDamaged, rebuilt } from '../database/mending';
import { forgetSaves } from '../database/pastSaves';
import { replaceLibrary } from '../database/replacing';
import { TAG_ENTITY_TABLES } from '../database/tags/rules';
import { say } from '../shell/language';

/** Puts everything that can still be read of a damaged database file in its place. The damaged file is kept. */
export async function salvageDatabase(path: string): Promise<void> {
  const damaged = openDamaged(await readFile(path));
  let whole: MemoryDatabase | null = null;
  try {
    whole = rebuilt(damaged);
    giveLostOwners(whole);
    forgetSaves(whole);
    const found = whole;
    const write = (descriptor: number) => found.withImage((image) => writeWhole(descriptor, image));
    await replaceLibrary(path, write, () => keepDatabaseFile(path, `damaged-${timestampSlug()}`));
  } finally {
    whole?.close();
    damaged.close();
  }
}

/** A chapter is shown in its book, and a book in its project: what has lost them would be there and not be seen. */
function giveLostOwners(db: Database): void {
  const name = { ':name': say('Recovered') };
  db.run(
    `INSERT INTO documents (id, project_id, type, title, created_at, updated_at)
       SELECT parent_id, min(project_id), 'manuscript', :name, min(created_at), max(updated_at)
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
  for (const [kind, table] of Object.entries(TAG_ENTITY_TABLES)) {
    db.run(`
      DELETE FROM tag_assignments WHERE tag_id NOT IN (SELECT id FROM tags)
        OR (entity_type = '${kind}' AND entity_id NOT IN (SELECT id FROM ${table}))`);
  }
}
