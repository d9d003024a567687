/** The texts of those files in a portable folder that aren't records: README, notices and lists. */
import { posix } from 'node:path';
import { escapeText } from '../../shared/text/htmlFragment';
import { markdownLabel, type PortableRow, portableYaml, titleFor } from './format';
import { encodedPath } from './html';

/**
 * `originalName` is shown to the reader, and `notice` is the path of the page that stands in for
 * the file; the list of missing files links to it.
 */
export interface MissingAsset {
  originalName: string;
  notice: string;
}

/**
 * Escapes nothing itself, so names from the workspace have to pass through `markdownLabel` before
 * they get here.
 */
const page = (title: string, text: string): string => `# ${title}\n\n${text}\n`;

export const missingFileNotice = (name: string): string =>
  page(
    'Unavailable original file',
    `${markdownLabel(name)} was missing or unreadable during export. Writing and metadata are retained; the original bytes are not included. This backup cannot be re-imported as a complete workspace.`,
  );

export const missingSourceNotice = (name: string): string =>
  page(
    'Unavailable workspace import copy',
    `The workspace-owned import copy for ${markdownLabel(name)} is missing. The Article writing is independently stored and exported, but the preserved import bytes are absent. This folder cannot reconstruct a complete workspace in version 1.`,
  );

/**
 * The address appears only as text in the sentence and is not made into a link again.
 */
export const linkNotice = (href: string): string =>
  page(
    'Unavailable local hyperlink',
    `The original writing links to ${markdownLabel(href)}, but the original target could not be safely identified. No replacement target was guessed. The original hyperlink is retained in internal formatting metadata for round-trip fidelity.`,
  );

export function workspacePage(name: string, projectFiles: readonly string[], hasReferences: boolean): string {
  // A project is labelled with the folder that holds its file: 'Projects/Salt/Index.md' gives the
  // label 'Salt'. The posix functions keep this the same on Windows, since the paths use forward
  // slashes.
  const projects = projectFiles.map(
    (file) => `- [${markdownLabel(posix.basename(posix.dirname(file)))}](${encodedPath(file)})`,
  );
  // Without references the link is left out, as it would lead nowhere.
  const references = hasReferences ? '\n[References](References/Index.md)\n' : '';
  // The closing dashes follow this text directly, so it must end with a line break for the front
  // matter to be valid.
  const top = portableYaml({ title: name, type: 'workspace' });
  return `---\n${top}---\n# ${escapeText(name)}\n\n${projects.join('\n')}\n${references}`;
}

/**
 * The two lists run in parallel: the file at an index belongs to the reference at the same index,
 * so they must not be sorted or filtered separately.
 */
export const referenceIndex = (references: readonly PortableRow[], files: readonly string[]): string => {
  const lines = references.map((row, index) => {
    // Links by bare file name, which works because the index lies in the same folder as the files.
    const file = posix.basename(files[index] ?? '');
    return `[${markdownLabel(titleFor(row) || posix.basename(file, '.md'))}](${encodedPath(file)})`;
  });
  return `# References\n\n${lines.join('\n\n')}\n`;
};

/**
 * Puts the page together from sections, leaving out those with nothing to say. With no missing
 * files, warnings, notices or dropped revisions, only the main section remains.
 */
export function readme(
  missing: readonly MissingAsset[],
  sourceWarnings: readonly string[],
  linkNotices: readonly string[],
  leftOutRevisions: number,
): string {
  // Missing originals alone decide whether the folder is described as importable. Source warnings,
  // link notices and shortened history add sections but do not change that statement.
  const isWhole = missing.length === 0;
  // The notice of an incomplete export comes first, so that a reader meets it before the general
  // description.
  const sections = [
    ...(isWhole ? [] : [incompleteSection(missing)]),
    `# Portable Markdown Backup

Your books, story bible, notes, research, posts, saved facts, references, comments, retained history and ${isWhole ? '' : 'available '}original files are here to read without the application. Start with Workspace.md.

This folder is not encrypted. Its history and archive can hold writing that was deleted or recovered. ${
      isWhole
        ? 'Keep the whole folder as it is to be able to import it as a new workspace. Renaming or moving the whole folder is fine; importing edited contents is not supported in version 1.'
        : 'It cannot be imported as a complete workspace in version 1.'
    }

The folder ".lorewick" holds technical identities, exact record metadata, preferences, an inventory with checksums and the exact formatting, which a safe return needs. Workspace backups remain the exact way to recover from a disaster. Credentials, analytics, logs, caches, journey progress, passing preferences of the interface, derived style analysis and generated exports are left out; pins, custom fields and kinds of books are kept. Archived activity, recovery material and revisions return as notes, not as live restore actions or as recreated documents.
`,
    ...(leftOutRevisions
      ? [
          `## Shortened history\n\nThis folder has no space for the ${leftOutRevisions} oldest revisions. The workspace itself still has them.\n`,
        ]
      : []),
    ...(sourceWarnings.length
      ? [listSection('Source attachment warnings', sourceWarnings.map(markdownLabel))]
      : []),
    ...(linkNotices.length
      ? [
          listSection(
            'Unavailable local hyperlinks',
            linkNotices.map((notice) => `[Unavailable target](${encodedPath(notice)})`),
          ),
        ]
      : []),
  ];
  // Each section ends with a line break, so joining with one more puts an empty line between them.
  return sections.join('\n');
}

/**
 * Items are inserted as finished Markdown, so callers escape labels and encode paths beforehand.
 */
const listSection = (title: string, items: readonly string[]): string =>
  `## ${title}\n\n${items.map((item) => `- ${item}\n`).join('')}`;

/**
 * Gives the number and the names only; `missingFilesPage` has the same list with a link to each
 * notice.
 */
const incompleteSection = (missing: readonly MissingAsset[]): string =>
  `# INCOMPLETE — original files unavailable

Readable writing and metadata were exported, but this folder is NOT a complete/restorable backup. Version 1 import refuses it. Missing originals (${missing.length}):

${missing.map(({ originalName }) => `- ${markdownLabel(originalName)}\n`).join('')}`;

export const missingFilesPage = (missing: readonly MissingAsset[]): string =>
  `# Unavailable originals

The writing and metadata were exported, but this is not a complete re-importable backup because these originals were unavailable. No substitute image or file was invented.

${missing.map(({ originalName, notice }) => `- [${markdownLabel(originalName)}](${encodedPath(notice)})\n`).join('')}`;
