import { memo } from 'react';
import { resolveManuscriptId } from '../../../shared/documentBooks';
import { selectDocumentFromShell } from '../frame/documentSelection';
import { selectedDocument } from '../session/store';
import { useFrameState, useSession, useSessionState } from '../session/useSession';
import { useTerms } from '../session/useTerms';
import { frameViews } from '../views';
import { MainSidebar } from './MainSidebar';

/** The book's own pages while one writes in it; the workspace's sections everywhere else. */
export const Sidebar = memo(function Sidebar() {
  const { BookWritingSidebar } = frameViews;
  const session = useSession();
  const terms = useTerms();
  const generatedTitlePageSelected = useFrameState((state) => state.generatedTitlePageSelected);
  const state = useSessionState((shown) => ({
    activeSection: shown.activeSection,
    document: selectedDocument(shown),
    documents: shown.documents,
    enabledPluginIds: shown.enabledPluginIds,
    pluginStatus: shown.pluginStatus,
    workspacePreferences: shown.workspacePreferences,
    workspacePath: shown.workspacePath,
  }));
  const { document, workspacePath, ...shared } = state;
  const isWritingBook =
    state.activeSection === 'editor' &&
    document !== null &&
    ['chapter', 'section', 'part'].includes(document.type) &&
    resolveManuscriptId(document, state.documents) !== null;
  if (!BookWritingSidebar || !isWritingBook) return <MainSidebar />;
  return (
    <BookWritingSidebar
      {...session.callbacks}
      {...shared}
      activeDocument={document}
      terms={terms}
      workspaceKey={workspacePath}
      generatedTitlePageSelected={generatedTitlePageSelected}
      onSelectDocument={(id, created) => void selectDocumentFromShell(session, id, created)}
      onSelectGeneratedTitlePage={() => {
        session.frame.setState({ generatedTitlePageSelected: true });
        if (state.activeSection !== 'editor') session.callbacks.onSectionChange('editor');
      }}
    />
  );
});
