/*
 * Builds the workspaces that the portable tests work on and makes them comparable after an export
 * and import. `fillWorkspace` writes linked records by SQL, and `deleteSome` can then remove some
 * of them so that dangling ids remain. The `portable` fixture exports the filled workspace and
 * opens what it imports, closing it again afterwards. `everyRow` turns a workspace into sorted
 * text without its paths, and `underOldIds` does the same for an imported one and puts the old ids
 * back, so that the two results can be compared.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { PortableAuthorPreferences } from '../../shared/records';
import { countWordsOfHtml } from '../../shared/text/countWordsOfHtml';
import type { Database } from '../database/engine';
import { tamper, test as workspaceTest } from '../database/testWorkspace';
import { LorewickDatabase } from '../workspace/lorewickDatabase';
import { WorkspaceManager } from '../workspace/workspaceManager';
import { PORTABLE_TAGS_PATH, parsePortableYaml, spec } from './format';
import type { PortableManifest } from './manifest';
import { PortableBackupService } from './service';

export const NO_PREFERENCES: PortableAuthorPreferences = { fields: {}, pins: {}, kinds: [], hiddenKinds: [] };

/**
 * The single quotes belong to the value, so it can stand in SQL as it is.
 */
const T = "'2026-01-02T03:04:05.678Z'";
/**
 * Builds the markup of a mention. `more` is placed directly after the last attribute, so it must
 * begin with a blank.
 */
const mention = (type: string, id: string, label: string, more = '') =>
  `<span data-entity-mention="true" data-entity-type="${type}" data-entity-id="${id}" data-label="${label}"${more}>${label}</span>`;

