import { memo } from 'react';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import { type SessionState, selectedDocument } from '../../session/store';
import { mayLeave } from '../../session/unsavedWork';
import { BookWritingSidebar } from '../bookSidebar/BookWritingSidebar';
import { selectDocumentFromShell } from '../frame/documentSelection';
import { useFrameState, useSession, useSessionState } from '../useSession';
import { useTerms } from '../useTerms';
import { MainSidebar } from './MainSidebar';

/** The book's own pages while one writes in it; the workspace's sections everywhere else. */
export const Sidebar = memo(function Sidebar() {
  const isWriting = useSessionState(isWritingInBook);
  return isWriting ? <BookPages /> : <MainSidebar />;
});

function isWritingInBook(state: SessionState): boolean {
  const document = selectedDocument(state);
  return (
    state.activeSection === 'editor' &&
    document !== null &&
    ['chapter', 'section', 'part'].includes(document.type) &&
    resolveManuscriptId(document, state.documents) !== null
  );
}

function BookPages() {
  const session = useSession();
  const terms = useTerms();
  const generatedTitlePageSelected = useFrameState((state) => state.generatedTitlePageSelected);
  const { activeDocument, ...shown } = useSessionState((state) => ({
    activeSection: state.activeSection,
    activeDocument: selectedDocument(state),
    documents: state.documents,
  }));
  if (!activeDocument) return null;
  const openTitlePage = () => {
    if (!mayLeave(openTitlePage)) return; // it takes the place of the part's form
    session.frame.setState({ generatedTitlePageSelected: true });
    if (shown.activeSection !== 'editor') session.callbacks.onSectionChange('editor');
  };
  return (
    <BookWritingSidebar
      {...session.callbacks}
      {...shown}
      activeDocument={activeDocument}
      terms={terms}
      generatedTitlePageSelected={generatedTitlePageSelected}
      onSelectDocument={(id, created) => selectDocumentFromShell(session, id, created)}
      onSelectGeneratedTitlePage={openTitlePage}
    />
  );
}
