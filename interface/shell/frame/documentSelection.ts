import type { DocumentRecord } from '../../../shared/records';
import { flushEditor } from '../../session/pageHooks';
import { findDocument } from '../../session/store';
import type { Session } from '../useSession';

let selections = 0;

/** A choice made in the top bar, the sidebar or on a book's page. */
export async function selectDocumentFromShell(
  { ctx, callbacks, frame }: Session,
  documentId: string,
  createdDocument?: DocumentRecord,
): Promise<void> {
  selections += 1;
  const selection = selections;
  frame.setState({ quickView: null, generatedTitlePageSelected: false });
  const state = ctx.store.getState();
  const document = createdDocument?.id === documentId ? createdDocument : findDocument(state, documentId);
  // A part opens in a view of its own, and the editor that holds unsaved text goes away.
  if (document?.type === 'part' && state.activeSection === 'editor') await flushEditor();
  if (selection === selections) callbacks.onSelectDocument(documentId, createdDocument);
}

export function openDocumentFromShell({ callbacks, frame }: Session, documentId: string): void {
  frame.setState({ quickView: null });
  callbacks.onOpenDocument(documentId);
}
