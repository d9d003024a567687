import { Clock } from 'lucide-react';
import { useTranslation } from '../../i18n';
import type { EntryContext } from '../../session/pageProperties';
import type { SessionState } from '../../session/store';
import { PageHead } from '../../ui';
import styles from '../../ui/pages.module.css';
import { openCharacterConnection, openReference } from '../frame/railRouting';
import { useFrameState, useSession, useSessionState } from '../useSession';
import { pages } from '../views';
import { Placeholder } from './Placeholder';
import { show } from './show';

/** The id of the record that a link has asked to open, if it is of this type. */
export const focusOf = ({ entityFocus }: SessionState, type: string): string | null =>
  entityFocus?.type === type ? entityFocus.id : null;

/** "book" if the author opened the story bible from the active book's page: its lists are then filtered by the book. */
export function useEntryContext(): EntryContext {
  const cameFromBookId = useFrameState((state) => state.storyCollectionBookId);
  const activeBookId = useSessionState((state) => state.activeBookId);
  return activeBookId !== null && cameFromBookId === activeBookId ? 'book' : 'global';
}

export function Items() {
  const { callbacks } = useSession();
  const { projectId, ...state } = useSessionState((shown) => ({
    projectId: shown.project?.id,
    documents: shown.documents,
    initialBookId: shown.activeBookId,
    focusEntityId: focusOf(shown, 'item'),
  }));
  if (!projectId) return null;
  return show(pages.ItemsWorkspace, {
    ...callbacks,
    ...state,
    projectId,
    onBookChange: callbacks.onActiveBookChange,
    onNavigate: callbacks.onLinkNavigate,
  });
}

export function Characters() {
  const session = useSession();
  const entryContext = useEntryContext();
  const { projectId, ...state } = useSessionState((shown) => ({
    projectId: shown.project?.id,
    documents: shown.documents,
    activeBookId: shown.activeBookId,
    focusEntityId: focusOf(shown, 'character'),
    focusCharacterTab: shown.entityFocus?.type === 'character' ? shown.entityFocus.characterTab : undefined,
    aiEnabled: ['ollama-assistant', 'manuscript-analysis'].some((id) => shown.enabledPluginIds.includes(id)),
    entityLinksEnabled: shown.enabledPluginIds.includes('entity-links'),
  }));
  if (!projectId) return <Placeholder section="characters" />;
  return show(pages.CharactersWorkspace, {
    ...session.callbacks,
    ...state,
    projectId,
    entryContext,
    onConnectionNavigate: (type, id, character) => openCharacterConnection(session, type, id, character),
    onSelectionChanged: () =>
      session.frame.setState({ quickView: null, noteOpenRequest: null, characterConnectionScope: null }),
  });
}

export function Authors() {
  const { callbacks } = useSession();
  const { projectId, ...state } = useSessionState(({ project, documents, authorFocusId }) => ({
    projectId: project?.id,
    documents,
    focusId: authorFocusId,
  }));
  if (!projectId) return <Placeholder section="authors" />;
  return show(pages.ContributorsWorkspace, {
    ...state,
    projectId,
    onFocusHandled: callbacks.onAuthorFocusHandled,
  });
}

export function Timeline() {
  const t = useTranslation();
  const { callbacks } = useSession();
  const { projectId, ...state } = useSessionState((shown) => ({
    projectId: shown.project?.id,
    documents: shown.documents,
    manuscriptId: shown.activeBookId,
    focusEntityId: focusOf(shown, 'timeline_event'),
    entityLinksEnabled: shown.enabledPluginIds.includes('entity-links'),
  }));
  if (!projectId) return <Placeholder section="timeline" />;
  return (
    <div className={styles.content}>
      <PageHead
        icon={Clock}
        eyebrow={t('pages.placeholder.eventsTitle')}
        title={t('pages.placeholder.eventsSubtitle')}
        line={t('pages.placeholder.eventsDesc')}
      />
      <p className="meta">{t('book.scopeBanner.timeline')}</p>
      {show(pages.TimelineTab, { ...callbacks, ...state, projectId })}
    </div>
  );
}

export function Graph() {
  const session = useSession();
  const { callbacks } = session;
  const { workspacePath, ...state } = useSessionState((shown) => ({
    workspacePath: shown.workspacePath,
    tagsEnabled: shown.enabledPluginIds.includes('tags'),
    focusEntity: shown.graphFocus,
  }));
  if (!workspacePath) return <Placeholder section="graph" />;
  return show(pages.GraphViewPage, {
    ...state,
    workspacePath,
    onGraphNodeNavigate: callbacks.onGraphNodeNavigate,
    onTagNavigate: callbacks.onOpenTag,
    onFocusHandled: callbacks.onGraphFocusHandled,
    onOpenPlugins: () => callbacks.onSectionChange('plugins'),
    onReferenceNavigate: (id) => openReference(session, id),
  });
}
