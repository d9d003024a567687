import type { PortableAuthorPreferences } from '../../shared/records';
import type { Database } from '../database/engine';
import { clearDanglingReferences, isDangling } from '../database/schema/references';
import { type PortableData, RecordIndex, rowsOf } from './data';
import { isRecord, LIMIT, spec } from './format';
import { archivedActivities, keepsToBook } from './validate';

/**
 * Removes references to deleted records from the copy that is exported. The workspace itself keeps them, in case a
 * record is restored. References that a record can't do without remain, and the validation reports them.
 */
export function pruneLostReferences(db: Database): void {
  clearDanglingReferences(db);
  // A scene must have a parent. Those whose chapter was deleted are exported as notes.
  db.run(
    `UPDATE documents SET type = 'note' WHERE type = 'scene' AND ${isDangling('parent_id', 'documents')}`,
  );
  db.run(
    `UPDATE documents SET parent_id = NULL
     WHERE type IN ('note', 'research', 'article') AND (${isDangling('parent_id', 'documents')}
       OR parent_id IN (SELECT id FROM documents WHERE type = 'note'))`,
  );
  db.run(`DELETE FROM document_authors WHERE ${isDangling('document_id', 'documents')}`);
  db.run(`DELETE FROM document_authors WHERE ${isDangling('author_id', 'authors')}`);
  pruneJson(db, 'locations', 'timeline_event_ids', 'timeline_events', (ids, exists) =>
    Array.isArray(ids) ? ids.filter(exists) : ids,
  );
  pruneJson(db, 'documents', 'layout_settings', 'media_assets', (settings, exists) => {
    if (!isRecord(settings) || !isRecord(settings.bookCovers)) return settings;
    const covers = Object.entries(settings.bookCovers).map(([role, id]) => [role, exists(id) ? id : null]);
    return { ...settings, bookCovers: Object.fromEntries(covers) };
  });
}

/** The most files for records in a folder. The rest is for imported originals, and pictures within texts. */
const MOST_FILES = LIMIT.files - 1000;

/**
 * Removes the oldest revisions of each text if the folder can't hold them all, because without this, the author of many
 * books could export nothing. Returns how many are left out.
 */
export function pruneOldRevisions(db: Database): number {
  const count = (table: string) => db.number(`SELECT count(*) FROM ${table}`);
  const revisions = count('document_revisions');
  const others = spec
    .filter(({ table }) => table !== 'document_revisions')
    // Each record takes up to three files, as a revision does, but a mere connection two.
    .map(({ table, folder }) => count(table) * (folder.startsWith('Connections') ? 2 : 3))
    .reduce((sum, files) => sum + files, archivedActivities(db).length * 3);
  const room = Math.max(0, Math.floor((MOST_FILES - others) / 3));
  if (revisions <= room) return 0;
  db.run(
    `DELETE FROM document_revisions WHERE id NOT IN (SELECT id FROM
       (SELECT id, row_number() OVER (PARTITION BY document_id ORDER BY rowid DESC) AS age FROM document_revisions)
     ORDER BY age LIMIT :room)`,
    { ':room': room },
  );
  return revisions - room;
}

/** Removes links between an item and a record of another book, as after a move: an import would refuse them. */
export function pruneItemLinks(data: PortableData): void {
  const index = new RecordIndex(data);
  data.links = rowsOf(data, 'links').filter((link) => keepsToBook(link, index));
}

function pruneJson(
  db: Database,
  table: string,
  column: string,
  target: string,
  prune: (value: unknown, exists: (id: unknown) => boolean) => unknown,
): void {
  const ids = new Set<unknown>(db.rows(`SELECT id FROM ${target}`).map(({ id }) => id));
  const exists = (id: unknown) => ids.has(id);
  for (const row of db.rows(`SELECT id, ${column} AS text FROM ${table} WHERE ${column} <> ''`)) {
    let value: unknown;
    try {
      value = JSON.parse(String(row.text));
    } catch {
      continue; // leave malformed JSON as it is: the validation reports it
    }
    const pruned = JSON.stringify(prune(value, exists));
    if (pruned === JSON.stringify(value)) continue;
    db.run(`UPDATE ${table} SET ${column} = :text WHERE id = :id`, {
      ':text': pruned,
      ':id': row.id ?? null,
    });
  }
}

/** Removes deleted projects, characters and locations from the author's preferences. */
export function prunePreferences(
  preferences: PortableAuthorPreferences,
  db: Database,
): PortableAuthorPreferences {
  const idsOf = (table: string) => new Set(db.rows(`SELECT id FROM ${table}`).map(({ id }) => String(id)));
  const [projects, characters, locations] = ['projects', 'characters', 'locations'].map(idsOf);
  const ofProjects = <Entry>(map: Record<string, Entry>) =>
    isRecord(map) ? Object.entries(map).filter(([id]) => projects?.has(id)) : [];
  const present = (ids: string[], known: Set<string> | undefined) =>
    Array.isArray(ids) ? ids.filter((id) => known?.has(id)) : ids;
  return {
    ...preferences,
    fields: Object.fromEntries(ofProjects(preferences.fields)),
    pins: Object.fromEntries(
      ofProjects(preferences.pins).map(([id, pins]) => [
        id,
        isRecord(pins)
          ? {
              ...pins,
              characters: present(pins.characters, characters),
              locations: present(pins.locations, locations),
            }
          : pins,
      ]),
    ),
  };
}
