/** What the assistant may know of a book, and where a request came from. */
import { type AIBookScope, resolveAIBookScope } from '../../shared/books/bookStory';
import type { DocumentRecord, StoryMemoryRecord, StyleProfileRecord } from '../../shared/records';
import type { AIRequestOrigin } from '../session/store';

export const createAIRequestOrigin = (place: {
  projectId?: string | null;
  scope?: AIBookScope | null;
  documentId?: string | null;
}): AIRequestOrigin => ({
  projectId: place.projectId ?? place.scope?.projectId ?? null,
  manuscriptId: place.scope?.manuscriptId ?? null,
  documentId: place.documentId ?? null,
});

export const isSameAIRequestOrigin = (left: AIRequestOrigin, right: AIRequestOrigin): boolean =>
  left.projectId === right.projectId &&
  left.manuscriptId === right.manuscriptId &&
  left.documentId === right.documentId;

export const isDocumentInAIBookScope = (document: DocumentRecord, scope: AIBookScope): boolean =>
  document.projectId === scope.projectId && scope.documentIds.has(document.id);

const PAGES_OF_A_BOOK: readonly string[] = ['manuscript', 'part', 'section', 'chapter', 'scene'];

/** Notes and research never take the book along, wherever they stand. */
export const canUseBookScope = (document: DocumentRecord, documents: readonly DocumentRecord[]): boolean =>
  PAGES_OF_A_BOOK.includes(document.type) && resolveAIBookScope({ documents, document }) !== null;

export const filterAIMemoriesForBook = (
  memories: readonly StoryMemoryRecord[],
  { projectId, manuscriptId }: AIBookScope,
): StoryMemoryRecord[] =>
  memories.filter((memory) => memory.projectId === projectId && memory.manuscriptId === manuscriptId);

/** The profile, when it was made from this book alone. */
export function getBookScopedStyleProfile(
  styleProfile: StyleProfileRecord | null,
  scope: AIBookScope | null,
): StyleProfileRecord | null {
  if (!scope || styleProfile?.projectId !== scope.projectId) return null;
  const { sourceDocumentIds } = styleProfile;
  const isOfBook = sourceDocumentIds.length > 0 && sourceDocumentIds.every((id) => scope.documentIds.has(id));
  return isOfBook ? styleProfile : null;
}
