import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';

/** Limits the records and documents that a links panel offers and shows. */
export interface LinkScope {
  /** Only what belongs to this book; null for what belongs to no book. Absent: everything in the project. */
  scopeManuscriptId?: string | null;
  /** If `scopeManuscriptId` is a book, also includes what belongs to no book. */
  includeWorkspaceWideEntities?: boolean;
}

export const isRecordInLinkScope = (
  { manuscriptId }: { manuscriptId: string | null },
  { scopeManuscriptId, includeWorkspaceWideEntities }: LinkScope,
): boolean =>
  scopeManuscriptId === undefined ||
  manuscriptId === scopeManuscriptId ||
  (manuscriptId === null && includeWorkspaceWideEntities === true);

/** Among documents that belong to no book, only notes are shared by all books. */
export const isDocumentInLinkScope = (
  document: DocumentRecord,
  scope: LinkScope,
  documents: readonly DocumentRecord[],
): boolean =>
  scope.scopeManuscriptId === undefined ||
  isRecordInLinkScope(
    { manuscriptId: resolveManuscriptId(document, documents) },
    document.type === 'note' ? scope : { ...scope, includeWorkspaceWideEntities: false },
  );
