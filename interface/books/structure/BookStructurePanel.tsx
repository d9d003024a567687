import { BookOpen, FileText, Layers, Plus, Scroll } from 'lucide-react';
import { useMemo, useRef, useState } from 'react';
import {
  type BookStructureNode,
  buildBookStructure,
  flattenBookChapters,
  sumWords,
} from '../../../shared/books/bookStructure';
import type { DocumentRecord, SectionKind, Terminology } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import { getLocalizedBookSectionDefinitions } from '../../i18n/labels/books';
import type { SessionCallbacks } from '../../session/pageProperties';
import { Button, EmptyState, List, MenuItem, MenuSeparator, PopupMenu } from '../../ui';
import type { DropTarget } from '../tree/bookTree';
import { getChapterWord } from '../tree/chapterWord';
import { useBookMoves } from '../tree/useBookMoves';
import { useCreation } from '../tree/useCreation';
import { useNewPages } from '../tree/useNewPages';
import styles from './BookStructurePanel.module.css';
import { PartDetailsDialog } from './PartDetailsDialog';
import { StructureRow } from './StructureRow';
import { getStructureDropTarget } from './structureDropTargets';

interface BookStructurePanelProperties
  extends Pick<SessionCallbacks, 'onDocumentsChanged' | 'onDeleteDocument' | 'onOpenDocument'> {
  projectId: string;
  manuscript: DocumentRecord;
  /** All documents of the project. */
  documents: DocumentRecord[];
  terms: Terminology;
  selectedDocumentId: string | null;
  onCreateChapter(bookId: string): void;
}

const rules = {
  getTarget(element: HTMLElement, _dragged: unknown, ratio: number): DropTarget | null {
    const { id, type } = element.dataset;
    return id ? getStructureDropTarget({ id, type: type as DocumentRecord['type'] }, ratio) : null;
  },
  getNeighbours: (structure: BookStructureNode[]) => structure,
};

/** A book's parts, chapters and other pages in reading order: to open, add, name, move and delete. */
export function BookStructurePanel(properties: BookStructurePanelProperties) {
  const { projectId, manuscript, documents, terms, selectedDocumentId, onDocumentsChanged } = properties;
  const t = useTranslation();
  const text = (key: string, params?: Record<string, string>) => t(`book.structurePanel.${key}`, params);
  const bookId = manuscript.id;
  const structure = useMemo(() => buildBookStructure(bookId, documents), [bookId, documents]);
  const book = { projectId, bookId, documents, onDocumentsChanged };
  const [closedParts, setClosedParts] = useState<ReadonlySet<string>>(new Set());
  const { dragged, target, listeners } = useBookMoves(book, rules, closedParts);
  const [detailsId, setDetailsId] = useState<string | null>(null);
  const create = useCreation();
  const newPages = useNewPages({ projectId, manuscriptId: bookId, documents, terms });
  const detailed = documents.find(({ id, type }) => id === detailsId && type === 'part');

  function togglePart(id: string) {
    const closed = new Set(closedParts);
    if (!closed.delete(id)) closed.add(id);
    setClosedParts(closed);
  }
  const addSection = (sectionKind: SectionKind, onAdded?: () => void) =>
    create(
      () => newPages.addSection(sectionKind),
      (answer, choice) => {
        onDocumentsChanged(answer.documents);
        if (choice.isLast()) properties.onOpenDocument(answer.document.id, answer.document);
        onAdded?.();
      },
    );
  const addPart = (onAdded: () => void) =>
    create(newPages.addPart, (answer) => {
      onDocumentsChanged(answer.documents);
      onAdded();
    });

  const drawNodes = (nodes: BookStructureNode[]) => {
    let chapters = 0;
    return nodes.map((node) => {
      const { id, document, children } = node;
      const isExpanded = document.type === 'part' && !closedParts.has(id);
      if (document.type === 'chapter') chapters += 1;
      return (
        <div key={id}>
          <StructureRow
            node={node}
            number={document.type === 'chapter' ? chapters : undefined}
            terms={terms}
            isCurrent={id === selectedDocumentId}
            isDragged={id === dragged?.id}
            drop={id === target?.id ? target.position : undefined}
            isExpanded={isExpanded}
            onToggle={() => togglePart(id)}
            onOpen={() => properties.onOpenDocument(id)}
            onOpenDetails={() => setDetailsId(id)}
            onRenamed={(part) => onDocumentsChanged([part])}
            onDelete={() => void properties.onDeleteDocument(id)}
          />
          {isExpanded && children.length > 0 && <List nested>{drawNodes(children)}</List>}
        </div>
      );
    });
  };
  const chapters = flattenBookChapters(bookId, documents);
  return (
    <section aria-label={text('title')} className={styles.panel}>
      <header>
        <div>
          <h2>{text('title')}</h2>
          <p className="meta number">
            {text('summary', {
              chapterCount: String(chapters.length),
              chapters: getChapterWord(chapters.length, terms),
              words: sumWords(chapters).toLocaleString(getDateLocale()),
            })}
          </p>
        </div>
        <AddMenu
          terms={terms}
          onAddChapter={() => properties.onCreateChapter(bookId)}
          onAddPart={addPart}
          onAddSection={addSection}
        />
      </header>
      {structure.length > 0 ? (
        <div {...listeners}>
          <List label={text('title')}>{drawNodes(structure)}</List>
        </div>
      ) : (
        <EmptyState
          title={text('emptyTitle')}
          icon={BookOpen}
          action={<Button onClick={() => addSection('title_page')}>{text('startWithTitlePage')}</Button>}
        >
          {text('emptyDescription', { chapters: terms.chapters.toLowerCase() })}
        </EmptyState>
      )}
      {detailed && (
        <PartDetailsDialog
          part={detailed}
          projectId={projectId}
          manuscriptId={bookId}
          onSaved={(part) => onDocumentsChanged([part])}
          onClose={() => setDetailsId(null)}
        />
      )}
    </section>
  );
}

interface AddMenuProps {
  terms: Terminology;
  onAddChapter: () => void;
  /** Creates a part, and then calls `onAdded`, which closes the menu. */
  onAddPart: (onAdded: () => void) => void;
  onAddSection: (kind: SectionKind, onAdded: () => void) => void;
}

function AddMenu({ terms, onAddChapter, onAddPart, onAddSection }: AddMenuProps) {
  const t = useTranslation();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  return (
    <>
      <Button
        ref={button}
        icon={Plus}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        {t('book.structurePanel.add')}
      </Button>
      {isOpen && button.current && (
        <PopupMenu
          anchor={button.current}
          align="end"
          width={260}
          label={t('book.structurePanel.add')}
          onClose={close}
        >
          <MenuItem icon={FileText} onSelect={onAddChapter}>
            {terms.newChapter}
          </MenuItem>
          <MenuItem icon={Layers} keepsOpen onSelect={() => onAddPart(close)}>
            {t('book.structurePanel.newPart')}
          </MenuItem>
          <MenuSeparator />
          {getLocalizedBookSectionDefinitions(t)
            .filter(({ kind }) => kind !== 'custom')
            .map(({ kind, label }) => (
              <MenuItem key={kind} icon={Scroll} keepsOpen onSelect={() => onAddSection(kind, close)}>
                {label}
              </MenuItem>
            ))}
        </PopupMenu>
      )}
    </>
  );
}