/** SQL for records of every kind, with values that are difficult to export: markup, other alphabets, empty texts. */
const library = (picture: string) => `
  INSERT INTO projects (id, name, description, created_at, updated_at) VALUES
    ('p', 'Αλάτι: "Salt"/1', 'a < b & c &lt;', ${T}, ${T}), ('q', 'αλάτι- "salt"-1', NULL, ${T}, ${T});
  INSERT INTO media_assets (id, project_id, title, file_path, mime_type, created_at, updated_at) VALUES
    ('map', 'p', 'Map', '${picture}', 'image/png', ${T}, ${T});
  INSERT INTO documents (id, project_id, parent_id, type, title, content, sort_order, layout_settings,
      cover_image_path, manuscript_kind, section_kind, subtitle, tags, created_at, updated_at) VALUES
    ('book', 'p', NULL, 'manuscript', 'Salt 🧂', '<p>Blurb</p>', 0, '{"bookCovers":{"spine":"map","back":null},"x":1}',
      '${picture}', 'novel', NULL, NULL, '', ${T}, ${T}),
    ('letters', 'p', NULL, 'manuscript', 'Letters', '', 2, NULL, NULL, 'newsletter', NULL, NULL, '', ${T}, ${T}),
    ('part', 'p', 'book', 'part', 'One', NULL, 0, NULL, NULL, NULL, NULL, NULL, '', ${T}, ${T}),
    ('chapter', 'p', 'part', 'chapter', 'CON', '<p>She <strong>met</strong> ${mention('character', 'ann', 'Ann')}, <span data-comment-id="remark">late</span>.</p><p></p><p>See <a href="https://x.org/a%20(b)">that</a> and <a href="notes.md">this</a>.</p><pre>

  two blanks, &lt;script&gt; and [a](b)</pre><figure data-author-image="" data-media-id="map" data-file-path="${picture}" data-align="center" class="author-image-block author-image-block--center"><img src="${picture}" alt="A map"><figcaption></figcaption></figure><p data-scene-break="true">* * *</p>', 0, NULL, NULL, NULL, NULL, '', 'a, b', ${T}, ${T}),
    ('scene', 'p', 'chapter', 'scene', 'Scene', '<p>1. Not a list</p><ol type="a"><li><p><mark data-color="#ff0">One</mark></p></li></ol>', 0, NULL, NULL, NULL, NULL, NULL, '', ${T}, ${T}),
    ('epigraph', 'p', 'book', 'section', 'Epigraph', '', 3, NULL, NULL, NULL, 'epigraph', NULL, '', ${T}, ${T}),
    ('idea', 'p', 'chapter', 'note', '[map](maps/north.png)', '<p>x</p>', 0, NULL, NULL, NULL, NULL, NULL, '', ${T}, ${T}),
    ('idea2', 'p', NULL, 'note', '[MAP](maps/north.png)', '', 0, NULL, NULL, NULL, NULL, NULL, '', ${T}, ${T}),
    ('tides', 'p', 'book', 'research', 'Tides', '', 0, NULL, NULL, NULL, NULL, NULL, '', ${T}, ${T}),
    ('issue', 'p', 'letters', 'article', 'Issue', '', 0, NULL, NULL, NULL, NULL, NULL, '', ${T}, ${T});
  INSERT INTO characters (id, project_id, manuscript_id, name, biography, fears, aliases, portrait_media_id,
      first_appearance_doc_id, home_location_id, custom_fields, created_at, updated_at) VALUES
    ('ann', 'p', 'book', 'Ann 👩🏽‍🚀', 'plain', '[laughs](quietly) and [x]: y', 'A, Annie', 'map', 'chapter', 'town', '{"f":"v"}', ${T}, ${T}),
    ('bo', 'p', NULL, 'Bo', NULL, '', '', NULL, NULL, NULL, '{}', ${T}, ${T});
  INSERT INTO timeline_events (id, project_id, manuscript_id, title, description, primary_location_id, created_at, updated_at) VALUES
    ('storm', 'p', 'book', 'Storm', 'wind', 'town', ${T}, ${T});
  INSERT INTO locations (id, project_id, manuscript_id, parent_location_id, name, timeline_event_ids, created_at, updated_at) VALUES
    ('town', 'p', 'book', NULL, 'Town', '["storm"]', ${T}, ${T}), ('inn', 'p', 'book', 'town', 'Inn', '[]', ${T}, ${T});
  INSERT INTO items (id, project_id, manuscript_id, name, created_at, updated_at) VALUES ('lamp', 'p', 'book', 'Lamp', ${T}, ${T});
  INSERT INTO authors (id, project_id, name, bio, created_at, updated_at) VALUES ('me', 'p', 'Me', 'I.', ${T}, ${T});
  INSERT INTO secrets (id, project_id, title, created_at, updated_at) VALUES ('why', 'p', 'Why', ${T}, ${T});
  INSERT INTO organizations (id, project_id, name, purpose, created_at, updated_at) VALUES ('guild', 'p', 'Guild', 'Pilots', ${T}, ${T});
  INSERT INTO ai_memories (id, project_id, manuscript_id, category, content, created_at, updated_at) VALUES
    ('fact', 'p', 'book', 'plot', 'The lamp is red', ${T}, ${T});
  INSERT INTO reference_entries (id, type, content, content_format, title, search_text, display_sort, created_at, updated_at) VALUES
    ('index', 'word', 'kedge', 'plain', 'Index', 'kedge\nindex\n\n\n', 'index', ${T}, ${T}),
    ('quote', 'excerpt', '<p>Low <em>water</em></p>', 'html', '', 'low water\n\n\n\n', 'low water', ${T}, ${T});
  INSERT INTO document_comments (id, project_id, document_id, body, excerpt, created_at, updated_at) VALUES
    ('remark', 'p', 'chapter', 'How [late](x)?', 'late', ${T}, ${T});
  INSERT INTO document_revisions (id, document_id, project_id, title, content, word_count, created_at) VALUES
    ('r1', 'chapter', 'p', 'CON', '<p>She met Ann.</p>', 3, ${T});
  INSERT INTO links (id, project_id, source_type, source_id, target_type, target_id, relation, label, created_at, updated_at) VALUES
    ('l1', 'p', 'character', 'ann', 'timeline_event', 'storm', 'related', '[x](y)', ${T}, ${T}),
    ('l2', 'p', 'item', 'lamp', 'document', 'idea2', 'about', NULL, ${T}, ${T});
  INSERT INTO document_authors VALUES ('book', 'me');
  INSERT INTO reference_books VALUES ('quote', 'book');
  INSERT INTO tags VALUES ('t1', 'Ω', 'ω', 'blue', ${T}, ${T}), ('t2', 'Sea', 'sea', 'green', ${T}, ${T});
  INSERT INTO tag_assignments VALUES ('t1', 'character', 'ann', ${T}), ('t2', 'character', 'ann', ${T}),
    ('t2', 'reference', 'quote', ${T});`;

