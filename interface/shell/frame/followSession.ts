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
 * What a move of the author ends in the frame. It runs with the move itself, before anything is drawn: in an effect
 * it would come after the editor's report of the new document and wipe it out.
 */
export function followSession(session: SessionStore, frame: FrameStore, feed: EditorFeed): () => void {
  let last = session.getState();
  feed.documentSelected(last.selectedDocumentId);
  return session.subscribe(() => {
    const previous = last;
    last = session.getState();
    feed.documentSelected(last.selectedDocumentId);
    frame.setState(afterMove(previous, last));
  });
}

function afterMove(previous: SessionState, now: SessionState): Partial<FrameState> {
  const hasChanged = (...fields: (keyof SessionState)[]) =>
    fields.some((field) => now[field] !== previous[field]);
  const hasOtherTitlePage = titlePageBook(previous) !== titlePageBook(now);
  const focusedTab = now.activeSection === 'worldbuilding' && TAB_OF_FOCUS[now.entityFocus?.type ?? ''];
  return {
    ...(now.activeSection === 'editor' ? {} : { editorFocusMode: false }),
    ...(hasChanged('activeSection', 'workspacePath') ? { graphRailOpen: false } : {}),
    ...(hasChanged('selectedDocumentId') || hasOtherTitlePage ? { generatedTitlePageSelected: false } : {}),
    ...(hasOtherTitlePage ? { titlePagePrintMode: 'auto' } : {}),
    ...(hasChanged('activeSection', 'activeBookId', 'selectedDocumentId') ||
    now.project?.id !== previous.project?.id
      ? {
          quickView: null,
          noteOpenRequest: null,
          characterConnectionScope: null,
          // Its passage would be selected on the way back, and the next key would replace it.
          focusedCommentId: null,
          commentComposerOpen: false,
        }
      : {}),
    ...(focusedTab ? { worldbuildingTab: focusedTab } : {}),
  };
}

const titlePageBook = (state: SessionState) =>
  resolveManuscriptForTitlePage(selectedDocument(state), state.documents)?.id;
