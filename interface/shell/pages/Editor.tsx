/*
 * Turns the selected document and the frame's title page flag into one of three views, and
 * connects that view to the rest of the shell. The session store supplies the documents and the
 * project, while the frame store supplies view state such as focus mode and the comment fields.
 * Handlers write to the frame store or go through the session's callbacks, and the next render
 * follows from the changed state. Above the text of a document there can also be a button that
 * leads to its book.
 */
import { BookOpen } from 'lucide-react';
import { useState } from 'react';
import { isNewsletterManuscript } from '../../../shared/books/classification';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import {
  listCustomTitlePageDocuments,
  resolveManuscriptForTitlePage,
} from '../../../shared/books/titlePages';
import { useTranslation } from '../../i18n';
import { findDocument, selectedDocument } from '../../session/store';
import { Button, tooltip } from '../../ui';
import { activateComment, followContextLink, refreshComments, rewriteBeside } from '../frame/railRouting';
import { useRailPreferences } from '../frame/useFrameView';
import { useFrameState, useSession, useSessionState } from '../useSession';
import { useTerms } from '../useTerms';
import { pages } from '../views';
import styles from './Editor.module.css';
import { show } from './show';

/** The editor's page: the generated title page, the form of a part, or the text of a document. */
export function Editor() {
  const { callbacks } = useSession();
  const isTitlePageSelected = useFrameState((state) => state.generatedTitlePageSelected);
  const { document, projectId, titlePageBookId } = useSessionState((state) => ({
    document: selectedDocument(state),
    projectId: state.project?.id,
    titlePageBookId: resolveManuscriptForTitlePage(selectedDocument(state), state.documents)?.id,
  }));
  // The flag alone isn't enough: if the selected document resolves to no book, the flag is ignored
  // and the checks below decide.
  if (isTitlePageSelected && titlePageBookId) return <GeneratedTitlePage bookId={titlePageBookId} />;
  // The form needs both a project and the book that holds the part. A part without a parent falls
  // through to the text editor.
  if (document?.type === 'part' && projectId && document.parentId)
    return show(pages.PartEditorPanel, {
      part: document,
      projectId,
      manuscriptId: document.parentId,
      onDocumentsChanged: callbacks.onDocumentsChanged,
    });
  return (
    <div className={styles.column}>
      <BackToBook />
      <DocumentEditor />
    </div>
  );
}

/**
 * Takes only the id and looks the book up on each change of the session, so edited details of the
 * book appear here without being passed down.
 */
function GeneratedTitlePage({ bookId }: { bookId: string }) {
  const { callbacks, frame } = useSession();
  const { authorName, titlePagePrintMode } = useFrameState((state) => ({
    authorName: state.manuscriptAuthorName,
    titlePagePrintMode: state.titlePagePrintMode,
  }));
  const { manuscript, documents } = useSessionState((state) => ({
    manuscript: findDocument(state, bookId),
    documents: state.documents,
  }));
  if (!manuscript) return null;
  return show(pages.GeneratedTitlePagePanel, {
    manuscript,
    authorName,
    titlePagePrintMode,
    customTitlePages: listCustomTitlePageDocuments(bookId, documents),
    // Clearing the flag is what leaves this page. While it is set, `Editor` keeps showing the
    // title page for any selected document that resolves to a book, so selecting alone wouldn't be
    // enough.
    onEditBookDetails() {
      callbacks.onSelectDocument(bookId);
      frame.setState({ generatedTitlePageSelected: false });
    },
    // Changes only the print mode: the flag stays set, so this page remains open and is drawn
    // again with the new mode.
    onUseGenerated: () => frame.setState({ titlePagePrintMode: 'force-generated' }),
    // Undoes a forced generated page by going back to `auto`, then opens the custom page that was
    // chosen. Both frame fields are set in one call.
    onKeepCustom(documentId) {
      frame.setState({ titlePagePrintMode: 'auto', generatedTitlePageSelected: false });
      callbacks.onSelectDocument(documentId);
    },
  });
}

