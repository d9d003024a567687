import { memo } from 'react';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import { type SessionState, selectedDocument } from '../../session/store';
import { mayLeave } from '../../session/unsavedWork';
import { BookWritingSidebar } from '../bookSidebar/BookWritingSidebar';
import { selectDocumentFromShell } from '../frame/documentSelection';
import { useFrameState, useSession, useSessionState } from '../useSession';
import { useTerms } from '../useTerms';
import { MainSidebar } from './MainSidebar';

/** The left sidebar: the book's pages while the author writes in it, else the navigation menu. */
export const Sidebar = memo(function Sidebar() {
  const isWriting = useSessionState(isWritingInBook);
  return isWriting ? <WritingSidebar /> : <MainSidebar />;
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

function WritingSidebar() {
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
    if (!mayLeave(openTitlePage)) return; // asks about unsaved changes in the open form, which the title page replaces
    // With a focused comment, the chapter would open there later: the next key would replace a commented image.
    session.frame.setState({ generatedTitlePageSelected: true, focusedCommentId: null });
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
