import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';

/** What a links panel may offer and show. */
export interface LinkScope {
  /** Absent: everything of the project. null: what belongs to no book. Else the book's. */
  scopeManuscriptId?: string | null;
  /** With a book: also what belongs to no book. */
  includeWorkspaceWideEntities?: boolean;
}

export const isRecordInLinkScope = (
  { manuscriptId }: { manuscriptId: string | null },
  { scopeManuscriptId, includeWorkspaceWideEntities }: LinkScope,
): boolean =>
  scopeManuscriptId === undefined ||
  manuscriptId === scopeManuscriptId ||
  (manuscriptId === null && includeWorkspaceWideEntities === true);

/** Of the documents outside every book only notes are shared by all books. */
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
