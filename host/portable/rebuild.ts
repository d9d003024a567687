/*
 * Turns the rows and files of a scanned portable folder into a new workspace in which each record
 * has a new id. Assets are checked and copied first, then all rows are rewritten in memory, and
 * only then is the database filled, in one synchronous step that a savepoint can undo. One table
 * of old and new ids serves all stages, while the scanned rows keep their old ids, because later
 * stages still look records up by them. The last function serves the export instead: it names the
 * two locations behind a scope conflict.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { getDefaultEnabledPluginIds } from '../../shared/features/rules';
import type { PortableValidationDetails } from '../../shared/portableFailures';
import type {
  PortableAuthorPreferences,
  PortableLocationProblem,
  ReferenceEntryRecord,
} from '../../shared/records';
import { validateLocationHierarchy } from '../../shared/storybible/locationHierarchy';
import { countWordsOfHtml } from '../../shared/text/countWordsOfHtml';
import type { Database, Params, Value } from '../database/engine';
import { REFERENCES } from '../database/schema/references';
import { validateTagIntegrity } from '../database/tags/integrity';
import { writeLegacyUpgradeState } from '../database/tags/legacy/state';
import { TAG_ENTITY_TABLES } from '../database/tags/rules';
import { derivedReferenceColumns } from '../storybible/references/save';
import { ENTITY_RICH_FIELDS } from '../storybible/richText/sidecar';
import { type EntityRichTarget, EntityRichTextStore } from '../storybible/richText/store';
import { portableArticleSourceExtension } from './copies';
import { rowsOf } from './data';
import { DiskWork, Pauses } from './diskWork';
import { referenceTo } from './errors';
import {
  FILE_COLUMNS,
  fail,
  hash,
  idFor,
  isFilled,
  isRecord,
  LIMIT,
  type PortableRow,
  parseJson,
  SOURCE_PROVENANCE_KEY,
  spec,
  specOf,
} from './format';
import { resolveFrom, transformHtml } from './html';
import type { RecordEntry } from './records';
import { safeRead } from './safeRead';
import { type PortableRichField, type PortableScan, refuseIncomplete } from './scan';
import { type PortableSchema, readSchema, requireColumns } from './schema';
import { validateData } from './validate';

/** The attributes in formatted texts that contain the id of a record, each with the table of that record. */
const HTML_REFERENCES: Readonly<Record<string, string>> = {
  'data-media-id': 'media_assets',
  'data-comment-id': 'document_comments',
  'data-project-id': 'projects',
  'data-manuscript-id': 'documents',
};

/**
 * Checks for an own key, so that a type such as "constructor" doesn't find an inherited property.
 * An unknown type gives undefined, which NewIds treats like an unknown id.
 */
const tableOf = (type: unknown): string | undefined =>
  Object.hasOwn(TAG_ENTITY_TABLES, String(type))
    ? TAG_ENTITY_TABLES[type as keyof typeof TAG_ENTITY_TABLES]
    : undefined;

/** A new id for every imported record. The order of ids in a table stays the same, and so do lists sorted by them. */
class NewIds {
  readonly #tables: Map<string, Map<unknown, string>>;

  constructor({ rows }: PortableScan) {
    // Tags are added to the tables of the spec because assignments refer to them by id too.
    const tables = [...spec.map(({ table }) => table), 'tags'];
    this.#tables = new Map(tables.map((table) => [table, pairIds(rowsOf(rows, table))]));
  }

  find(table: string | undefined, id: unknown): string | undefined {
    return table === undefined ? undefined : this.#tables.get(table)?.get(id);
  }

  /**
   * For references that a record can't do without: an unknown table or id ends the import.
   */
  require(table: string | undefined, id: unknown): string {
    return this.find(table, id) ?? fail();
  }

  /** Marks an unknown id as unavailable instead of failing, because a text may mention deleted records. */
  orLost(table: string | undefined, id: string): string {
    return this.find(table, id) ?? lost(id);
  }
}

