import { getBookStoryDocuments } from '../../../shared/books/bookStory';
import type { DocumentRecord, LinkRecord } from '../../../shared/records';

export interface NoteScope {
  projectId: string;
  /** Absent: all notes of the project. null: those without a parent. A book's id: those in the book or linked to it. */
  parentId?: string | null;
}

/** Returns the notes, newest first. */
export function notesInScope(
  { projectId, parentId }: NoteScope,
  documents: readonly DocumentRecord[],
  links: readonly LinkRecord[],
): DocumentRecord[] {
  const notes = parentId
    ? getBookStoryDocuments({ projectId, manuscriptId: parentId, documents, links }).notes
    : documents.filter(
        (document) =>
          document.type === 'note' &&
          document.projectId === projectId &&
          (parentId === undefined || document.parentId === null),
      );
  return notes.toSorted(
    (left, right) =>
      Date.parse(right.createdAt) - Date.parse(left.createdAt) || left.id.localeCompare(right.id),
  );
}
