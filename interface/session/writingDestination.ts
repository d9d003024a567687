import { flattenBookChapters } from '../../shared/books/bookStructure';
import { isNewsletterManuscript } from '../../shared/books/classification';
import { resolveManuscriptId } from '../../shared/books/documentBooks';
import type { DocumentRecord } from '../../shared/records';

/** The book's document that was last open in the editor: the home page offers to continue there. */
interface WritingDestination {
  bookId: string;
  documentId: string;
}

const WRITTEN_TYPES = ['chapter', 'section', 'part', 'note', 'research'];

const storageKey = (databasePath: string, projectId: string) =>
  `lorewick:writing-resume:${JSON.stringify([databasePath, projectId])}`;

const findBook = (id: string | null, documents: DocumentRecord[]) =>
  documents.find(
    (document) => document.id === id && document.type === 'manuscript' && !isNewsletterManuscript(document),
  );

const findWritten = (id: string, documents: DocumentRecord[]) =>
  documents.find((document) => document.id === id && WRITTEN_TYPES.includes(document.type));

export function rememberWritingDestination(
  storage: Pick<Storage, 'setItem'>,
  databasePath: string,
  projectId: string,
  allDocuments: readonly DocumentRecord[],
  documentId: string,
): void {
  const documents = allDocuments.filter((document) => document.projectId === projectId);
  const document = findWritten(documentId, documents);
  const book = document && findBook(resolveManuscriptId(document, documents), documents);
  if (!book) return;
  const destination: WritingDestination = { bookId: book.id, documentId };
  try {
    storage.setItem(storageKey(databasePath, projectId), JSON.stringify(destination));
  } catch {
    // Storage full or disabled: the home page then offers an older document, or none.
  }
}

export function readWritingDestination(
  storage: Pick<Storage, 'getItem'>,
  databasePath: string,
  projectId: string,
  allDocuments: readonly DocumentRecord[],
): WritingDestination | null {
  const stored = readStored(storage, storageKey(databasePath, projectId));
  const documents = allDocuments.filter((document) => document.projectId === projectId);
  const book = stored && findBook(stored.bookId, documents);
  if (!book) return null;
  const document = findWritten(stored.documentId, documents);
  if (document && resolveManuscriptId(document, documents) === book.id) return stored;
  return { bookId: book.id, documentId: flattenBookChapters(book.id, documents)[0]?.id ?? book.id };
}

function readStored(storage: Pick<Storage, 'getItem'>, key: string): WritingDestination | null {
  try {
    const value = JSON.parse(storage.getItem(key) ?? 'null');
    const isDestination = typeof value?.bookId === 'string' && typeof value.documentId === 'string';
    return isDestination ? value : null;
  } catch {
    return null;
  }
}

/** Saves the editor's text, then opens the book's page. Returns false if the page could not be opened. */
export async function flushBeforeBookNavigation(move: {
  bookId: string;
  document: DocumentRecord | null;
  documents: readonly DocumentRecord[];
  flush(): Promise<void>;
  hasPendingSave(): boolean;
  navigate(bookId: string): void;
}): Promise<boolean> {
  const { bookId, document, documents } = move;
  if (!document || resolveManuscriptId(document, documents) !== bookId) return false;
  await move.flush();
  if (move.hasPendingSave()) return false;
  move.navigate(bookId);
  return true;
}
