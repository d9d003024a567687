/*
 * Gathers the props of the right sidebar from the session, the frame and the `view` computed by
 * the parent, and binds the sidebar's events to the functions of `railRouting`. The tabs on offer
 * come from `view`, whereas the checks and the AI depend on the enabled plugins. Text and preview
 * arrive late on purpose, so each carries the id of its document and is withheld unless that
 * document is the selected one.
 */
import { useDeferredValue } from 'react';
import { selectedDocument } from '../../session/store';
import { useFrameState, useSession, useSessionState } from '../useSession';
import { useTerms } from '../useTerms';
import { LazyRightSidebar } from '../views';
import {
  closeQuickView,
  focusComment,
  openQuickViewPage,
  refreshComments,
  removeCommentMark,
  selectRightRailTab,
} from './railRouting';
import { type FrameVisibility, previewBookId } from './visibility';

/** Passes the session's state to the right sidebar. The editor's text is deferred, so that it can't slow typing. */
export function Rail({ view }: { view: FrameVisibility }) {
  const session = useSession();
  const terms = useTerms();
  // Apart from `selectedDocument` and `enabledPluginIds`, which are taken out below, these fields
  // are spread into the sidebar under the same names. A field added here therefore becomes a prop
  // too.
  const state = useSessionState((shown) => ({
    activeSection: shown.activeSection,
    databasePath: shown.databasePath,
    documents: shown.documents,
    project: shown.project,
    activeBookId: shown.activeBookId,
    selectedDocument: selectedDocument(shown),
    styleProfile: shown.styleProfile,
    rewriteState: shown.rewriteState,
    enabledPluginIds: shown.enabledPluginIds,
  }));
  const manuscriptId = useSessionState(previewBookId);
  const frame = useFrameState((shown) => shown);
  // React may draw first with the previous value and catch up in a later, interruptible render. If
  // chapter "two" is selected while this still holds the text of "one", the ids differ and the
  // sidebar gets an empty text. With no document selected it is empty as well, because an id of
  // null doesn't equal undefined.
  const written = useDeferredValue(frame.editorPlainText);
  // Can lag in the same way, and is passed on as null if the ids differ or the preview tab isn't
  // active.
  const live = useDeferredValue(frame.previewLiveContent);

  const { selectedDocument: document, enabledPluginIds, ...shared } = state;
  const isOn = (id: string) => enabledPluginIds.includes(id);
  // Tells whether a tab can be chosen, not whether it is the one shown: that is `view.railTab`.
  const isOffered = (tab: FrameVisibility['railTab']) => view.railTabs.includes(tab);
  return (
    <LazyRightSidebar
      {...session.callbacks}
      {...shared}
      selectedDocument={document}
      terms={terms}
      manuscriptId={manuscriptId}
      quickView={frame.quickView?.ref ?? null}
      characterConnectionScope={frame.characterConnectionScope}
      noteOpenRequest={frame.noteOpenRequest}
      showAiAssistant={isOffered('assistant')}
      showWritingAnalysis={isOffered('analysis')}
      showBookPreview={isOffered('preview')}
      showComments={isOffered('comments')}
      showNotes={isOffered('notes')}
      activeTab={view.railTab}
      editorPlainText={written.documentId === document?.id ? written.text : ''}
      livePreviewContent={view.previewTabActive && document && live?.documentId === document.id ? live : null}
      previewRefreshPending={frame.previewRefreshPending}
      grammarCheckEnabled={isOn('grammar-check')}
      styleAnalyzerEnabled={isOn('style-analyzer')}
      aiEnabled={isOn('ollama-assistant') || isOn('manuscript-analysis')}
      authorName={frame.manuscriptAuthorName}
      titlePageMode={frame.titlePagePrintMode}
      focusedCommentId={frame.focusedCommentId}
      commentsRefreshKey={frame.commentsRefreshKey}
      onQuickViewBack={() => closeQuickView(session)}
      onQuickViewFullPage={() => openQuickViewPage(session)}
      onActiveTabChange={(tab) => selectRightRailTab(session, tab)}
      onFocusComment={(id) => focusComment(session, id)}
      onCommentsChange={() => refreshComments(session)}
      onCommentDeleted={(id) => removeCommentMark(session, id)}
    />
  );
}
