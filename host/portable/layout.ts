/*
 * Computes one path per record and writes nothing itself. Heights of the document tree come first,
 * since the names of projects, books and parts must leave room for what is nested below them.
 * Project folders follow, because the other paths look them up, and then the tables take their
 * turn. A document asks for its parent's path first, so recursion climbs to the book, and the
 * shared map of files keeps the results.
 */
import { posix } from 'node:path';
import type { ArchiveMap } from './archive';
import { type PortableData, RecordIndex, rowsOf } from './data';
import { fail, idFor, order, type PortableRow, spec, titleFor } from './format';
import type { Names } from './names';
import { childrenByParent } from './records';

/**
 * Levels 0 to 10 pass and level 11 fails, both on the way down through children and on the way up
 * through parents.
 */
const DEEPEST = 10;
/** How many characters of a path are reserved for each level of nested documents. */
const LEVEL = 28;

const LOOSE_FOLDERS: Readonly<Record<string, string>> = {
  note: 'Notes',
  research: 'Research',
  article: 'Blog Posts',
};

/**
 * Assigns a file to every record before any is written, because records link to each other. Names are assigned in the
 * order of ids, so that another export of the same records has the same names.
 */
export function layOut(data: PortableData, archive: ArchiveMap, names: Names): Map<string, string> {
  return new Layout(data, names).run(archive);
}

class Layout {
  readonly #data: PortableData;
  readonly #names: Names;
  readonly #index: RecordIndex;
  readonly #children: Map<unknown, PortableRow[]>;
  readonly #files = new Map<string, string>();
  readonly #projects = new Map<unknown, string>();
  /**
   * Heights by document id, filled on first request and read again when names are allocated.
   */
  readonly #heights = new Map<unknown, number>();

  constructor(data: PortableData, names: Names) {
    this.#data = data;
    this.#names = names;
    this.#index = new RecordIndex(data);
    this.#children = childrenByParent(rowsOf(data, 'documents'));
  }

  run(archive: ArchiveMap): Map<string, string> {
    this.#names.allocate('References', 'Index'); // for the list of references: one may be called "Index" too
    const isArchived = ({ id }: PortableRow) => archive.has(String(id));
    // Must run before the loop, as `#pathOf` and `#newDocument` read the project folders from
    // `#projects`.
    this.#layOutProjects();
    for (const { table, folder } of spec)
      for (const row of inOrder(
        table,
        rowsOf(this.#data, table).filter((row) => !isArchived(row)),
      ))
        this.#files.set(idFor(table, row), this.#pathOf(table, folder, row));
    // Archived documents skip the hierarchy: they share one flat folder, whatever their project or
    // parent.
    for (const note of rowsOf(this.#data, 'documents').filter(isArchived))
      this.#files.set(idFor('documents', note), this.#names.allocate('Archive/Revisions', titleFor(note)));
    return this.#files;
  }

  #layOutProjects(): void {
    const tallest = new Map<unknown, number>();
    for (const document of rowsOf(this.#data, 'documents')) {
      const height = this.#heightOf(document);
      tallest.set(document.project_id, Math.max(height, tallest.get(document.project_id) ?? 0));
    }
    for (const project of inOrder('projects', rowsOf(this.#data, 'projects'))) {
      // With a book, part, chapter and scene, the tallest height is 3, so 60 + 28 * 3 = 144
      // characters are reserved.
      const reserve = 60 + LEVEL * (tallest.get(project.id) ?? 0);
      this.#projects.set(
        project.id,
        this.#names.allocate('Projects', titleFor(project), { suffix: '', reserve }),
      );
    }
  }

  /** How many levels of documents are nested in a document. */
  #heightOf(document: PortableRow, level = 0): number {
    const known = this.#heights.get(document.id);
    if (known !== undefined) return known;
    // Also ends a cycle of parents: no height in it is stored before the recursion returns, so the
    // level rises until this fails.
    if (level > DEEPEST) fail();
    const heights = (this.#children.get(document.id) ?? []).map(
      (child) => this.#heightOf(child, level + 1) + 1,
    );
    const height = heights.reduce((most, one) => Math.max(most, one), 0);
    this.#heights.set(document.id, height);
    return height;
  }

  #pathOf(table: string, folder: string, row: PortableRow): string {
    if (table === 'projects') return `${this.#projects.get(row.id)}/Project.md`;
    if (table === 'documents') return this.#document(row);
    // Rows without a project, or with one that isn't found, go to the table's folder at the top.
    const project = this.#projects.get(row.project_id);
    return this.#names.allocate(project ? `${project}/${folder}` : folder, titleFor(row));
  }

  #document(row: PortableRow, level = 0): string {
    // A parent may have been laid out early for the sake of a child. Its stored path is reused, as
    // a second allocation could separate it from its children.
    const known = this.#files.get(idFor('documents', row));
    if (known) return known;
    if (level > DEEPEST) fail('The manuscript hierarchy is too deep for a portable folder.');
    const file = this.#newDocument(row, level);
    this.#files.set(idFor('documents', row), file);
    return file;
  }

  #newDocument(row: PortableRow, level: number): string {
    const project = this.#projects.get(row.project_id) ?? fail();
    const height = this.#heightOf(row);
    if (row.type === 'manuscript') {
      const isNewsletter = row.manuscript_kind === 'newsletter';
      const folder = this.#names.allocate(
        `${project}/${isNewsletter ? 'Newsletters' : 'Books'}`,
        titleFor(row),
        { suffix: '', reserve: 20 + LEVEL * height },
      );
      return `${folder}/${isNewsletter ? 'Newsletter' : 'Book'}.md`;
    }
    // The number is `sort_order` plus one, so 0 or a missing value gives "001 - Title".
    const title = `${order(row)} - ${titleFor(row)}`;
    const loose = LOOSE_FOLDERS[String(row.type)];
    if (loose) return this.#names.allocate(`${project}/${loose}`, title);
    // Other types can't stand alone: a parent that isn't found ends the export.
    const folder = this.#folderBelow(this.#index.find('documents', row.parent_id) ?? fail(), row, level);
    if (row.type === 'part')
      return `${this.#names.allocate(folder, title, { suffix: '', reserve: 12 + LEVEL * height })}/Part.md`;
    return this.#names.allocate(folder, title, { reserve: LEVEL * height, divisor: height > 0 ? 2 : 1 });
  }

  /** The folder for the parts of a book, the chapters of a part or the scenes of a chapter. */
  #folderBelow(parent: PortableRow, child: PortableRow, level: number): string {
    const file = this.#document(parent, level + 1);
    const folder = posix.dirname(file);
    if (parent.type === 'manuscript')
      return `${folder}/${child.type === 'section' ? 'Matter' : 'Manuscript'}`;
    // A part's file already lies in its own folder. A chapter at "Manuscript/001 - One.md" gets
    // "Manuscript/001 - One/Scenes", taken from the allocated file name, not from the title.
    return parent.type === 'part' ? folder : `${folder}/${posix.basename(file, '.md')}/Scenes`;
  }
}

const inOrder = (table: string, rows: readonly PortableRow[]): PortableRow[] => {
  // Keys are compared as strings, independent of locale, so id 10 precedes id 2. Rows without an
  // id use their portable id.
  const keyed = rows.map((row) => ({ row, key: 'id' in row ? String(row.id) : idFor(table, row) }));
  return keyed
    .sort((one, other) => (one.key < other.key ? -1 : Number(one.key > other.key)))
    .map(({ row }) => row);
};
