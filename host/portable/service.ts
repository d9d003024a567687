/*
 * Runs the export and import of portable folders and guards them against a workspace that changes
 * midway. An export goes from source to export, which writes from a copy of the database; an
 * import goes from preview to confirm, which scans the folder again before it builds a workspace.
 * Tickets, results and location failures are kept by window, while one busy flag covers all
 * windows. Because dialogs, scans and writes are awaited, the open workspace is compared again
 * after them. The functions below the class find the folder, scan it and check the database that
 * was written.
 */
import { createHash, randomUUID } from 'node:crypto';
import { access, readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { PortableImportStage, PortableValidationDetails } from '../../shared/portableFailures';
import type {
  PortableAuthorPreferences,
  PortableExportResult,
  PortableExportSource,
  PortableImportPreview,
  PortableImportResult,
  PortableLocationProblem,
} from '../../shared/records';
import { type Database, MemoryDatabase, type Value } from '../database/engine';
import { LorewickDatabase } from '../workspace/lorewickDatabase';
import type { WorkspaceManager } from '../workspace/workspaceManager';
import { PortableValidationError, portableExportError, portableImportError } from './errors';
import { MANIFEST_PATH } from './format';
import { locationHierarchyDiagnostic, reconstructPortableMarkdown } from './rebuild';
import { manifestFingerprint, type PortableScan, scanPortableMarkdown } from './scan';
import { readSchema } from './schema';
import { exportPortableMarkdown } from './writer';

interface Services {
  /** Returns the open workspace. Fails if there is none. */
  current(): LorewickDatabase;
  manager(): WorkspaceManager;
}

/** Asks the author for a folder. Returns null if the dialog was cancelled. */
type PickFolder = () => Promise<string | null>;

interface Source {
  ticket: string;
  database: LorewickDatabase;
}

interface Preview extends Source {
  root: string;
  /**
   * Taken from the scan that the author was shown. The confirming step compares it with a new scan
   * to detect changes in between.
   */
  fingerprint: string;
}

/**
 * Exports and imports portable folders, in steps and separately for each window. The first step returns a ticket that
 * the next one requires, so that only what the author was just shown is exported or imported.
 */
export class PortableBackupService {
  readonly #services: Services;
  /**
   * A new ticket replaces the window's earlier one, so only the latest is accepted.
   */
  readonly #sources = new Map<number, Source>();
  readonly #previews = new Map<number, Preview>();
  readonly #results = new Map<number, string>();
  /**
   * Keeps the database with the detail, so that a failure is not reported for a workspace opened
   * later.
   */
  readonly #locationFailures = new Map<
    number,
    { database: LorewickDatabase; detail: PortableValidationDetails }
  >();
  #isBusy = false;

  constructor(services: Services) {
    this.#services = services;
  }

  /**
   * Refuses a second task instead of queueing it. Nothing is awaited between the check and the
   * assignment, so two calls cannot both pass. The lock is also held while a folder dialog is
   * open, and a task that fails or is cancelled releases it.
   */
  async #alone<T>(work: () => Promise<T>): Promise<T> {
    if (this.#isBusy) throw new Error('A portable backup is already in progress.');
    this.#isBusy = true;
    try {
      return await work();
    } finally {
      this.#isBusy = false;
    }
  }

  /**
   * Compares the object itself, not its path: a workspace that was closed and opened again as a
   * new object counts as changed.
   */
  #requireOpen(database: LorewickDatabase): void {
    if (this.#services.current() !== database)
      throw new Error('The workspace changed. Start the portable backup again.');
  }

  async source(window: number): Promise<PortableExportSource> {
    this.#locationFailures.delete(window);
    const database = this.#services.current();
    const ticket = randomUUID();
    const projectIds = await onSnapshot(database, (db) =>
      db.rows('SELECT id FROM projects ORDER BY rowid').map(({ id }) => String(id)),
    );
    // The workspace may have been switched while the snapshot was read. Checking before the ticket
    // is stored keeps a stale one from being registered.
    this.#requireOpen(database);
    this.#sources.set(window, { ticket, database });
    return { ticket, databasePath: database.databasePath, projectIds };
  }

  export(
    window: number,
    ticket: string,
    preferences: PortableAuthorPreferences,
    pick: PickFolder,
  ): Promise<PortableExportResult | null> {
    return this.#alone(async () => {
      const source = this.#sources.get(window);
      // Removed before it is checked, so a wrong ticket, a cancelled dialog or a failed export
      // uses it up as well.
      this.#sources.delete(window);
      if (!source || source.ticket !== ticket) throw new Error('Choose the workspace again.');
      const { database } = source;
      this.#requireOpen(database);
      const destination = await pick();
      if (destination === null) return null;
      // The dialog can stay open for long, so the earlier check no longer suffices.
      this.#requireOpen(database);
      const result = await this.#write(window, database, destination, preferences);
      this.#results.set(window, result.path);
      return result;
    });
  }

  async #write(
    window: number,
    database: LorewickDatabase,
    destination: string,
    preferences: PortableAuthorPreferences,
  ): Promise<PortableExportResult> {
    const workspace = database.getWorkspacePath();
    const name = await this.#nameOf(workspace);
    // Exports a copy of the database: on a slow disk it may take minutes, and the author's changes must not wait.
    const db = await database.coordinateWorkspaceMutation(async () => database.copyDatabase());
    try {
      return await exportPortableMarkdown({ db, workspace, destination, name, preferences });
    } catch (error) {
      // Converts the error only to read its cause. The original error is what the caller receives.
      const { cause } = portableExportError('snapshot', error);
      if (cause instanceof PortableValidationError && cause.details.rule === 'location-scope')
        this.#locationFailures.set(window, { database, detail: cause.details });
      throw error;
    } finally {
      db.close();
    }
  }

  async #nameOf(workspace: string): Promise<string> {
    const manager = this.#services.manager();
    const { recent } = await manager.listWorkspaces();
    // A workspace that is not in the recent list, or has an empty name there, is named after its
    // folder.
    const entry = recent.find(({ path }) => manager.matchesWorkspacePath(path, workspace));
    return shortened(entry?.name || basename(workspace), LONGEST_NAME);
  }

  /** Describes the location that made the last export fail, if there was one. */
  async locationProblem(window: number): Promise<PortableLocationProblem | null> {
    const failure = this.#locationFailures.get(window);
    if (!failure || failure.database !== this.#services.current()) return null;
    const problem = await onSnapshot(failure.database, (db) =>
      locationHierarchyDiagnostic(db, failure.detail),
    );
    this.#requireOpen(failure.database);
    return problem;
  }

  preview(window: number, pick: PickFolder): Promise<PortableImportPreview | null> {
    return this.#alone(async () => {
      // Forgets the earlier preview first, so its ticket stays invalid even if the author cancels
      // this dialog.
      this.#previews.delete(window);
      const database = this.#services.current();
      const chosen = await pick();
      if (chosen === null) return null;
      this.#requireOpen(database);
      const root = await findPortableFolder(chosen);
      const scan = await scanFor(database, root);
      this.#requireOpen(database);
      const ticket = randomUUID();
      this.#previews.set(window, { ticket, database, root, fingerprint: manifestFingerprint(scan) });
      const { name, warnings } = scan.manifest;
      // The suffix has 11 characters, which leaves 189 for the name. A name of 250 is cut to 189
      // and becomes 200 with the suffix, still within the limit.
      const suffix = ' (Imported)';
      return {
        ticket,
        name: shortened(name, LONGEST_NAME - suffix.length) + suffix,
        counts: scan.counts,
        warnings,
      };
    });
  }

  /**
   * Leaves the result path in place and does not stop work that is already running.
   */
  cancel(window: number): void {
    this.#sources.delete(window);
    this.#previews.delete(window);
    this.#locationFailures.delete(window);
  }

  confirm(window: number, ticket: string, name: string): Promise<PortableImportResult> {
    return this.#alone(async () => {
      const preview = this.#previews.get(window);
      this.#previews.delete(window);
      if (!preview || preview.ticket !== ticket) throw new Error('Preview this backup again.');
      this.#requireOpen(preview.database);
      // The folder may have changed since the preview. This new scan is also the one that gets
      // imported, so the data compared is the data used.
      const scan = await scanFor(preview.database, preview.root);
      if (manifestFingerprint(scan) !== preview.fingerprint)
        throw new Error('The backup changed. Importing edited backups is not supported yet.');
      this.#requireOpen(preview.database);
      const path = await this.#import(scan, name, preview.database);
      this.#results.set(window, path);
      return { path, name: name.trim(), counts: scan.counts };
    });
  }

  /**
   * The manager calls the build function with a staging path and the path where the workspace will
   * be published. The stage variable moves along with the work, so that an error is reported with
   * the step it came from.
   */
  async #import(scan: PortableScan, name: string, open: LorewickDatabase): Promise<string> {
    let stage: PortableImportStage = 'staging';
    const build = async (stagingPath: string, publishedPath: string) => {
      const database = new LorewickDatabase(stagingPath);
      let expected = '';
      try {
        await database.initializePortableImport(async (db) => {
          stage = 'reconstruction';
          await reconstructPortableMarkdown(scan, db, stagingPath, publishedPath);
          // Taken while the database is still open, as the reference for the file that is read
          // back later.
          expected = inventory(db);
          stage = 'staging';
        });
      } finally {
        // Must finish before the file is read for verification, and also runs if the
        // reconstruction failed.
        await database.closeWhenIdle();
      }
      stage = 'verification';
      await verifyWritten(join(stagingPath, 'lorewick.db'), expected);
      this.#requireOpen(open);
      // What the manager does after this function returns is reported under this stage.
      stage = 'registration';
    };
    try {
      return await this.#services.manager().importPortableWorkspace(name, build);
    } catch (error) {
      throw portableImportError(stage, error);
    }
  }

  /** The folder of the last successful export or import. */
  resultPath(window: number): string | null {
    return this.#results.get(window) ?? null;
  }
}