function BackToBook() {
  const t = useTranslation();
  const { callbacks } = useSession();
  // Not the active book: a text opened from a tag or the graph, or a note moved while it is open, may not be in it.
  const book = useSessionState((state) => {
    // Without a selected document there is no book either, and the type check below then hides the
    // button.
    const document = selectedDocument(state);
    return document && findDocument(state, resolveManuscriptId(document, state.documents));
  });
  // Keeps the button busy from the click until the callback's promise resolves.
  const [isSaving, setSaving] = useState(false);
  // A newsletter has no page of its own to go back to.
  if (book?.type !== 'manuscript' || isNewsletterManuscript(book)) return null;
  return (
    <div className={styles.book}>
      <Button
        tone="plain"
        size="small"
        icon={BookOpen}
        busy={isSaving}
        {...tooltip(t('pages.home.backToBook'))}
        onClick={async () => {
          setSaving(true);
          await callbacks.onBackToBook(book.id);
          setSaving(false);
        }}
      >
        <span>{book.title}</span>
      </Button>
    </div>
  );
}

/**
 * Collects the editor's properties from both stores. The spreads come first and the handlers last,
 * so a handler named here replaces a callback of the same name.
 */
function DocumentEditor() {
  const session = useSession();
  const { callbacks, frame, feed } = session;
  const terms = useTerms();
  const comments = useFrameState((state) => ({
    focusedCommentId: state.focusedCommentId,
    commentFocusNonce: state.commentFocusNonce,
    commentComposerOpen: state.commentComposerOpen,
    commentsRefreshKey: state.commentsRefreshKey,
    pendingCommentRemovalId: state.pendingCommentRemovalId,
  }));
  const state = useSessionState((shown) => ({
    document: selectedDocument(shown),
    documents: shown.documents,
    databasePath: shown.databasePath,
    project: shown.project,
    hasOtherProjects: shown.projects.length > 1,
    workspaceError: shown.workspaceError,
    pendingInsertion: shown.pendingInsertion,
    pendingChapterMetadata: shown.pendingChapterMetadata,
    entityLinksEnabled: shown.enabledPluginIds.includes('entity-links'),
  }));
  // Either plugin is enough, by the same rule as `hasAssistant` in `frameVisibility`. With only
  // `manuscript-analysis` enabled, this is true.
  const hasAssistant = useSessionState(({ enabledPluginIds }) =>
    ['ollama-assistant', 'manuscript-analysis'].some((id) => enabledPluginIds.includes(id)),
  );
  const isOutsideFocusMode = useFrameState(({ editorFocusMode }) => !editorFocusMode);
  const isWanted = useRailPreferences().assistant;
  return show(pages.WritingPage, {
    ...callbacks,
    ...state,
    ...comments,
    terms,
    // The feed takes the plain text and the HTML; the word count between them is dropped.
    onEditorContentChange: (plainText, _wordCount, html) => feed.contentChanged(plainText, html),
    // The frame's value also drives `frameVisibility`, which hides the left sidebar in focus mode,
    // and `isOutsideFocusMode` above, which withdraws the rewrite handler.
    onFocusModeChange: (editorFocusMode) => frame.setState({ editorFocusMode }),
    onLinkNavigate: (type, id) => followContextLink(session, type, id),
    // The editor offers AI rewrites only if the assistant's panel can show them.
    onRewriteSelection:
      hasAssistant && isOutsideFocusMode && isWanted ? (input) => rewriteBeside(session, input) : undefined,
    onCommentActivated: (id) => activateComment(session, id),
    onCommentComposerOpenChange: (commentComposerOpen) => frame.setState({ commentComposerOpen }),
    // Back to null once the editor has dealt with the removal, so that a later request for the
    // same comment counts as a change again.
    onPendingCommentRemovalHandled: () => frame.setState({ pendingCommentRemovalId: null }),
    onCommentsRefresh: () => refreshComments(session),
  });
}
