import { List as ListIcon, PenLine } from 'lucide-react';
import { useState } from 'react';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import type { DocumentRecord, Terminology } from '../../../shared/records';
import { BookAddMenu } from '../../books/addMenu/BookAddMenu';
import { useTranslation } from '../../i18n';
import type { SessionCallbacks } from '../../session/pageProperties';
import type { SessionState } from '../../session/store';
import { Row } from '../../ui';
import { MainNavList } from '../sidebar/MainNavList';
import { SidebarFooter } from '../sidebar/MainSidebar';
import { BookPages } from './BookPages';
import styles from './BookWritingSidebar.module.css';

export type BookWritingSidebarProperties = Pick<SessionState, 'activeSection' | 'documents'> &
  Pick<
    SessionCallbacks,
    'onDocumentsChanged' | 'onDeleteDocument' | 'onSectionChange' | 'onSelectDocument'
  > & {
    activeDocument: DocumentRecord;
    terms: Terminology;
    generatedTitlePageSelected: boolean;
    onSelectGeneratedTitlePage(): void;
  };

/** The left sidebar beside a page of a book: shows the book's pages. A button at the top switches to the navigation. */
export function BookWritingSidebar(properties: BookWritingSidebarProperties) {
  const { activeDocument, documents, activeSection, onSectionChange } = properties;
  const t = useTranslation();
  const [isWriting, setIsWriting] = useState(true);
  const [closedParts, setClosedParts] = useState<ReadonlySet<string>>(new Set());
  const bookId = resolveManuscriptId(activeDocument, documents);

  function togglePart(id: string) {
    const closed = new Set(closedParts);
    if (!closed.delete(id)) closed.add(id);
    setClosedParts(closed);
  }
  return (
    <>
      <div className={styles.mode}>
        <Row icon={isWriting ? ListIcon : PenLine} onClick={() => setIsWriting(!isWriting)}>
          {t(`book.writingSidebar.${isWriting ? 'showNavigation' : 'writingMode'}`)}
        </Row>
      </div>
      {isWriting && bookId && (
        <>
          <BookPages {...properties} bookId={bookId} closedParts={closedParts} onTogglePart={togglePart} />
          <BookAddMenu
            projectId={activeDocument.projectId}
            manuscriptId={bookId}
            documents={documents}
            terms={properties.terms}
            onDocumentsChanged={properties.onDocumentsChanged}
            onSelectDocument={properties.onSelectDocument}
          />
        </>
      )}
      {!isWriting && <MainNavList />}
      <SidebarFooter activeSection={activeSection} onSectionChange={onSectionChange} />
    </>
  );
}
