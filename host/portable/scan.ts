/*
 * Checks a portable folder against its manifest and turns it into rows that an import can insert.
 * `scanPortableMarkdown` resolves the root, reads the manifest and hands both to a `Scanner`,
 * whose `run` goes from bytes to meaning: checksums, unlisted files, tags, records, links, then
 * rules across rows. These steps share the scanner's fields, such as the text cache and the rows
 * by table, and later steps need what earlier ones collected. A failed check throws, so the caller
 * gets a whole result or none.
 */
import { lstat, readdir } from 'node:fs/promises';
import { posix } from 'node:path';
import type { RichEntityType } from '../../shared/records';
import { entityRichPlainText } from '../../shared/text/richText';
import { followLinks } from '../database/registry/workspacePaths';
import type { LegacyUpgradeState } from '../database/tags/legacy/state';
import { isSystemFile } from '../safety/bundleRules';
import { ENTITY_RICH_FIELDS, isRichEntityType } from '../storybible/richText/sidecar';
import { incompleteness } from './copies';
import { type PortableData, rowsOf } from './data';
import { DiskWork, Pauses } from './diskWork';
import { PortableImportError, referenceTo } from './errors';
import {
  FILE_COLUMNS,
  FORMAT,
  fail,
  hash,
  idFor,
  isFilled,
  isRecord,
  LIMIT,
  MANIFEST_PATH,
  PORTABLE_TAGS_PATH,
  type PortableRow,
  parseJson,
  parsePortableYaml,
  pathKey,
  safePath,
  sourceProvenance,
  spec,
  specOf,
  typeTable,
} from './format';
import { isWebOrFragment, resolveFrom, resolveLink, transformHtml } from './html';
import type { PortableManifest } from './manifest';
import { linksOnPage } from './pageLinks';
import { validatePreferences } from './preferences';
import {
  isHtmlField,
  type RecordEntry,
  readField,
  readFrontMatter,
  requireEntry,
  rowFromMetadata,
} from './records';
import { safeRead } from './safeRead';
import { type PortableSchema, requireFit } from './schema';
import { portableTagNames, validatePortableLegacyUpgrade } from './tags';
import { validateData } from './validate';

/** The formatted text of a character, event or organization. An import saves it after inserting the record itself. */
export interface PortableRichField {
  type: RichEntityType;
  /**
   * The id that the row has in the exported workspace, not the portable id with its type in front.
   */
  id: string;
  field: string;
  html: string;
}

export interface PortableScan {
  manifest: PortableManifest;
  /** The rows have the ids of the exported workspace, and file paths in the portable folder. */
  rows: PortableData;
  rich: PortableRichField[];
  /**
   * The folder's real path, after links above it were followed. The file paths in `rows` are
   * relative to it.
   */
  root: string;
  counts: Record<string, number>;
  legacyUpgrade?: LegacyUpgradeState;
}

/**
 * Reads and checks a portable folder. Returns all records, or fails. An export checks its own result with
 * `allowUnavailableExport`, which accepts missing pictures and attachments.
 */
export async function scanPortableMarkdown(
  root: string,
  schema: PortableSchema,
  allowUnavailableExport = false,
): Promise<PortableScan> {
  // `lstat` looks at the link itself. Just the chosen folder is refused as a link; a link further
  // up is followed in the next step.
  if ((await lstat(root)).isSymbolicLink()) fail();
  const folder = await followLinks(root);
  const manifest = readManifest((await safeRead(folder, MANIFEST_PATH, LIMIT.manifest)).toString());
  const scanner = new Scanner(folder, manifest);
  // The constructor has already collected the missing files, so an incomplete backup is refused
  // before its listed files are read.
  if (scanner.missing.size > 0 && !allowUnavailableExport) refuseIncomplete(manifest);
  return scanner.run(schema);
}

/** Two scans with the same fingerprint saw the same content: the manifest has the checksums of the listed files. */
export const manifestFingerprint = ({ manifest }: PortableScan): string => hash(JSON.stringify(manifest));

/**
 * Returns normally for a complete export. Missing pictures have their own message; another
 * non-empty value is reported as a missing source.
 */
export function refuseIncomplete({ incomplete }: PortableManifest): void {
  if (incomplete === 'missing-media') throw new Error('PORTABLE_IMPORT_MISSING_MEDIA');
  if (incomplete) throw new Error('PORTABLE_IMPORT_MISSING_SOURCE');
}

