/** Limits AI requests to one book: its documents, saved facts and style profile. */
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

/** Whether the book may be sent with questions about a document. Never for notes and research, even in a book. */
export const canUseBookScope = (document: DocumentRecord, documents: readonly DocumentRecord[]): boolean =>
  PAGES_OF_A_BOOK.includes(document.type) && resolveAIBookScope({ documents, document }) !== null;

export const filterAIMemoriesForBook = (
  memories: readonly StoryMemoryRecord[],
  { projectId, manuscriptId }: AIBookScope,
): StoryMemoryRecord[] =>
  memories.filter((memory) => memory.projectId === projectId && memory.manuscriptId === manuscriptId);

/** Returns the style profile only if it was made from this book alone. */
export function getBookScopedStyleProfile(
  styleProfile: StyleProfileRecord | null,
  scope: AIBookScope | null,
): StyleProfileRecord | null {
  if (!scope || styleProfile?.projectId !== scope.projectId) return null;
  const { sourceDocumentIds } = styleProfile;
  const isOfBook = sourceDocumentIds.length > 0 && sourceDocumentIds.every((id) => scope.documentIds.has(id));
  return isOfBook ? styleProfile : null;
}
