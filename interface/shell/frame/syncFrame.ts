import { resolveManuscriptForTitlePage } from '../../../shared/books/titlePages';
import { type SessionState, type SessionStore, selectedDocument } from '../../session/store';
import type { EditorFeed } from './editorFeed';
import type { FrameState, FrameStore, WorldbuildingTab } from './frameStore';

const TAB_OF_FOCUS: Record<string, WorldbuildingTab> = {
  location: 'locations',
  organization: 'organizations',
  secret: 'secrets',
};

/**
 * Resets parts of the frame's state when the author navigates, e.g. closes the quick view. It listens to the store,
 * because an effect would run too late: it would reset what the editor has already reported of the new document.
 */
export function syncFrameWithSession(session: SessionStore, frame: FrameStore, feed: EditorFeed): () => void {
  let last = session.getState();
  let book = printedBook(last);
  feed.documentSelected(last.selectedDocumentId);
  return session.subscribe(() => {
    const previous = last;
    last = session.getState();
    feed.documentSelected(last.selectedDocumentId);
    frame.setState(afterNavigation(previous, last));
    // The choice of a title page holds until another book is opened, and so also on the way to the book's own page.
    const opened = printedBook(last) ?? book;
    if (opened !== book) frame.setState({ titlePagePrintMode: 'auto' });
    book = opened;
  });
}

function afterNavigation(previous: SessionState, now: SessionState): Partial<FrameState> {
  const hasChanged = (...fields: (keyof SessionState)[]) =>
    fields.some((field) => now[field] !== previous[field]);
  const hasOtherTitlePage = titlePageBook(previous) !== titlePageBook(now);
  const focusedTab = now.activeSection === 'worldbuilding' && TAB_OF_FOCUS[now.entityFocus?.type ?? ''];
  return {
    ...(now.activeSection === 'editor' ? {} : { editorFocusMode: false, generatedTitlePageSelected: false }),
    // A backup that is restored there may bring the deleted comment back.
    ...(now.activeSection === 'settings' ? { pendingCommentRemovalId: null } : {}),
    ...(hasChanged('activeSection', 'workspacePath') ? { graphRailOpen: false } : {}),
    // The assistant's texts go into the open document by its editor, which the title page may have replaced.
    ...(hasChanged('selectedDocumentId', 'pendingInsertion', 'pendingChapterMetadata') || hasOtherTitlePage
      ? { generatedTitlePageSelected: false }
      : {}),
    ...(hasChanged('activeSection', 'activeBookId', 'selectedDocumentId') ||
    now.project?.id !== previous.project?.id
      ? {
          quickView: null,
          noteOpenRequest: null,
          characterConnectionScope: null,
          // Otherwise the comment's passage would be selected when the author comes back, and the next key replace it.
          focusedCommentId: null,
          commentComposerOpen: false,
        }
      : {}),
    ...(focusedTab ? { worldbuildingTab: focusedTab } : {}),
  };
}

const titlePageBook = (state: SessionState) =>
  resolveManuscriptForTitlePage(selectedDocument(state), state.documents)?.id;

/** The book that can be previewed or exported now. */
const printedBook = (state: SessionState) =>
  state.activeSection === 'project' ? state.activeBookId : titlePageBook(state);
