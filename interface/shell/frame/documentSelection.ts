import type { DocumentRecord } from '../../../shared/records';
import { giveFocus } from '../../ui/giveFocus';
import type { Session } from '../useSession';

/** Opens a document that was selected in the top bar, the sidebar or on a book's page. */
export function selectDocumentFromShell(
  { ctx, callbacks, frame }: Session,
  documentId: string,
  createdDocument?: DocumentRecord,
): void {
  const { activeSection, selectedDocumentId } = ctx.store.getState();
  frame.setState({ quickView: null, generatedTitlePageSelected: false });
  callbacks.onSelectDocument(documentId, createdDocument);
  // A text that is open already isn't loaded again, which would give it the focus.
  const isOpen = activeSection === 'editor' && selectedDocumentId === documentId;
  if (isOpen && !document.activeElement?.matches('button:focus-visible'))
    giveFocus(document.querySelector('main .editor-prose'));
}

export function openDocumentFromShell({ callbacks, frame }: Session, documentId: string): void {
  frame.setState({ quickView: null });
  callbacks.onOpenDocument(documentId);
}
