import { useMemo } from 'react';
import { buildBookStructure } from '../../../shared/bookStructure';
import type { DocumentRecord, Terminology } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type { SessionCallbacks } from '../../shell/pages/pageProperties';
import { List, Row } from '../../ui';

export interface BookStructurePanelProperties
  extends Pick<SessionCallbacks, 'onDocumentsChanged' | 'onDeleteDocument' | 'onOpenDocument'> {
  projectId: string;
  /** The book. */
  manuscript: DocumentRecord;
  /** All documents of the project. */
  documents: DocumentRecord[];
  terms: Terminology;
  selectedDocumentId: string | null;
  onCreateChapter(bookId: string): void;
}

/** A book's parts, chapters and other pages in reading order: to open, add, name, move and delete. */
export function BookStructurePanel(properties: BookStructurePanelProperties) {
  const { manuscript, documents, selectedDocumentId, onOpenDocument } = properties;
  const t = useTranslation();
  const structure = useMemo(() => buildBookStructure(manuscript.id, documents), [manuscript.id, documents]);
  return (
    <List label={t('book.structurePanel.title')}>
      {structure.map(({ id, document }) => (
        <Row key={id} current={id === selectedDocumentId} onClick={() => onOpenDocument(id)}>
          {document.title}
        </Row>
      ))}
    </List>
  );
}
