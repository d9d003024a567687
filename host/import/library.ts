import { randomUUID } from 'node:crypto';
import { copyFile, mkdir } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import type { DocumentRecord } from '../../shared/records';
import { getDocumentById, getDocuments } from '../database/documents/read';
import { logDocumentActivity } from '../database/history/activity';
import { getProjectById } from '../database/projects';
import { countWordsOfHtml, markdownToHtml, textToHtml, titleFromFilePath } from '../database/textHtml';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { docxToHtml } from './docx';
import { importBookManuscript } from './manuscript';
import { pdfToHtml } from './pdf';
import { readTextFile } from './textFile';

interface FileKind {
  sourceType: string;
  toHtml(filePath: string): Promise<string>;
  /** What the author can do about a file that cannot be read. */
  advice: string;
}

const NO_TEXT = 'Save it as UTF-8 text and try again.';
const notA = (kind: string) => `It is damaged, protected by a password, or no ${kind}.`;

const fromText = (toHtml: (text: string) => string) => async (filePath: string) =>
  toHtml(await readTextFile(filePath));

const FILE_KINDS: ReadonlyMap<string, FileKind> = new Map([
  ['.md', { sourceType: 'markdown', toHtml: fromText(markdownToHtml), advice: NO_TEXT }],
  ['.txt', { sourceType: 'text', toHtml: fromText(textToHtml), advice: NO_TEXT }],
  ['.docx', { sourceType: 'docx', toHtml: docxToHtml, advice: notA('Word document') }],
  ['.pdf', { sourceType: 'pdf', toHtml: pdfToHtml, advice: notA('PDF file') }],
]);

interface ConvertedFile {
  filePath: string;
  extension: string;
  sourceType: string;
  content: string;
}

async function convertFile(filePath: string): Promise<ConvertedFile | null> {
  const extension = extname(filePath).toLowerCase();
  const kind = FILE_KINDS.get(extension);
  if (!kind) return null;
  try {
    return { filePath, extension, sourceType: kind.sourceType, content: await kind.toHtml(filePath) };
  } catch (cause) {
    if (cause instanceof Error && 'syscall' in cause) throw cause; // the file system says it better
    throw new Error(`"${basename(filePath)}" could not be imported. ${kind.advice}`, { cause });
  }
}

/** Makes one library document of each file; files of other kinds are passed over. */
async function importDocuments(
  ws: WorkspaceDatabase,
  { projectId, filePaths }: { projectId: string; filePaths: string[] },
): Promise<{ importedDocuments: DocumentRecord[]; documents: DocumentRecord[] }> {
  getProjectById(ws, projectId);
  const files: ConvertedFile[] = [];
  // All are read before the first is stored: one bad file leaves nothing behind.
  for (const filePath of filePaths) {
    const file = await convertFile(filePath);
    if (file) files.push(file);
  }
  const importedDocuments: DocumentRecord[] = [];
  for (const file of files) {
    const id = randomUUID();
    await copyImportedFile(ws, file.filePath, id, file.extension);
    importedDocuments.push(writeImportedDocument(ws, projectId, id, file));
  }
  await ws.persist();
  return { importedDocuments, documents: getDocuments(ws, projectId) };
}

function writeImportedDocument(
  ws: WorkspaceDatabase,
  projectId: string,
  id: string,
  { filePath, sourceType, content }: ConvertedFile,
): DocumentRecord {
  ws.database.run(
    `INSERT INTO documents (id, project_id, type, title, content, status, source_type, source_path, word_count,
       created_at, updated_at)
     VALUES (:id, :projectId, 'article', :title, :content, 'draft', :sourceType, :path, :words, :now, :now)`,
    {
      ':id': id,
      ':projectId': projectId,
      ':title': titleFromFilePath(filePath),
      ':content': content,
      ':sourceType': sourceType,
      ':path': filePath,
      ':words': countWordsOfHtml(content),
      ':now': new Date().toISOString(),
    },
  );
  const document = getDocumentById(ws, id);
  logDocumentActivity(ws, 'imported', document);
  return document;
}

/** Keeps the file as it came, under the id of its document. */
async function copyImportedFile(
  ws: WorkspaceDatabase,
  filePath: string,
  documentId: string,
  extension: string,
): Promise<void> {
  const folder = join(ws.workspacePath, 'imports');
  await mkdir(folder, { recursive: true });
  await copyFile(filePath, join(folder, documentId + (FILE_KINDS.has(extension) ? extension : '.txt')));
}

export const importOperations = {
  coordinated: { importDocuments, importBookManuscript },
  direct: { copyImportedFile },
};