/**
 * The prefix is added only once: "a1" becomes "unavailable:a1", and a second export and import
 * leaves it so.
 */
const lost = (id: string): string => (id.startsWith('unavailable:') ? id : `unavailable:${id}`);

/**
 * Sorts the old and the fresh ids separately and pairs them by position. For the old ids "b" and
 * "a", "a" gets the smaller of two new ids and "b" the larger. Rows without an id are skipped. The
 * keys are strings, so look ids up as strings.
 */
function pairIds(rows: readonly PortableRow[]): Map<unknown, string> {
  const old = rows.flatMap(({ id }) => (id ? String(id) : [])).sort();
  const fresh = old.map(() => randomUUID() as string).sort();
  return new Map(old.map((id, index) => [id, fresh[index] as string]));
}

/**
 * Fills a new workspace with the records and files of a scanned folder. Files are written into the folder `stage`,
 * which will be renamed to `publishedPath`. After a failure, the database has none of the rows.
 */
export async function reconstructPortableMarkdown(
  scan: PortableScan,
  db: Database,
  stage: string,
  publishedPath = stage,
): Promise<PortableAuthorPreferences> {
  // Both checks come before the first write, so a refused folder leaves nothing in the stage.
  refuseIncomplete(scan.manifest);
  validateData(scan.rows);
  const files = await copyAssets(scan, stage, publishedPath);
  const rebuilder = new Rebuilder(scan, db, files, stage);
  const rows = await rebuilder.prepare();
  // The savepoint can undo only the rows. Files already written to the stage stay there after a
  // failure, as nothing here deletes them.
  return db.savepoint(() => rebuilder.insert(rows));
}

/** Copies pictures and attachments into `stage`. Maps their paths in the portable folder to those after the import. */
async function copyAssets(
  { manifest, root }: PortableScan,
  stage: string,
  publishedPath: string,
): Promise<Map<string, string>> {
  const paths = new Map<string, string>();
  for (const { file } of manifest.assets) {
    const content = await safeRead(root, file, LIMIT.file);
    // Compares the content just read with the manifest, since the file may have changed after the
    // scan. The same bytes are then written, not read a second time.
    if (hash(content) !== manifest.files[file]?.sha256) fail();
    const folder = file.startsWith('Media/') ? 'media' : 'attachments';
    // Subfolders are dropped: "Media/a/cover.png" goes to "media/cover.png".
    const name = join(folder, posix.basename(file));
    await mkdir(join(stage, folder), { recursive: true });
    // The flag "wx" makes the write fail if the name exists, so two assets with the same base name
    // can't overwrite each other.
    await writeFile(join(stage, name), content, { flag: 'wx', flush: true });
    // The database must store the path after the renaming. A path within the stage would lead
    // nowhere once the folder has moved.
    paths.set(file, join(publishedPath, name));
  }
  return paths;
}

type PreparedRow = [table: string, row: PortableRow];

/**
 * Call prepare first, then pass its result to insert. Both must run on the same instance, because
 * the new ids are drawn in the constructor and another instance would draw different ones.
 */
class Rebuilder {
  readonly #scan: PortableScan;
  readonly #db: Database;
  readonly #files: ReadonlyMap<string, string>;
  readonly #stage: string;
  readonly #ids: NewIds;
  /**
   * The manifest's records by their id in the folder, so look them up with old ids.
   */
  readonly #entries: ReadonlyMap<string, RecordEntry>;
  readonly #schema: PortableSchema;

  constructor(scan: PortableScan, db: Database, files: ReadonlyMap<string, string>, stage: string) {
    this.#scan = scan;
    this.#db = db;
    this.#files = files;
    this.#stage = stage;
    this.#ids = new NewIds(scan);
    this.#entries = new Map(scan.manifest.records.map((entry) => [entry.id, entry]));
    this.#schema = readSchema(db);
  }