/**
 * The content of the map file. It has to be written as latin1, where the first character is one
 * byte; as UTF-8 it would become two.
 */
export const PICTURE = '\x89PNG a map';

/** Fills a workspace with records of every kind. */
export async function fillWorkspace(ws: LorewickDatabase): Promise<void> {
  const folder = join(ws.workspacePath, 'media');
  mkdirSync(folder, { recursive: true });
  // The colon and the blank in the name are deliberate: the path also stands in SQL, in HTML
  // attributes and in a cover column, and has to survive each of them.
  writeFileSync(join(folder, 'Map: 1.png'), PICTURE, 'latin1');
  // Removes the documents and projects that the workspace already has, so that those in `library`
  // are the only ones.
  await tamper(ws, `DELETE FROM documents; DELETE FROM projects; ${library(join(folder, 'Map: 1.png'))}`);
  await ws.coordinateWorkspaceMutation(async () => {
    // The SQL above sets no word counts, so they are calculated here from the content. A document
    // whose content is NULL is counted as an empty text.
    for (const { id = null, content } of ws.database.rows('SELECT id, content FROM documents'))
      ws.database.run('UPDATE documents SET word_count = :words WHERE id = :id', {
        ':words': countWordsOfHtml(String(content ?? '')),
        ':id': id,
      });
    // Names the biography of Ann, whose row holds only the word 'plain'. The formatted text is
    // saved through the store, because it lives apart from the row, in the workspace settings that
    // `richTexts` reads.
    const target = {
      workspacePath: ws.workspacePath,
      entityType: 'character',
      entityId: 'ann',
      fieldKey: 'biography',
      projectId: 'p',
      manuscriptId: 'book',
    } as const;
    const store = ws.getEntityRichText();
    const html = `<p>Born in ${mention('location', 'town', 'Town', ' data-project-id="p"')}.</p><p><em>Left</em> early.</p>`;
    // The save has to state what it expects to replace, so `resolve` is asked for that immediately
    // before.
    store.applySave({ ...target, html, expected: store.resolve(target).expected });
    await ws.persist();
  });
}

