import type { DocumentRecord } from '../../../shared/records';
import { resolveCharacterConnectionNote } from '../../../shared/storybible/connectionScopes';
import { getBookNotes, resolveEditorNoteLink } from './bookNotes';

/** The document or character whose notes the right sidebar shows. */
export interface NotesOwner {
  /** The open chapter or scene; null beside a character. */
  chapter: DocumentRecord | null;
  /** The book of the chapter or the character. */
  bookId: string | null;
  /** Set if the author opened a note from a character's connections: then only that note is shown. */
  connectionScope: { characterId: string; manuscriptId: string | null; projectId: string } | null;
}

export type NotesListScope = 'all' | 'chapter';

/** The notes attached to a chapter or scene. */
const getChapterNotes = (
  documents: readonly DocumentRecord[],
  chapter: DocumentRecord | null,
): DocumentRecord[] =>
  chapter && (chapter.type === 'chapter' || chapter.type === 'scene')
    ? documents.filter(
        ({ type, parentId, projectId }) =>
          type === 'note' && parentId === chapter.id && projectId === chapter.projectId,
      )
    : [];

/** The note to open for a link; null if it belongs to another book or project. */
export const resolveRequestedNote = (
  noteId: string | undefined,
  { chapter, bookId, connectionScope }: NotesOwner,
  documents: readonly DocumentRecord[],
): DocumentRecord | null => {
  if (!noteId) return null;
  return connectionScope
    ? resolveCharacterConnectionNote(noteId, connectionScope.projectId, connectionScope, documents)
    : resolveEditorNoteLink(noteId, chapter, bookId, documents);
};

export function listRailNotes(
  scope: NotesListScope,
  { chapter, bookId, connectionScope }: NotesOwner,
  requested: DocumentRecord | null,
  documents: readonly DocumentRecord[],
): DocumentRecord[] {
  if (connectionScope) return requested ? [requested] : [];
  if (scope === 'chapter') return getChapterNotes(documents, chapter);
  const notes = bookId ? getBookNotes(bookId, documents) : [];
  // A note without a parent belongs to no book. It is only listed if a link has opened it.
  return requested?.parentId === null ? [...notes, requested] : notes;
}