  /** Does everything that waits for the disk, so that `insert` can then fill the database in one transaction. */
  async prepare(): Promise<PreparedRow[]> {
    const prepared: PreparedRow[] = [];
    const pauses = new Pauses();
    const copying = new DiskWork();
    for (const { table } of spec) {
      for (const row of rowsOf(this.#scan.rows, table)) {
        // Both versions are needed below: the old row tells where the original file lies, the
        // renewed one gives the id that names the copy.
        const renewed = this.#renew(table, row);
        prepared.push([table, renewed]);
        if (table === 'documents') await copying.start(() => this.#keepImport(row, renewed));
        await pauses.take();
      }
    }
    await copying.finish();
    return prepared;
  }

  /** Copies the original file of an imported article into "imports" as well, where backups expect it. */
  async #keepImport(row: PortableRow, { id }: PortableRow): Promise<void> {
    const extension = portableArticleSourceExtension(row);
    // Without an extension, the row has no original to copy.
    if (!extension) return;
    const content = await safeRead(this.#scan.root, String(row.source_path), LIMIT.file);
    await mkdir(join(this.#stage, 'imports'), { recursive: true });
    await writeFile(join(this.#stage, 'imports', `${id}${extension}`), content, { flag: 'wx', flush: true });
  }

  /**
   * Takes a path relative to the portable folder. One that belongs to no copied asset ends the
   * import, so no row can point to a file that wasn't brought along.
   */
  #newPathOf(file: string): string {
    return this.#files.get(file) ?? fail();
  }

  /**
   * Works on a copy, because tags, settings and features are later derived from the scanned rows
   * with their old ids. The order matters at the end: word counts and derived columns are computed
   * from texts that must already be rewritten.
   */
  #renew(table: string, row: PortableRow): PortableRow {
    const renewed = { ...row };
    if (row.id) renewed.id = this.#ids.require(table, row.id);
    // Goes by column name for every table. Empty references stay as they are; a filled one must
    // lead to a known record.
    for (const [column, target] of Object.entries(REFERENCES))
      if (row[column]) renewed[column] = this.#ids.require(target, row[column]);
    // The table at either end of a link depends on the type in the same row, so a fixed list of
    // columns can't cover it.
    if (table === 'links') {
      renewed.source_id = this.#ids.require(tableOf(row.source_type), row.source_id);
      renewed.target_id = this.#ids.require(tableOf(row.target_type), row.target_id);
    }
    if (row.timeline_event_ids) renewed.timeline_event_ids = this.#renewEvents(row.timeline_event_ids);
    if (row.layout_settings) renewed.layout_settings = this.#renewSettings(row.layout_settings);
    for (const column of FILE_COLUMNS)
      if (row[column]) renewed[column] = this.#newPathOf(String(row[column]));
    this.#renewTexts(table, row, renewed);
    // Counted anew from the text, so a count that came with the row is overwritten.
    if (table === 'documents' || table === 'document_revisions')
      renewed.word_count = countWordsOfHtml(String(renewed.content ?? ''));
    if (table === 'reference_entries') addDerivedColumns(renewed);
    return renewed;
  }

  /**
   * Expects a JSON list such as ["e1","e2"] and keeps its order. Anything else, or an unknown
   * event, ends the import.
   */
  #renewEvents(text: Value): string {
    const ids = parseJson(String(text));
    return Array.isArray(ids)
      ? JSON.stringify(ids.map((id) => this.#ids.require('timeline_events', id)))
      : fail();
  }

  #renewSettings(text: Value): string {
    const settings = parseJson(String(text));
    if (!isRecord(settings)) fail();
    if (!isRecord(settings.bookCovers)) return JSON.stringify(settings);
    // A role without a picture keeps its empty value. The export writes null there if the picture
    // was deleted, so this must not fail.
    const covers = Object.entries(settings.bookCovers).map(([role, id]) => [
      role,
      id ? this.#ids.require('media_assets', id) : id,
    ]);
    return JSON.stringify({ ...settings, bookCovers: Object.fromEntries(covers) });
  }

  #renewTexts(table: string, row: PortableRow, renewed: PortableRow): void {
    if (!['documents', 'document_revisions', 'reference_entries'].includes(table)) return;
    // The entry is found by the old row, as the manifest doesn't know the new id. Its file is
    // needed too, because addresses in the text are relative to it.
    const entry = this.#entries.get(idFor(table, row)) ?? fail();
    for (const field of specOf(table).prose) {
      const html = row[field];
      // Fields that the manifest doesn't mark as HTML are kept as they came.
      if (entry.fields[field]?.html && typeof html === 'string')
        renewed[field] = this.#renewHtml(html, entry.file, (type, id) => this.#ids.orLost(tableOf(type), id));
    }
  }

  /**
   * Rewrites the attributes that hold a path or an id and returns other values unchanged. A path
   * must lead to a copied asset, or the import fails, whereas an unknown id is only marked as
   * unavailable. How a mention is renewed is left to the caller, because fields saved through the
   * rich text store must pass a further test.
   */
  #renewHtml(
    html: string,
    file: string,
    renewMention: (type: string, id: string, attributes: Record<string, string>) => string,
  ): string {
    return transformHtml(html, (name, value, element) => {
      if (!value) return value;
      if (name === 'src' || name === 'data-file-path') return this.#newPathOf(resolveFrom(file, value));
      const table = HTML_REFERENCES[name];
      if (table) return this.#ids.orLost(table, value);
      if (name !== 'data-entity-id') return value;
      // The id of a mention says nothing about its table. That depends on another attribute of the
      // same element, so all of them are collected.
      const attributes = Object.fromEntries(
        element.attrs.map((attribute) => [attribute.name, attribute.value]),
      );
      const type = attributes['data-entity-type'];
      return type ? renewMention(type, value, attributes) : value;
    });
  }

  /**
   * Must stay synchronous, since it runs within a savepoint. Rows come first, because tag
   * assignments and rich fields refer to records that must already be there.
   */
  insert(rows: readonly PreparedRow[]): PortableAuthorPreferences {
    for (const [table, row] of rows) {
      requireColumns(row, this.#schema.get(table));
      insertRow(this.#db, table, row);
    }
    this.#insertTags();
    for (const field of this.#scan.rich) this.#saveRichField(field);
    const preferences = this.#renewPreferences();
    this.#writeSettings(preferences);
    this.#enableFeatures();
    // SQLite returns one row for each broken foreign key, so any result means failure. The
    // exception then undoes everything inserted above.
    if (this.#db.first('PRAGMA foreign_key_check')) fail();
    return preferences;
  }

  #insertTags(): void {
    const { rows, legacyUpgrade } = this.#scan;
    for (const tag of rowsOf(rows, 'tags'))
      insertRow(this.#db, 'tags', { ...tag, id: this.#ids.require('tags', tag.id) });
    for (const assignment of rowsOf(rows, 'tag_assignments'))
      insertRow(this.#db, 'tag_assignments', {
        ...assignment,
        tag_id: this.#ids.require('tags', assignment.tag_id),
        entity_id: this.#ids.require(tableOf(assignment.entity_type), assignment.entity_id),
      });
    // Checked only when both tags and assignments are in place.
    validateTagIntegrity(this.#db);
    if (!legacyUpgrade) return;
    // The pending entries of an unfinished tag upgrade name their records by old ids as well.
    const pending = legacyUpgrade.pending.map((entry) => ({
      ...entry,
      entityId: this.#ids.require(tableOf(entry.entityType), entry.entityId),
    }));
    writeLegacyUpgradeState(this.#db, { ...legacyUpgrade, pending });
  }

  #saveRichField({ type, id, field, html }: PortableRichField): void {
    const { table, fieldKey, column } = ENTITY_RICH_FIELDS[type];
    const entityId = this.#ids.require(table, id);
    // Reads the row just inserted. Its project and book define the scope in which mentions are
    // resolved below.
    const owner = this.#db.first(`SELECT * FROM ${table} WHERE id = :id`, { ':id': entityId });
    // The scan and the table of rich fields must agree on the column, or the text would be saved
    // to another field than the one it was read from.
    if (!owner || column !== field) fail();
    const target: EntityRichTarget = {
      workspacePath: this.#stage,
      entityType: type,
      entityId,
      fieldKey,
      projectId: String(owner.project_id),
      manuscriptId: owner.manuscript_id === null ? null : String(owner.manuscript_id),
    };
    const store = new EntityRichTextStore(() => this.#db, this.#stage);
    // The manifest calls timeline events "event", so the type has to be translated for this
    // lookup.
    const entry = this.#entries.get(`${type === 'timeline_event' ? 'event' : type}:${id}`) ?? fail();
    const renewed = this.#renewHtml(html, entry.file, (entityType, mentioned, attributes) => {
      const newId = this.#ids.orLost(tableOf(entityType), mentioned);
      const mention = {
        entityType: entityType as never,
        entityId: newId,
        label: attributes['data-label'] ?? '',
        projectId: target.projectId,
      };
      // Mark mentions of records that have moved to another book as unavailable: the store would refuse to save them.
      return store.resolveMention(target, mention).status === 'resolved' ? newId : lost(newId);
    });
    // The expected state is asked for right before saving, so it matches what the store holds at
    // that moment.
    store.applySave({ ...target, html: renewed, expected: store.resolve(target).expected });
    // Sets the time back to the one read before saving, so that the record keeps its imported date
    // whatever the save wrote.
    this.#db.run(`UPDATE ${table} SET updated_at = :time WHERE id = :id`, {
      ':time': owner.updated_at ?? null,
      ':id': entityId,
    });
  }

  /**
   * Only ids of projects, characters and locations are replaced. Custom fields and kinds have ids
   * of their own, which no table here renews.
   */
  #renewPreferences(): PortableAuthorPreferences {
    const { fields, pins, kinds, hiddenKinds } = this.#scan.manifest.preferences;
    const ofProjects = <Entry>(map: Record<string, Entry>, renew: (entry: Entry) => Entry) =>
      Object.fromEntries(
        Object.entries(map).map(([id, entry]) => [this.#ids.require('projects', id), renew(entry)]),
      );
    return {
      fields: ofProjects(fields, (list) => list),
      pins: ofProjects(pins, ({ characters, locations }) => ({
        characters: characters.map((id) => this.#ids.require('characters', id)),
        locations: locations.map((id) => this.#ids.require('locations', id)),
      })),
      kinds,
      hiddenKinds,
    };
  }

  #writeSettings(preferences: PortableAuthorPreferences): void {
    const { manifest, rows } = this.#scan;
    // Remains undefined if the manifest has no provenance. Spreading it below then adds no key.
    const provenance =
      manifest.sourceProvenance &&
      Object.entries(manifest.sourceProvenance).map(([id, path]) => [
        this.#ids.require('documents', id),
        path,
      ]);
    // The first project becomes the active one; a folder without projects stores an empty string.
    const [project] = rowsOf(rows, 'projects');
    const settings = {
      ...(provenance && { [SOURCE_PROVENANCE_KEY]: JSON.stringify(Object.fromEntries(provenance)) }),
      onboarding_complete: 'true',
      professional_demo_v1: 'skipped',
      professional_demo_v1_cleanup: 'skipped',
      active_project_id: project ? this.#ids.require('projects', project.id) : '',
      portable_author_preferences_v1: JSON.stringify(preferences),
    };
    const now = new Date().toISOString();
    for (const [key, value] of Object.entries(settings))
      this.#db.run(
        'INSERT OR REPLACE INTO workspace_settings (key, value, updated_at) VALUES (:key, :value, :now)',
        { ':key': key, ':value': value, ':now': now },
      );
  }

  /** Enables the default features, and those without which imported posts, newsletters and images aren't shown. */
  #enableFeatures(): void {
    const documents = rowsOf(this.#scan.rows, 'documents');
    const newsletters = documents.filter((row) => row.manuscript_kind === 'newsletter').map(({ id }) => id);
    // Both sides are old ids from the scanned rows, so they can be compared. An article counts as
    // a post unless its parent is a newsletter, so one without a parent counts too.
    const hasPosts = documents.some((row) => row.type === 'article' && !newsletters.includes(row.parent_id));
    const features = [
      ...getDefaultEnabledPluginIds(),
      ...(hasPosts ? ['feature:blog-posts'] : []),
      ...(newsletters.length ? ['feature:newsletter-issues'] : []),
      ...(rowsOf(this.#scan.rows, 'media_assets').length ? ['media'] : []),
    ];
    const updated_at = new Date().toISOString();
    for (const plugin_id of features)
      insertRow(this.#db, 'enabled_plugins', { plugin_id, enabled: 1, updated_at });
  }
}

/**
 * Changes the row in place, using the function that also serves the saving of references. A format
 * other than "html" is treated as plain text, and missing columns count as empty.
 */
function addDerivedColumns(row: PortableRow): void {
  const text = (column: string) => String(row[column] ?? '');
  const { searchText, displaySort } = derivedReferenceColumns({
    content: text('content'),
    contentFormat: (row.content_format === 'html'
      ? 'html'
      : 'plain') satisfies ReferenceEntryRecord['contentFormat'],
    title: text('title'),
    source: text('source'),
    attribution: text('attribution'),
    context: text('context'),
  });
  row.search_text = searchText;
  row.display_sort = displaySort;
}

/**
 * Names only the columns that the row has, so the database fills in its defaults for the rest. A
 * value of undefined is stored as null.
 */
function insertRow(db: Database, table: string, row: PortableRow): void {
  const columns = Object.keys(row);
  const params: Params = Object.fromEntries(columns.map((column) => [`:${column}`, row[column] ?? null]));
  db.run(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((column) => `:${column}`).join(', ')})`,
    params,
  );
}

/** Finds the location that prevents an export, so that the interface can show it to the author. */
export function locationHierarchyDiagnostic(
  db: Database,
  { entity, reference, rule, state }: PortableValidationDetails,
): PortableLocationProblem | null {
  // Other kinds of issues have no pair of locations to show.
  if (entity !== 'location' || rule !== 'location-scope' || state !== 'wrong-scope') return null;
  const locations = db.rows('SELECT * FROM locations').map((row) => ({
    id: String(row.id),
    projectId: String(row.project_id),
    manuscriptId: isFilled(row.manuscript_id) ? row.manuscript_id : null,
    parentLocationId: isFilled(row.parent_location_id) ? row.parent_location_id : null,
    name: String(row.name),
  }));
  // The issue carries only a reference derived from the id, so the same derivation is repeated for
  // each location until one matches.
  const child = locations.find(({ id }) => referenceTo(id) === reference);
  if (!child) return null;
  const { issues } = validateLocationHierarchy({ ...child, locationId: child.id }, locations);
  const issue = issues.find(({ kind }) => kind === 'scope');
  // Looks up both sides from the issue rather than taking the child, since the location it names
  // may be a different one. Without a scope issue, neither is found and the result is null.
  const conflict = locations.find(({ id }) => id === issue?.locationId);
  const parent = locations.find(({ id }) => id === issue?.parentId);
  if (!conflict || !parent || conflict.projectId !== parent.projectId) return null;
  // Null means that the location belongs to no book; an empty string means that its book was not
  // found.
  const bookName = (id: string | null) =>
    id === null
      ? null
      : String(
          db.first("SELECT title FROM documents WHERE id = :id AND type = 'manuscript'", { ':id': id })
            ?.title ?? '',
        );
  return {
    reference,
    projectId: conflict.projectId,
    locationId: conflict.id,
    name: conflict.name,
    conflictName: conflict.name,
    parentName: parent.name,
    bookName: bookName(conflict.manuscriptId),
    parentBookName: bookName(parent.manuscriptId),
  };
}