/** Deletes a chapter and a book whose ids remain in other records. */
export async function deleteSome(ws: LorewickDatabase): Promise<void> {
  // Needs a workspace from `fillWorkspace`, since the rows refer to its records. 'gone' is a book
  // with an author and a character, 'lost' a chapter with a scene, a note, a revision and a
  // character that first appears in it. The event 'forgotten' and the character 'nobody' are ids
  // that have no record in these fixtures at all.
  await tamper(
    ws,
    `INSERT INTO documents (id, project_id, parent_id, type, title, content, sort_order, created_at, updated_at) VALUES
       ('gone', 'p', NULL, 'manuscript', 'Tar', '', 1, ${T}, ${T}),
       ('lost', 'p', 'book', 'chapter', 'Cut', '<p>What was cut</p>', 4, ${T}, ${T}),
       ('orphan', 'p', 'lost', 'scene', 'Orphan', '<p>What was not</p>', 0, ${T}, ${T});
     INSERT INTO links (id, project_id, source_type, source_id, target_type, target_id, relation, created_at, updated_at)
       VALUES ('l3', 'p', 'item', 'lamp', 'character', 'bo', 'related', ${T}, ${T});
     INSERT INTO document_revisions (id, document_id, project_id, title, content, word_count, created_at) VALUES
       ('r2', 'lost', 'p', 'Cut', '<p>Older still</p>', 1, ${T});
     INSERT INTO document_authors VALUES ('gone', 'me');
     UPDATE documents SET parent_id = 'lost' WHERE id = 'idea';
     UPDATE characters SET manuscript_id = 'gone', first_appearance_doc_id = 'lost' WHERE id = 'bo';
     UPDATE locations SET timeline_event_ids = '["storm","forgotten"]' WHERE id = 'town';
     UPDATE documents SET content = content || '<p>${mention('character', 'nobody', 'Nobody')}</p>' WHERE id = 'chapter';`,
  );
  // These two go through the workspace's own deletion instead of SQL, so the tests see what a real
  // deletion leaves behind.
  await ws.deleteDocument({ documentId: 'lost' });
  await ws.deleteDocument({ documentId: 'gone' });
}

interface Portable {
  /** An empty folder for exports. */
  destination: string;
  service: PortableBackupService;
  /**
   * Exports into `destination` unless another folder is given, and returns the path of the result.
   * The path is empty if the service returns no result.
   */
  exportTo(destination?: string): Promise<string>;
  /**
   * Imports an exported folder and returns the new workspace already initialized. The fixture
   * closes it, so a test need not.
   */
  importFrom(root: string): Promise<LorewickDatabase>;
}

/** `filled` is the workspace `ws` with records of every kind. `portable` exports it, and imports folders. */
export const test = workspaceTest.extend<{ filled: LorewickDatabase; portable: Portable }>({
  filled: async ({ ws }, use) => {
    await fillWorkspace(ws);
    await use(ws);
  },
  // Works on the same workspace object as `filled`, so a change that a test makes to `filled`
  // before exporting is part of the export.
  portable: async ({ filled: ws }, use) => {
    const folder = mkdtempSync(join(tmpdir(), 'lorewick-portable-'));
    const destination = join(folder, 'exports');
    mkdirSync(destination);
    // Keeps the manager's data in the temporary folder, away from the workspace under test.
    const manager = new WorkspaceManager(join(folder, 'data'), ws.workspacePath);
    const service = new PortableBackupService({ current: () => ws, manager: () => manager });
    // Remembers each imported database, because they have to be closed before the folder is
    // removed.
    const opened: LorewickDatabase[] = [];
    await use({
      destination,
      service,
      async exportTo(target = destination) {
        // An export needs a ticket from `source`, so each one asks for a new ticket. The callback
        // at the end supplies the target folder.
        const { ticket } = await service.source(1);
        const result = await service.export(1, ticket, NO_PREFERENCES, async () => target);
        return result?.path ?? '';
      },
      async importFrom(root) {
        // The import has two steps: the preview reads the chosen folder and yields a ticket, and
        // the confirmation uses this ticket to create the workspace.
        const preview = await service.preview(1, async () => root);
        const { path } = await service.confirm(1, preview?.ticket ?? '', 'Again');
        const imported = new LorewickDatabase(path);
        await imported.initialize();
        opened.push(imported);
        return imported;
      },
    });
    // Runs once the test has finished with the fixture. The databases are closed one after the
    // other, and the folder with all exports is removed last.
    for (const database of opened) await database.closeWhenIdle();
    rmSync(folder, { recursive: true });
  },
});

/**
 * The cast only satisfies the type; the parsed content is not checked against it.
 */
export const readManifest = (root: string): PortableManifest =>
  parsePortableYaml(readFileSync(join(root, '.lorewick/manifest.yaml'), 'utf8')) as never;

