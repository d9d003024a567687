import type { Editor } from '@tiptap/core';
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
  const isOpen = activeSection === 'editor' && selectedDocumentId === documentId;
  if (isOpen && !document.activeElement?.matches('button:focus-visible')) continueWriting();
}

/** Focuses the text that is open already: it isn't loaded again, which would give it the focus. */
function continueWriting(): void {
  const text = document.querySelector<HTMLElement & { editor?: Editor }>('main .editor-prose');
  if (!text?.editor) return;
  const { doc, selection } = text.editor.state;
  // With the caret at the start, the author has probably only read: a space to scroll on would be written there.
  if (text.editor.isEmpty || doc.textBetween(0, selection.head)) giveFocus(text);
}

export function openDocumentFromShell({ callbacks, frame }: Session, documentId: string): void {
  frame.setState({ quickView: null });
  callbacks.onOpenDocument(documentId);
}
