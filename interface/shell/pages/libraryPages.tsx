import { Telescope } from 'lucide-react';
import { useTranslation } from '../../i18n';
import { openReference } from '../frame/railRouting';
import { useFrameState, useSession, useSessionState } from '../useSession';
import { useTerms } from '../useTerms';
import { pages } from '../views';
import { Placeholder } from './Placeholder';
import { show } from './show';

export function DocumentLibrary() {
  const { callbacks } = useSession();
  const terms = useTerms();
  const state = useSessionState(({ documents, selectedDocumentId, importProgress }) => ({
    documents,
    selectedDocumentId,
    importProgress,
  }));
  return show(pages.LibraryPage, { ...callbacks, ...state, terms });
}

export function TagLibrary() {
  const session = useSession();
  const { callbacks } = session;
  const { workspacePath, tagId } = useSessionState((state) => ({
    workspacePath: state.workspacePath,
    tagId: state.selectedTagId,
  }));
  if (!workspacePath) return null;
  return show(
    pages.TagsWorkspace,
    {
      workspacePath,
      tagId,
      onOpenTag: callbacks.onOpenTag,
      onTagDeleted: callbacks.onTagDeleted,
      onBack: callbacks.onNavigateBack,
      async onNavigate(entity) {
        if (entity.entityType === 'reference') openReference(session, entity.entityId);
        else await callbacks.onTagNavigate(entity);
      },
    },
    workspacePath,
  );
}

export function ReferenceLibrary() {
  const { callbacks, frame } = useSession();
  const focusId = useFrameState((state) => state.referenceFocusId);
  const workspacePath = useSessionState((state) => state.workspacePath);
  if (!workspacePath) return null;
  return show(
    pages.ReferenceLibraryWorkspace,
    {
      workspacePath,
      focusId,
      onMentionNavigate: callbacks.onReferenceMentionNavigate,
      onFocusHandled: () => frame.setState({ referenceFocusId: null }),
    },
    workspacePath,
  );
}

export function Research() {
  const t = useTranslation();
  const { callbacks } = useSession();
  const { projectId, ...state } = useSessionState(({ project, documents, selectedDocumentId }) => ({
    projectId: project?.id,
    documents,
    selectedDocumentId,
  }));
  if (!projectId) return <Placeholder section="research" />;
  return show(pages.WorkspaceDocumentsPage, {
    ...callbacks,
    ...state,
    projectId,
    documentType: 'research',
    icon: Telescope,
    eyebrow: t('pages.placeholder.researchEyebrow'),
    title: t('pages.placeholder.researchTitle'),
    subtitle: t('pages.placeholder.researchDesc'),
  });
}

export function Notes() {
  const { callbacks } = useSession();
  const terms = useTerms();
  const state = useSessionState(({ project, documents, activeSection }) => ({
    projectId: project?.id ?? documents[0]?.projectId ?? '',
    project,
    documents,
    activeSection,
  }));
  return show(pages.NotesPage, { ...callbacks, ...state, terms });
}

export function Media() {
  const { callbacks } = useSession();
  const { projectId, ...state } = useSessionState(({ project, databasePath, documents }) => ({
    projectId: project?.id,
    databasePath,
    documents,
  }));
  if (!projectId) return <Placeholder section="media" />;
  const onDocumentsOutdated = async () =>
    callbacks.onDocumentsChanged((await window.lorewick.documents.getInitialDocument()).documents);
  return show(
    pages.MediaPage,
    { ...state, projectId, onDocumentsOutdated },
    `${state.databasePath} ${projectId}`,
  );
}

export function ActivityLog() {
  const { callbacks } = useSession();
  const terms = useTerms();
  const state = useSessionState(({ project, documents }) => ({ projectId: project?.id ?? null, documents }));
  return show(pages.ActivityPage, { ...callbacks, ...state, terms });
}
