/** Exports books: checks the request, reads the book and has its file written. */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { chmod } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { buildBookStructure } from '../../shared/books/bookStructure';
import { sanitizeExportFileName } from '../../shared/publication/exportFileName';
import { EXPORT_FORMATS } from '../../shared/publication/exportFormats';
import { getPreviewPreset } from '../../shared/publication/presets';
import { type PreviewBook, resolvePreviewBook } from '../../shared/publication/previewBook';
import type { DocumentRecord, ExportBookInput, ExportBookResult, ExportFormat } from '../../shared/records';
import { getDocumentOutlines, getListedDocuments } from '../database/documents/read';
import { makeFolder } from '../database/file/atomicReplace';
import { readRegularFile } from '../database/file/regularFile';
import { tryGetActiveProject } from '../database/projects';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import type { Shell } from '../shell';
import { resolveOutputPath } from './outputPath';
import { exportPdf } from './pdf';
import { type ExportOptions, resolveTextExportBook } from './textBook';
import type { writeBook } from './writeBook';
import { writeBookInWorker } from './writeInWorker';

/** The folder for exported books, unless the author chooses another one. */
export const exportsFolder = ({ workspacePath }: Pick<WorkspaceDatabase, 'workspacePath'>): string =>
  join(workspacePath, 'exports');

/** Returns the book, then its parts, chapters and sections, as last saved. The texts of other books are not read. */
function readBook(ws: WorkspaceDatabase, { projectId, manuscriptId }: ExportBookInput): DocumentRecord[] {
  const project = tryGetActiveProject(ws);
  const outlines = project ? getDocumentOutlines(ws, project.id) : [];
  const book = outlines.find(({ id }) => id === manuscriptId);
  if (!project || book?.type !== 'manuscript') throw new Error('Manuscript not found.');
  if (book.projectId !== projectId)
    throw new Error('The selected manuscript does not belong to this project.');
  const structure = buildBookStructure(book.id, outlines as DocumentRecord[]);
  const ids = structure.flatMap(({ id, children }) => [id, ...children.map((child) => child.id)]);
  return getListedDocuments(ws, project.id, [book.id, ...ids]);
}

function readOptions(input: ExportBookInput, book: DocumentRecord): ExportOptions {
  return {
    title: input.title ?? book.title,
    author: input.author?.trim() ?? '',
    chapterLabel: input.chapterLabel ?? 'Chapter',
    manuscriptLabel: input.manuscriptLabel ?? 'Manuscript',
    presetKey: input.presetKey ?? 'print-6x9',
    titlePageMode: input.titlePageMode === 'force-generated' ? 'force-generated' : 'auto',
  };
}

function successMessage(format: ExportFormat, { manuscriptLabel, presetKey }: ExportOptions): string {
  if (format === 'pdf') return `PDF saved (${getPreviewPreset(presetKey).label}).`;
  if (format === 'epub') return 'ePUB package saved successfully.';
  return `${manuscriptLabel} exported as ${EXPORT_FORMATS[format].name}.`;
}

/** Adds to the error about an image the title of a page that shows it: most images' files are named by an id only. */
function withPage(error: unknown, { sections }: PreviewBook): unknown {
  const message = error instanceof Error ? error.message : '';
  const [, file] = /^An image used by this book .*?: (.+)$/.exec(message) ?? [];
  const page =
    file &&
    sections.find(({ content, partDescriptionHtml }) => (content + partDescriptionHtml).includes(file));
  return page ? new Error(`${message} (${page.title})`) : error;
}

/** Undefined if the file can't be read. */
const checksumOf = (path: string): Promise<string | undefined> =>
  readRegularFile(path).then(
    (content) => createHash('sha256').update(content).digest('hex'),
    () => undefined,
  );

export async function exportBook(
  ws: WorkspaceDatabase,
  input: ExportBookInput,
  printToPdf: Shell['printToPdf'],
  write: typeof writeBook = writeBookInWorker,
): Promise<ExportBookResult> {
  const { format } = input;
  const documents = readBook(ws, input);
  const [manuscript] = documents as [DocumentRecord];
  const options = readOptions(input, manuscript);
  const book = resolvePreviewBook(documents, manuscript.id, null, {
    author: options.author,
    labels: input.labels,
  });
  if (!book) throw new Error('Nothing to export for this manuscript.');
  const safeTitle = sanitizeExportFileName(options.title);
  const folder = exportsFolder(ws);
  const outputPath = resolveOutputPath(
    input.outputPath,
    folder,
    safeTitle,
    `.${EXPORT_FORMATS[format].extension}`,
  );
  const found = input.replaces && (await checksumOf(outputPath));
  if (found && found !== input.replaces)
    throw new Error('This file was changed after its export. Choose again where to save the book.');
  // A workspace that was moved away must not begin anew in its old place.
  if (dirname(outputPath) === folder) await ws.ensureWorkspaceFolders();
  else await makeFolder(dirname(outputPath));
  const isNew = !existsSync(outputPath);
  try {
    const page = await write({
      format,
      outputPath,
      manuscript: { layoutSettings: manuscript.layoutSettings },
      book: resolveTextExportBook(ws.workspacePath, book, options),
      options,
    });
    if (page !== null) await exportPdf(ws.workspacePath, page, outputPath, options, printToPdf);
  } catch (error) {
    throw withPage(error, book);
  }
  // `replaceFile` creates files that only the author can read, but a book is meant to be passed on.
  if (isNew) await chmod(outputPath, 0o644).catch(() => {});
  const checksum = await checksumOf(outputPath);
  return { ok: true, format, outputPath, checksum, message: successMessage(format, options) };
}
