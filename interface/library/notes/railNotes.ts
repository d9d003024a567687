import type { DocumentRecord } from '../../../shared/records';
import { resolveCharacterConnectionNote } from '../../../shared/storybible/connectionScopes';
import { getBookNotes, resolveEditorNoteLink } from './bookNotes';

/** What the rail's notes stand beside. */
export interface NotesOwner {
  /** The chapter or scene that is written; null beside a character. */
  chapter: DocumentRecord | null;
  /** The book of the chapter or the character. */
  bookId: string | null;
  /** Set when a character's connection led here: only that note is shown. */
  connectionScope: { characterId: string; manuscriptId: string | null; projectId: string } | null;
}

export type NotesListScope = 'all' | 'chapter';

/** The notes written for a chapter or scene. */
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

/** The note that a link may open here. */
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
  // A note of the whole project is there only because a link asked for it.
  return requested?.parentId === null ? [...notes, requested] : notes;
}