/** The maximum length of a workspace's name. An import refuses a folder with a longer one. */
const LONGEST_NAME = 200;

/** Shortens a name without cutting a surrogate pair in half. */
const shortened = (name: string, length: number): string =>
  name.slice(0, length).replace(/[\ud800-\udbff]$/, '');

/** Reads from a private copy of the database, which includes unsaved changes. */
const onSnapshot = async <T>(database: LorewickDatabase, read: (db: Database) => T): Promise<T> =>
  (await database.withPortableSnapshot(read)) as T;

/**
 * The chosen folder, or the only portable folder in it: authors choose the folder that they had exported to, and a
 * program that unpacks an archive may put its folder into another one.
 */
async function findPortableFolder(chosen: string): Promise<string> {
  // A folder that cannot be listed counts as empty, so the chosen path itself is still tried. Only
  // one level below it is searched.
  const inside = await readdir(chosen).catch(() => []);
  const folders = [chosen, ...inside.map((name) => join(chosen, name))];
  const manifests = await Promise.allSettled(folders.map((folder) => access(join(folder, MANIFEST_PATH))));
  // Settled results keep the order of the folders, so the index matches. One match is returned;
  // with none or several the chosen folder is, and the scan then decides. If the chosen folder and
  // one inside it both match, the chosen one wins.
  const [found = chosen, ...others] = folders.filter((_, at) => manifests[at]?.status === 'fulfilled');
  return others.length ? chosen : found;
}

