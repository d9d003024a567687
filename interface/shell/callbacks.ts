/*
 * Builds the object through which pages act on one workspace. Many callbacks only bind `ctx` to a
 * function of the session or of the AI edits; the others write to the store directly. Documents
 * that come back from a save, a batch change or an AI revision all pass through `changeDocuments`,
 * which compares them with the workspace and project open at that moment before it touches the
 * list. One-time requests in the store, such as a focus or a pending insertion, are set back to
 * null here once a page reports them handled.
 */
import type { DocumentRecord } from '../../shared/records';
import type { SessionContext } from '../session/context';
import {
  createArticle,
  createChapter,
  createManuscript,
  createNewsletterIssue,
  createNewsletterPublication,
} from '../session/create';
import { applyDocumentsUpdate, patchDocumentInList, patchDocumentsInList } from '../session/documentList';
import { importDocuments } from '../session/importDocuments';
import { deleteDocument, forgetDocument } from '../session/navigation/deletion';
import {
  navigateToGraphNode,
  navigateToLink,
  navigateToReferenceMention,
  navigateToTaggedEntity,
  openGraph,
} from '../session/navigation/links';
import {
  changeActiveBook,
  changeSection,
  goBackToBook,
  navigateThroughHistory,
  openChapter,
  openTag,
  pressSection,
  selectDocument,
} from '../session/navigation/moves';
import type { SessionCallbacks } from '../session/pageProperties';
import { canOpenSection } from '../session/sections';
import { restoreWorkspace } from '../session/snapshot';
import { bookTabKey } from '../session/store';
import {
  analyzeStyle,
  applyAIRevision,
  applyChapterMetadata,
  dismissRewrite,
  insertAIText,
  replaceSelection,
  rewriteSelection,
} from './aiEdits';