/** All exported rows of a workspace as JSON, by table, with a hash of each file's content in place of its path. */
export function everyRow({ database: db, workspacePath }: LorewickDatabase): Record<string, string[]> {
  // Takes the location of the workspace out of a text, then replaces each path to a stored file by
  // the hash of its bytes. A path ends at a quote or an angle bracket, so '§/media/Map: 1.png' in
  // an image's src is read whole, blank included. Two workspaces thus give the same text if their
  // files have the same content, whatever the files are called. A missing file makes the read
  // throw.
  const withFiles = (text: string) =>
    text
      .replaceAll(workspacePath, '§')
      .replace(/§\/(?:media|attachments|covers|imports)\/[^"<]+/g, (path) => {
        const content = readFileSync(path.replace('§', workspacePath));
        return createHash('sha256').update(content).digest('hex');
      });
  // The replacer sees each string before JSON escapes its quotes. Working on the finished JSON
  // would add a backslash to the end of a path in an attribute, and the file would not be found.
  // Sorting makes the result independent of the order in which the database returns rows.
  const read = (sql: string) =>
    db
      .rows(sql)
      .map((row) => JSON.stringify(row, (_, value) => (typeof value === 'string' ? withFiles(value) : value)))
      .sort();
  // The two tag tables are added by name to those from `spec`, and 'formatted' holds rich texts,
  // which have no table of their own.
  return Object.fromEntries([
    ...[...spec.map(({ table }) => table), 'tags', 'tag_assignments'].map((table) => [
      table,
      read(`SELECT * FROM ${table}`),
    ]),
    ['formatted', richTexts(db)],
  ]);
}

/**
 * Compares only the key and the HTML of each setting; whatever else the stored value holds is left
 * out.
 */
const richTexts = (db: Database): string[] =>
  db
    .rows("SELECT key, value FROM workspace_settings WHERE key LIKE 'entity_rich_text:%'")
    .map(({ key, value }) => JSON.stringify([key, JSON.parse(String(value)).richHtml]))
    .sort();

/** An imported workspace's rows with their ids from before the export, matched by order, which an import keeps. */
export function underOldIds(imported: LorewickDatabase, root: string): Record<string, string[]> {
  const { records } = readManifest(root);
  const { tags } = JSON.parse(readFileSync(join(root, PORTABLE_TAGS_PATH), 'utf8'));
  // An id in the manifest begins with the type and one separating character. For the type
  // 'character' the first 10 characters are cut off, which leaves the id from the database.
  const oldIds = Object.fromEntries(
    spec.map(({ table, type }) => [
      table,
      records.filter((entry) => entry.type === type).map(({ id }) => id.slice(type.length + 1)),
    ]),
  );
  // The ids of tags come from their own file, so they are added to those from the manifest.
  oldIds.tags = tags.map(({ id }: { id: string }) => id);
  // All tables form one text, so that replacing an id also reaches each reference to it in other
  // tables, in markup and in the keys of settings.
  let text = JSON.stringify(everyRow(imported));
  for (const [table, old] of Object.entries(oldIds)) {
    // Rows without an id, as in tables that only join two records, have nothing to replace.
    const fresh = imported.database
      .rows(`SELECT * FROM ${table}`)
      .flatMap(({ id }) => (id ? String(id) : []));
    old.sort();
    // Both lists are sorted and paired by position: with the old ids 'ann' and 'bo', the lower new
    // id becomes 'ann' and the higher one 'bo'. This holds only while an import gives out ids in
    // the order of the old ones. A new id without a partner becomes '?', so that a comparison
    // shows the surplus record.
    fresh.sort().forEach((id, index) => {
      text = text.replaceAll(id, old[index] ?? '?');
    });
  }
  // `everyRow` sorted the rows while they had their new ids, so they have to be sorted again under
  // the old ones.
  return Object.fromEntries(
    Object.entries<string[]>(JSON.parse(text)).map(([table, rows]) => [table, rows.sort()]),
  );
}
