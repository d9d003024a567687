/*
 * Connects the dashboard, the page of a book and the lists of books and posts to the session. Each
 * component selects the state that its page needs, adds the terms to use, and passes both on with
 * the session's callbacks. Properties written after the spreads replace callbacks of the same
 * name, which is how a page gets its own behaviour for a shared action.
 */
import { isPackEnabled } from '../../../shared/features/sections';
import { currentBookTab } from '../../session/store';
import { openDocumentFromShell, selectDocumentFromShell } from '../frame/documentSelection';
import { followContextLink, openQuickView, openStoryCollection } from '../frame/railRouting';
import { useFrameState, useSession, useSessionState } from '../useSession';
import { useSectionTerms, useTerms } from '../useTerms';
import { pages } from '../views';
import { show } from './show';

export function Home() {
  const { callbacks } = useSession();
  const terms = useTerms();
  const state = useSessionState(({ project, databasePath, documents, enabledPluginIds }) => ({
    projectId: project?.id ?? null,
    databasePath,
    documents,
    writingStatsEnabled: enabledPluginIds.includes('writing-stats'),
  }));
  return show(pages.DashboardPage, { ...callbacks, ...state, terms });
}

/** The page of the active book; without one, the dashboard. */
export function Project() {
  const session = useSession();
  const { callbacks, frame } = session;
  const terms = useTerms();
  const titlePageMode = useFrameState((state) => state.titlePagePrintMode);
  // The project and the active book are taken out of the rest because the page gets them under
  // other names. In `bookDataStatus`, loading wins over refreshing: while the workspace isn't
  // ready, the status is `loading` even if a refresh is under way.
  const { project, activeBookId, ...state } = useSessionState((shown) => ({
    project: shown.project,
    activeBookId: shown.activeBookId,
    databasePath: shown.databasePath,
    documents: shown.documents,
    enabledPluginIds: shown.enabledPluginIds,
    activeTab: currentBookTab(shown),
    bookDataStatus: !shown.workspaceReady
      ? ('loading' as const)
      : shown.workspaceRefreshing
        ? ('refreshing' as const)
        : ('ready' as const),
    selectedDocumentId: shown.selectedDocumentId,
  }));
  if (!project || !activeBookId) return <Home />;
  return show(pages.ProjectPage, {
    ...callbacks,
    ...state,
    terms,
    titlePageMode,
    manuscriptId: activeBookId,
    workspaceProjectId: project.id,
    projectName: project.name,
    onOpenWorkspaceSection: callbacks.onSectionChange,
    onLinkNavigate: (type, id) => followContextLink(session, type, id),
    onQuickViewEntity: (entity) => openQuickView(session, entity),
    onViewAllStoryEntities: (type) => openStoryCollection(session, type),
    onOpenDocument: (id) => openDocumentFromShell(session, id),
    // Replaces the plain callback from the spread, so that a selection made on this page goes
    // through the shell, which also learns whether the document was just created.
    onSelectDocument: (id, created) => selectDocumentFromShell(session, id, created),
    // Closes the quick view along with the change of tab. Left open, it would keep the right
    // sidebar shown, as `frameVisibility` shows it for any quick view.
    onProjectTabChange(tab) {
      callbacks.onProjectTabChange(tab);
      frame.setState({ quickView: null });
    },
  });
}

export function Manuscripts() {
  const { callbacks } = useSession();
  const terms = useSectionTerms('manuscripts');
  const state = useSessionState(({ project, databasePath, documents }) => ({
    projectId: project?.id ?? null,
    databasePath,
    documents,
  }));
  return show(pages.ManuscriptsPage, { ...callbacks, ...state, terms });
}

/**
 * Shared by the two lists of posts below, which differ in their terms, variant and handlers but
 * not in the state they read.
 */
const usePosts = () =>
  useSessionState(({ project, documents, selectedDocumentId }) => ({
    projectId: project?.id ?? null,
    documents,
    selectedDocumentId,
  }));

export function BlogPosts() {
  const { callbacks } = useSession();
  const terms = useSectionTerms('blog-posts');
  const state = usePosts();
  // Series are shown among the blog posts only while this pack is off; the newsletter's list shows
  // them regardless.
  const hasBooks = useSessionState(({ enabledPluginIds }) =>
    isPackEnabled('author-worldbuilder', enabledPluginIds),
  );
  return show(pages.PostsPage, { ...callbacks, ...state, terms, variant: 'blog', showSeries: !hasBooks });
}

export function NewsletterIssues() {
  const { callbacks } = useSession();
  const terms = useSectionTerms('newsletter-issues');
  const state = usePosts();
  return show(pages.PostsPage, {
    ...callbacks,
    ...state,
    terms,
    variant: 'newsletter',
    showSeries: true,
    // Does nothing, and stands after the spread so that it overrides any callback of this name.
    // Issues are created through the next property.
    onCreateArticle() {},
    onCreateIssue: callbacks.onCreateNewsletterIssue,
    // Without input nothing is created. The empty title is only a default: the input is spread
    // after it, so a title given there wins.
    onCreateManuscript: async (input) => {
      if (input) await callbacks.onCreateNewsletterPublication({ title: '', ...input });
    },
  });
}