function readManifest(text: string): PortableManifest {
  const manifest = parsePortableYaml(text);
  const { format_version: version, canonical_tags: tags, metadata_layout: layout, name } = manifest;
  // The version comes first and has its own message, because the checks below depend on it.
  if (manifest.format !== FORMAT || (version !== 1 && version !== 2))
    fail('This portable backup version is not supported.');
  const hasTags = version === 2;
  // Version 2 must name the tags file and use the sidecar layout. Version 1 must not name one, and
  // may lack a layout; its records can then have their metadata in the visible front matter. The
  // upgrade mark is accepted just with version 2.
  const isWhole =
    tags === (hasTags ? PORTABLE_TAGS_PATH : undefined) &&
    (layout === 'sidecar-v1' || (layout === undefined && !hasTags)) &&
    (manifest.legacy_tag_upgrade === undefined || (manifest.legacy_tag_upgrade === 1 && hasTags)) &&
    typeof name === 'string' &&
    name.trim() !== '' &&
    name.length <= 200 &&
    isRecord(manifest.files) &&
    [manifest.records, manifest.assets, manifest.warnings].every(Array.isArray);
  // The cast promises more than was checked: the entries of `files`, `records` and `assets` are
  // still unknown here. Later steps therefore check each entry before using it.
  return isWhole ? (manifest as unknown as PortableManifest) : fail();
}

/** The maximum size of the cache for texts, in bytes. Texts beyond it are read again when they are needed. */
const MOST_KEPT = 256 * 2 ** 20;

class Scanner {
  /** The paths of missing pictures and attachments, each with the notice that replaces it. */
  readonly missing = new Map<string, string>();
  readonly #root: string;
  readonly #manifest: PortableManifest;
  readonly #assets = new Set<string>();
  readonly #texts = new Map<string, Buffer>();
  #kept = 0;
  readonly #pauses = new Pauses();
  /**
   * Starts with an empty list for each table in `spec`. `#readTags` adds the two tag tables, which
   * come from a file of their own.
   */
  readonly #data: PortableData = Object.fromEntries(spec.map(({ table }) => [table, []]));
  readonly #rich: PortableRichField[] = [];
  readonly #records: ReadRecord[] = [];

  constructor(root: string, manifest: PortableManifest) {
    this.#root = root;
    this.#manifest = manifest;
    for (const asset of manifest.assets as unknown[]) {
      if (!isRecord(asset)) continue; // `#checkAssets` refuses malformed entries later
      if (typeof asset.file === 'string') this.#assets.add(asset.file);
      if ('missing' in asset) this.#addMissing(asset);
    }
    // The manifest's own statement must agree with its assets. Otherwise a backup could list
    // missing files and still pass as complete.
    if (manifest.incomplete !== incompleteness(manifest.assets)) fail();
  }

