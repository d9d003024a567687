import type { DocumentRecord } from '../../../shared/records';
import type { Session } from '../useSession';

/** Opens a document that was selected in the top bar, the sidebar or on a book's page. */
export function selectDocumentFromShell(
  { callbacks, frame }: Session,
  documentId: string,
  createdDocument?: DocumentRecord,
): void {
  frame.setState({ quickView: null, generatedTitlePageSelected: false });
  callbacks.onSelectDocument(documentId, createdDocument);
}

export function openDocumentFromShell({ callbacks, frame }: Session, documentId: string): void {
  frame.setState({ quickView: null });
  callbacks.onOpenDocument(documentId);
}