/** The callbacks with which pages navigate, change documents and use the AI assistant, in one workspace. */
export function createSessionCallbacks(ctx: SessionContext): SessionCallbacks {
  const { store } = ctx;
  // Read once, when the callbacks are created, and kept as the identity of their workspace. After
  // a switch to another database the callbacks must be created anew: the old ones no longer change
  // the document list.
  const { databasePath } = store.getState();

  /** Ignores documents of another workspace or project: a response may arrive after the author has switched. */
  const changeDocuments = (
    sent: readonly DocumentRecord[],
    change: (held: DocumentRecord[]) => DocumentRecord[],
  ) =>
    store.setState((state) => {
      // One record of another project rejects the whole batch, so the list is never updated in
      // part. With no project open, the id compared is undefined and records that have a project
      // id are rejected. An empty batch passes this check as long as the workspace is the same.
      const belongsHere =
        state.databasePath === databasePath && sent.every((record) => record.projectId === state.project?.id);
      return belongsHere ? { documents: change(state.documents) } : {};
    });

  return {
    onSectionChange: (section) => changeSection(ctx, section),
    onSectionPress: (section) => pressSection(ctx, section),
    onNavigateBack: () => navigateThroughHistory(ctx, 'back'),
    onNavigateForward: () => navigateThroughHistory(ctx, 'forward'),
    onSelectDocument: (id, created) => selectDocument(ctx, id, created),
    onOpenDocument: (id, created) => selectDocument(ctx, id, created),
    onActiveBookChange: (bookId) => changeActiveBook(ctx, bookId),
    onOpenChapter: (chapterId) => openChapter(ctx, chapterId),
    onBackToBook: (bookId) => goBackToBook(ctx, bookId),
    onLinkNavigate: (type, id, projectId) => navigateToLink(ctx, type, id, projectId),
    onGraphNodeNavigate: (node) => navigateToGraphNode(ctx, node),
    onTagNavigate: (entity) => navigateToTaggedEntity(ctx, entity),
    onReferenceMentionNavigate: (target) => navigateToReferenceMention(ctx, target),
    onOpenGraph: (type, id, characterTab) => openGraph(ctx, type, id, characterTab),
    onOpenTag: (tagId) => openTag(ctx, tagId),
    // Clears the selection whichever tag was deleted, as the callback receives no id.
    onTagDeleted: () => store.setState({ selectedTagId: null }),
    onDeleteDocument: (id) => deleteDocument(ctx, id),
    // Computes the new state from the one current at the time of the call and touches nothing but
    // the store, unlike `onDeleteDocument`, which hands the whole context to the deletion.
    onDocumentDeleted: (id) => store.setState((state) => forgetDocument(state, id)),
    onWorkspaceRestored: (snapshot) => restoreWorkspace(ctx, snapshot),
    // If the save brought a list of documents, that list alone is applied and the first argument
    // is not used. Otherwise the single document is patched into the list.
    onDocumentSaved: (document, documents = []) =>
      documents.length > 0
        ? changeDocuments(documents, (held) => applyDocumentsUpdate(held, documents))
        : changeDocuments([document], (held) => patchDocumentInList(held, document)),
    onDocumentsChanged: (documents) =>
      changeDocuments(documents, (held) => applyDocumentsUpdate(held, documents)),
    onDocumentsPatched: (documents) =>
      changeDocuments(documents, (held) => patchDocumentsInList(held, documents)),
    onCreateManuscript: (options) => createManuscript(ctx, options),
    onCreateChapter: (bookId, parentId) => createChapter(ctx, bookId, parentId),
    onCreateArticle: () => createArticle(ctx),
    onCreateNewsletterIssue: (publicationId) => createNewsletterIssue(ctx, publicationId),
    onCreateNewsletterPublication: (input) => createNewsletterPublication(ctx, input),
    onImportDocuments: (filePaths) => importDocuments(ctx, filePaths),
    // The revision is raised before the store changes, so that subscribers notified by `setState`
    // already read the new number.
    onPluginsChanged(enabledPluginIds) {
      ctx.work.pluginRevision += 1;
      // The check uses the new plugin ids, not those still in the state. If the active section
      // can't be opened with them, the author is taken to 'home' in the same update, so no render
      // sees the closed section with the new plugins.
      store.setState((state) => ({
        enabledPluginIds,
        pluginStatus: 'ready',
        ...(canOpenSection(state.activeSection, { enabledPluginIds }) ? {} : { activeSection: 'home' }),
      }));
    },
    // The change applies to the store at once, without waiting for the save. Only the changed keys
    // are sent to the bridge, while the store merges them over the preferences it holds.
    onNavPreferencesChange(change) {
      store.setState((state) => ({ workspacePreferences: { ...state.workspacePreferences, ...change } }));
      ctx.bridge.workspace.savePreferences(change).catch(() => {
        // If they can't be saved, the preferences still apply in this window.
      });
    },
    // The tab is remembered per workspace and book, under a key made from the state at the time of
    // the call; the tabs of other books are kept.
    onProjectTabChange: (tab) =>
      store.setState((state) => ({
        bookTabs: { ...state.bookTabs, [bookTabKey(state.databasePath, state.activeBookId)]: tab },
      })),
    onDismissNavigationNotice: () => store.setState({ navigationNotice: null }),
    onEntityFocusHandled: () => store.setState({ entityFocus: null }),
    onGraphFocusHandled: () => store.setState({ graphFocus: null }),
    onAuthorFocusHandled: () => store.setState({ authorFocusId: null }),
    // The insertion is cleared whatever the result, but `rewriteState` changes only for a result
    // of kind 'rewrite'. An applied rewrite closes it; any other status keeps it open with the
    // error 'stale' and no longer pending, so its data stays available. If the rewrite was
    // dismissed in the meantime, it stays null.
    onPendingInsertionApplied: (result) =>
      store.setState(({ rewriteState }) => ({
        pendingInsertion: null,
        ...(result?.kind === 'rewrite'
          ? {
              rewriteState:
                result.status === 'applied' || !rewriteState
                  ? null
                  : { ...rewriteState, replacementPending: false, replacementError: 'stale' },
            }
          : {}),
      })),
    onPendingChapterMetadataApplied: () => store.setState({ pendingChapterMetadata: null }),
    // The saved document comes back through the callback and meets the same workspace and project
    // check as a normal save, so a revision that finishes after a switch doesn't enter the wrong
    // list.
    onApplyAIRevision: (revision) =>
      applyAIRevision(ctx, revision, (saved) =>
        changeDocuments([saved], (held) => patchDocumentInList(held, saved)),
      ),
    onInsertAIText: (text, documentId) => insertAIText(ctx, text, documentId),
    onApplyChapterMetadata: (metadata) => applyChapterMetadata(ctx, metadata),
    onRewriteSelection: (input) => rewriteSelection(ctx, input),
    onReplaceSelection: () => replaceSelection(ctx),
    onDismissRewrite: () => dismissRewrite(ctx),
    onAnalyzeStyle: (scope) => analyzeStyle(ctx, scope),
  };
}