/**
 * Checks the backup against the tables of the workspace that is open now, and reports failures of
 * the scan as validation errors.
 */
async function scanFor(database: LorewickDatabase, root: string): Promise<PortableScan> {
  const schema = await onSnapshot(database, readSchema);
  try {
    return await scanPortableMarkdown(root, schema);
  } catch (error) {
    throw portableImportError('validation', error);
  }
}

/** Checks an imported workspace by reading its file again, because the author will open that file. */
async function verifyWritten(path: string, expected: string): Promise<void> {
  const written = MemoryDatabase.openForReading(await readFile(path));
  try {
    if (inventory(written) !== expected || written.first('PRAGMA foreign_key_check'))
      throw new Error('The imported workspace did not verify.');
  } finally {
    written.close();
  }
}

/** A hash that is equal for databases with the same tables, columns and values. */
function inventory(db: Database): string {
  // The result depends on order, so tables are sorted by name and rows by rowid. Names and columns
  // go in before the rows, so an empty table counts too.
  const digest = createHash('sha256');
  const tables = db.rows(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' ORDER BY name",
  );
  for (const { name } of tables) {
    const columns = db.rows(`PRAGMA table_info(${name})`).map((column) => column.name);
    digest.update(JSON.stringify([name, columns]));
    for (const row of db.rows(`SELECT * FROM ${name} ORDER BY rowid`))
      digest.update(JSON.stringify(Object.values(row).map(describe)));
  }
  return digest.digest('hex');
}

/**
 * JSON cannot hold a bigint, and wrapping keeps types apart: 5n becomes an object with whole "5",
 * which differs from the text "5". Bytes 1 and 2 become an object with the list 1, 2.
 */
const describe = (value: Value): unknown =>
  typeof value === 'bigint'
    ? { whole: String(value) }
    : value instanceof Uint8Array
      ? { bytes: [...value] }
      : value;