  /**
   * A missing file and its notice exclude each other: for `Media/a.png`, the manifest must list
   * `Media/a.png.missing.md` and must not list `Media/a.png`. The kind may be left out; `source`
   * is accepted just for attachments.
   */
  #addMissing({ missing, file, notice, kind }: Record<string, unknown>): void {
    const isMissing =
      missing === true &&
      isFilled(file) &&
      notice === `${file}.missing.md` &&
      this.#isListed(notice) &&
      !this.#isListed(file) &&
      (kind === undefined || (kind === 'source' && file.startsWith('Attachments/')));
    if (!isMissing) fail();
    safePath(file);
    this.missing.set(file, notice);
  }

  #isListed(path: string): boolean {
    // An own-property check, so that a path such as `constructor` isn't found on the prototype.
    return Object.hasOwn(this.#manifest.files, path);
  }

  async run(schema: PortableSchema): Promise<PortableScan> {
    const manifest = this.#manifest;
    // This comes first because it compares the files with their checksums and fills the cache that
    // the steps below read from.
    await this.#readListedFiles();
    await this.#requireNothingElse('', 0);
    const legacy = await this.#readTags();
    await this.#readRecords();
    // A version 1 manifest without a layout skips this check of links between pages.
    if (manifest.metadata_layout) await this.#checkLinks();
    const rows = this.#data;
    // From here on the checks compare rows with each other, so the tags and records must have been
    // read completely.
    validateData(rows);
    validatePreferences(manifest.preferences, rows);
    if (manifest.format_version === 2) this.#checkTagNames();
    this.#checkProvenance();
    requireFit(rows, schema);
    this.#checkAssets();
    return {
      manifest,
      rows,
      rich: this.#rich,
      root: this.#root,
      counts: this.#count(),
      ...(legacy !== undefined && { legacyUpgrade: validatePortableLegacyUpgrade(legacy, rows) }),
    };
  }

  async #readListedFiles(): Promise<void> {
    const files = Object.entries<unknown>(this.#manifest.files);
    // The number of entries is limited before the disk is touched for them.
    if (files.length > LIMIT.files || this.#manifest.records.length > LIMIT.files) fail();
    const seen = new Set<string>();
    const reading = new DiskWork();
    let total = 0;
    for (const [path, listed] of files) {
      safePath(path);
      const key = pathKey(path);
      const { bytes, sha256 } = isRecord(listed) ? listed : fail();
      const isSound =
        !seen.has(key) &&
        Number.isSafeInteger(bytes) &&
        Number(bytes) >= 0 &&
        typeof sha256 === 'string' &&
        /^[\da-f]{64}$/.test(sha256);
      // Added after the test above, or each path would count as its own duplicate.
      seen.add(key);
      // The sum uses the sizes that the manifest claims, so too large a folder is refused before
      // the file that exceeds the limit is read. A size that isn't a number makes the sum NaN,
      // which no limit catches, but `isSound` is false then.
      total += Number(bytes);
      if (!isSound || total > LIMIT.total) return fail();
      await reading.start(() => this.#readListed(path, Number(bytes), sha256));
      if (this.#assets.has(path)) await reading.finish(); // several large files at once could fill the memory
    }
    await reading.finish();
  }

  async #readListed(path: string, bytes: number, sha256: string): Promise<void> {
    const isAsset = this.#assets.has(path);
    const content = await safeRead(this.#root, path, isAsset ? LIMIT.file : LIMIT.text);
    if (content.length !== bytes || hash(content) !== sha256) refuseFile(path, 'checksum');
    // Assets aren't cached. A text that doesn't fit is skipped, but a later, smaller one may still
    // fit: with 255 MiB kept, 2 MiB is too much, while 1 MiB fills the cache exactly.
    if (isAsset || this.#kept + content.length > MOST_KEPT) return;
    // Nothing is awaited between the test above and this line, so reads that run at the same time
    // can't exceed the limit together.
    this.#kept += content.length;
    this.#texts.set(path, content);
  }

  /** Reads a text file that the manifest lists, from the cache or the disk. Fails if it has changed meanwhile. */
  async #readText(path: unknown): Promise<string> {
    if (!isFilled(path) || !this.#isListed(path)) fail();
    // An empty file is found here too, because a Buffer of length 0 is truthy.
    const kept = this.#texts.get(path);
    if (kept) return kept.toString();
    const content = await safeRead(this.#root, path);
    return hash(content) === this.#manifest.files[path]?.sha256 ? content.toString() : fail();
  }

  /** Refuses files missing in the manifest, except the system's and Obsidian's. Accents may be encoded as on Macs. */
  async #requireNothingElse(folder: string, depth: number): Promise<void> {
    // The root has depth 0, so 16 nested folders are accepted and a seventeenth is refused.
    if (depth > 16) fail();
    for (const entry of await readdir(posix.join(this.#root, folder), { withFileTypes: true })) {
      // Joining an empty folder with a name gives just the name, so paths have the same form as
      // the manifest's keys.
      const path = posix.join(folder, entry.name);
      // Links are refused before names are considered, so a link can't pass as a system file or as
      // `.obsidian`.
      if (entry.isSymbolicLink()) refuseFile(path, 'unsafe-path');
      if (entry.name === '.DS_Store' && !this.#isListed(path)) {
        if (!entry.isFile() || !isFinderStore(await safeRead(this.#root, path, 2 ** 20)))
          refuseFile(path, 'unexpected-file');
      } else if (entry.isDirectory()) {
        // The contents of such a folder are neither read nor imported. A plain file of that name
        // isn't excepted here.
        if (entry.name !== '.obsidian') await this.#requireNothingElse(path, depth + 1);
      } else if (
        !entry.isFile() ||
        !(this.#isListed(path.normalize('NFC')) || path === MANIFEST_PATH || isSystemFile(entry.name))
      )
        refuseFile(path, 'unexpected-file');
    }
  }

  /** Reads the tags. Returns the state of the upgrade from legacy tags, which is validated later. */
  async #readTags(): Promise<unknown> {
    // Without a declaration in the manifest, a listed tags file is refused rather than ignored.
    if (!this.#manifest.canonical_tags) return this.#isListed(PORTABLE_TAGS_PATH) ? fail() : undefined;
    const content = parseJson(await this.#readText(PORTABLE_TAGS_PATH));
    if (!isRecord(content)) fail();
    const { version, tags, tag_assignments: assignments, legacy_upgrade: upgrade, ...others } = content;
    const isWhole =
      version === 1 &&
      Object.keys(others).length === 0 &&
      Array.isArray(tags) &&
      Array.isArray(assignments) &&
      tags.length + assignments.length <= LIMIT.files;
    if (!isWhole) fail();
    // `in` binds more tightly than `!==`, so this compares two booleans: the state must be present
    // exactly when the manifest announces it.
    if ('legacy_upgrade' in content !== (this.#manifest.legacy_tag_upgrade === 1))
      fail('The Tag upgrade checkpoint is incomplete.');
    // Just the outer shape is known so far. `validateData` gets these lists together with the
    // records.
    this.#data.tags = tags;
    this.#data.tag_assignments = assignments;
    return upgrade;
  }

  async #readRecords(): Promise<void> {
    // One set serves three kinds of names. The kind in front keeps an id and a file with the same
    // text apart.
    const seen = new Set<string>();
    const requireUnique = (kind: string, name: string) => {
      if (seen.has(`${kind}:${name}`)) fail();
      seen.add(`${kind}:${name}`);
    };
    for (const value of this.#manifest.records as unknown[]) {
      const entry = requireEntry(value);
      requireUnique('id', entry.id);
      requireUnique('file', entry.file);
      if (entry.metadata !== undefined) {
        if (!/^\.lorewick\/records\/[\da-f]{24}\.yaml$/.test(String(entry.metadata))) fail();
        requireUnique('metadata', entry.metadata);
      } else if (this.#manifest.metadata_layout) fail();
      this.#records.push(await this.#readRecord(entry));
      await this.#pauses.take();
    }
  }

  async #readRecord(entry: RecordEntry): Promise<ReadRecord> {
    const table = typeTable(entry.type);
    const text = await this.#readText(entry.file);
    const { values: visible, end } = readFrontMatter(text);
    // Without a metadata file, the visible front matter is also the source of the row.
    const metadata = entry.metadata ? parsePortableYaml(await this.#readText(entry.metadata)) : visible;
    const row = rowFromMetadata(entry, metadata);
    const record: ReadRecord = { entry, table, row, visible, plain: [], links: [] };
    for (const [field, descriptor] of Object.entries(entry.fields)) {
      // Just prose columns may come from a descriptor. Otherwise the manifest could overwrite a
      // column such as the id after it was restored from the metadata.
      if (!specOf(table).prose.includes(field)) fail();
      const value = readField(text, end, field, descriptor, metadata);
      if (descriptor.html === undefined) {
        row[field] = value;
        record.plain.push(descriptor);
      } else row[field] = await this.#readFormatted(record, field, descriptor.html, value === null);
    }
    // Accept HTML only from a field's separate HTML file, which was checked. Other HTML could refer to private files.
    const isUnchecked = (field: string) =>
      row[field] && isHtmlField(table, field, row) && entry.fields[field]?.html === undefined;
    // This must wait until the fields are read: the test for HTML looks at the finished row, and a
    // value from the metadata counts as unchecked if no HTML file was named for it.
    if (idFor(table, row) !== entry.id || specOf(table).prose.some(isUnchecked)) fail();
    rowsOf(this.#data, table).push(row);
    return record;
  }

  async #readFormatted(
    record: ReadRecord,
    field: string,
    path: unknown,
    isNull: boolean,
  ): Promise<string | null> {
    // The row already has its metadata columns, which the check of `content_format` below needs.
    const { entry, table, row, links } = record;
    if (!isFilled(path) || !path.startsWith('.lorewick/formatting/')) fail();
    if (table === 'reference_entries' && !(field === 'content' && row.content_format === 'html')) fail();
    const html = await this.#readText(path);
    // The callback returns each value unchanged and the result is dropped: the call serves to
    // inspect the attributes. Links are just collected, because they can be judged only when the
    // files of all records are known.
    transformHtml(html, (name, value) => {
      if (name === 'href') links.push(value);
      const isFile = name === 'src' || name === 'data-file-path';
      // Addresses are relative to the record's Markdown file, not to the HTML file that contains
      // them.
      if (isFile && value && !this.#isKnown(resolveFrom(entry.file, value))) fail();
      return value;
    });
    // The HTML file can't express null, so the Markdown field's null mark decides.
    if (['documents', 'document_revisions', 'reference_entries'].includes(table)) return isNull ? null : html;
    const type = entry.type === 'event' ? 'timeline_event' : entry.type;
    if (!isRichEntityType(type) || ENTITY_RICH_FIELDS[type].column !== field) fail();
    this.#rich.push({ type, id: String(row.id), field, html });
    // The row gets plain text, while the exact HTML waits in `#rich` until the record has been
    // inserted.
    return entityRichPlainText(html);
  }

  /** Whether a path leads to a file in the folder, or to a missing one that has a notice. */
  #isKnown(path: string): boolean {
    return this.#isListed(path) || this.missing.has(path);
  }

  #requireLink(file: string, address: string, allowMissing = true): void {
    // An empty address and one that leads to the web or within the page need no file.
    if (!address || isWebOrFragment(address)) return;
    const target = resolveLink(file, address);
    if (!this.#isListed(target) && !(allowMissing && this.missing.has(target)))
      fail(
        'A portable local reference does not resolve to an included file or an unavailable-original notice.',
      );
  }

  async #checkLinks(): Promise<void> {
    // Keyed by Markdown file, so a page can be matched with its plain fields, and a resolved link
    // with the record that it names.
    const records = new Map(this.#records.map((record) => [record.entry.file, record]));
    for (const path of Object.keys(this.#manifest.files)) {
      // An attachment may itself be a Markdown file. It is the author's material, not a page of
      // the export, so its links aren't checked.
      if (!path.endsWith('.md') || this.#assets.has(path)) continue;
      const body = await this.#readPage(path, records.get(path)?.plain ?? []);
      for (const address of await linksOnPage(body)) this.#requireLink(path, address);
      await this.#pauses.take();
    }
    for (const { entry, links } of this.#records) {
      // A link is excused by its exact address if the manifest gives a record's page or a notice
      // for it. The others must lead to a known file by themselves.
      const known = new Set([
        ...readResolvedLinks(entry, (file) => records.has(file)),
        ...this.#readUnavailableLinks(entry),
      ]);
      for (const link of links) if (!known.has(link)) this.#requireLink(entry.file, link);
    }
  }

  /** Checks the links in a page's front matter. Returns the rest without plain-text fields, which can't have links. */
  async #readPage(path: string, plain: readonly { start: number; length: number }[]): Promise<string> {
    const text = await this.#readText(path);
    const top = text.startsWith('---\n') ? readFrontMatter(text) : { values: {}, end: 0 };
    for (const name of ['filePath', 'coverImagePath', 'sourcePath']) {
      const value = top.values[name] ?? '';
      // For a missing file, `RecordWriter` puts the notice's path here, so a path to the missing
      // original is refused. A value that isn't text fails as well.
      this.#requireLink(path, typeof value === 'string' ? value : fail(), false);
    }
    let end = top.end;
    let body = '';
    // The title line is cut out like a plain field, so brackets in a title aren't taken for a
    // link. Without a line end the length becomes 0 and nothing is cut.
    const titleEnd = text.startsWith('# ', end) ? text.indexOf('\n', end) : -1;
    const data = [{ start: end, length: Math.max(0, titleEnd - end) }, ...plain];
    // The ranges must be in order, since the text between them is copied. With the front matter
    // ending at 10, a title of length 8 and a field at 30 of length 5, the body is 18 to 30 and
    // then everything from 35.
    for (const { start, length } of data.sort((one, other) => one.start - other.start)) {
      body += text.slice(end, start);
      // The position can't move back, so overlapping fields don't bring text back that was already
      // cut.
      end = Math.max(end, start + length);
    }
    return body + text.slice(end);
  }

  #readUnavailableLinks({ file, unavailableLinks = [] }: RecordEntry): string[] {
    const hrefs = linkPairs(unavailableLinks, 'notice').map(([href, notice]) => {
      resolveLink(file, href);
      safePath(notice);
      return notice.startsWith('Unavailable links/') && this.#isListed(notice) ? href : fail();
    });
    // The same address may not have two notices, or it would be unclear which one applies.
    return new Set(hrefs).size === hrefs.length ? hrefs : fail();
  }

  #checkTagNames(): void {
    for (const { table, row, visible } of this.#records) {
      // Comparing JSON makes the order count: `["Sea","Ω"]` and `["Ω","Sea"]` differ. A page
      // without the property stands for an empty list.
      const names = JSON.stringify(portableTagNames(table, row, this.#data));
      if (JSON.stringify(visible.canonicalTags ?? []) !== names)
        fail('Canonical Tag frontmatter conflicts with private metadata.');
    }
  }

  #checkProvenance(): void {
    if (this.#manifest.sourceProvenance === undefined) return;
    const documents = new Set(rowsOf(this.#data, 'documents').map(({ id }) => id));
    const ids = Object.keys(sourceProvenance(this.#manifest.sourceProvenance));
    // A source may be stated just for a document that is in this backup.
    if (!ids.every((id) => documents.has(id))) fail();
  }

  #checkAssets(): void {
    const seen = new Set<string>();
    for (const asset of this.#manifest.assets as unknown[]) {
      const { file, originalName } = isRecord(asset) ? asset : fail();
      const isSound =
        isFilled(file) &&
        !seen.has(file) &&
        this.#isKnown(file) &&
        typeof originalName === 'string' &&
        /^(?:Media|Attachments)\//.test(file);
      if (!isSound) fail();
      seen.add(file);
    }
    // The opposite direction: a file that a row refers to must be among the assets just checked.
    // Empty columns are skipped.
    for (const { table } of spec)
      for (const row of rowsOf(this.#data, table))
        for (const column of FILE_COLUMNS) if (row[column] && !seen.has(String(row[column]))) fail();
  }

  #count(): Record<string, number> {
    const documents = rowsOf(this.#data, 'documents');
    const ofTypes = (...types: string[]) =>
      documents.filter(({ type }) => types.includes(String(type))).length;
    // The tables' sizes come first, then the named counts. Scenes count as chapters, and an
    // archived revision is also one of the notes. Missing files are taken off the assets and
    // counted apart.
    return {
      ...Object.fromEntries(Object.entries(this.#data).map(([table, rows]) => [table, rows.length])),
      books: ofTypes('manuscript'),
      chapters: ofTypes('chapter', 'scene'),
      notes: ofTypes('note'),
      research: ofTypes('research'),
      posts: ofTypes('article'),
      archivedRevisions: documents.filter(isArchivedRevision).length,
      assets: this.#manifest.assets.length - this.missing.size,
      missingAssets: this.missing.size,
    };
  }
}

interface ReadRecord {
  entry: RecordEntry;
  table: string;
  row: PortableRow;
  visible: Record<string, unknown>;
  /** The positions of plain-text fields in the Markdown file. */
  plain: { start: number; length: number }[];
  /** The links of the formatted fields. */
  links: string[];
}

/**
 * The path goes into the error just as a reference, since file names can contain titles.
 */
const refuseFile = (path: string, code: 'checksum' | 'unexpected-file' | 'unsafe-path'): never => {
  throw new PortableImportError('validation', code, undefined, referenceTo(path));
};

function isArchivedRevision({ type, layout_settings: settings }: PortableRow): boolean {
  if (type !== 'note' || !settings) return false;
  const parsed = parseJson(String(settings));
  return isRecord(parsed) && isRecord(parsed.portableRevision);
}

/** Whether a file is a real `.DS_Store`, which the macOS Finder creates in folders that it shows. */
function isFinderStore(content: Buffer): boolean {
  // The length is tested first, because the reads below reach up to byte 20 and would throw on a
  // shorter file.
  if (
    content.length < 32 ||
    !content.subarray(0, 8).equals(Buffer.from([0, 0, 0, 1, 0x42, 0x75, 0x64, 0x31]))
  )
    return false;
  const [offset, size] = [content.readUInt32BE(8), content.readUInt32BE(12)];
  // The offset is stored twice and both must agree. The block must also fit: offset 16 and size 8
  // need 16 + 4 + 8 = 28 bytes.
  return offset === content.readUInt32BE(16) && size > 0 && offset + 4 + size <= content.length;
}

/**
 * A pair with a third property is refused rather than trimmed, so nothing in the manifest goes
 * unnoticed.
 */
function linkPairs(links: unknown, other: 'target' | 'notice'): [href: string, other: string][] {
  if (!Array.isArray(links)) fail();
  return links.map((link) => {
    const isPair =
      isRecord(link) && Object.keys(link).length === 2 && isFilled(link.href) && isFilled(link[other]);
    return isPair ? [String(link.href), String(link[other])] : fail();
  });
}

const readResolvedLinks = ({ resolvedLinks = [] }: RecordEntry, isRecordFile: (path: string) => boolean) =>
  linkPairs(resolvedLinks, 'target').map(([href, target]) => {
    safePath(target);
    // The target must be the page of a record. Another listed file, such as a picture, isn't
    // enough.
    return isRecordFile(target) ? href : fail();
  });
