import { documentIndex, type PlacedDocument, resolveManuscriptId } from '../../../shared/books/documentBooks';

const isWritten = ({ type }: PlacedDocument) => type === 'chapter' || type === 'scene';

/** The notes that are attached to a book, or to one of its chapters and scenes. */
export function getBookNotes<Placed extends PlacedDocument>(
  bookId: string,
  documents: readonly Placed[],
): Placed[] {
  const find = documentIndex(documents);
  const book = find(bookId);
  if (book?.type !== 'manuscript') return [];
  return documents.filter((note) => {
    if (note.type !== 'note' || note.projectId !== book.projectId || !note.parentId) return false;
    const parent = find(note.parentId);
    if (parent?.projectId !== book.projectId) return false;
    return parent === book || (isWritten(parent) && resolveManuscriptId(parent, documents) === bookId);
  });
}

/** The note that a link in a chapter may open in the right sidebar: one of the same book or without a parent. */
export function resolveEditorNoteLink<Placed extends PlacedDocument>(
  noteId: string,
  chapter: PlacedDocument | null,
  bookId: string | null,
  documents: readonly Placed[],
): Placed | null {
  if (!chapter || !bookId || !isWritten(chapter) || resolveManuscriptId(chapter, documents) !== bookId)
    return null;
  const note = documentIndex(documents)(noteId);
  if (note?.type !== 'note' || note.projectId !== chapter.projectId) return null;
  return note.parentId === null || getBookNotes(bookId, documents).includes(note) ? note : null;
}
