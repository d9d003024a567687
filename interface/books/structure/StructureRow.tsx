import {
  BookMarked,
  ChevronDown,
  ChevronRight,
  Copyright,
  FileText,
  Layers,
  Pencil,
  Scroll,
  Settings2,
  Trash2,
} from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { type BookStructureNode, getPartPresentation } from '../../../shared/books/bookStructure';
import type { DocumentRecord, SectionKind, Terminology } from '../../../shared/records';
import { getDateLocale, type Translator, useTranslation } from '../../i18n';
import { getLocalizedBookSectionLabel } from '../../i18n/labels/books';
import { useUnsavedField } from '../../session/useUnsavedField';
import { IconButton, Row, TextField, tooltip, useOpener } from '../../ui';
import { useToast } from '../../ui/toasts';
import pages from '../tree/bookPages.module.css';
import type { DropPosition } from '../tree/bookTree';
import { getChapterWord } from '../tree/chapterWord';
import { moveKeys } from '../tree/useBookMoves';
import { withHandle } from '../tree/withHandle';
import styles from './BookStructurePanel.module.css';

const icons = {
  part: withHandle(Layers),
  chapter: withHandle(FileText),
  copyright: withHandle(Copyright),
  title_page: withHandle(BookMarked),
  section: withHandle(Scroll),
};

const getSectionIcon = (kind: SectionKind | null) =>
  kind === 'copyright' || kind === 'title_page' ? icons[kind] : icons.section;

function getIcon({ type, sectionKind }: DocumentRecord) {
  if (type === 'section') return getSectionIcon(sectionKind);
  return type === 'part' ? icons.part : icons.chapter;
}

interface StructureRowProps {
  node: BookStructureNode;
  number?: number;
  terms: Terminology;
  isCurrent: boolean;
  isDragged: boolean;
  drop?: DropPosition;
  /** Whether a part shows its chapters; false for other pages. */
  isExpanded?: boolean;
  onToggle?: () => void;
  onOpen: () => void;
  onOpenDetails: () => void;
  onRenamed: (part: DocumentRecord) => void;
  onDelete: () => void;
}

/** A page in the book's structure. A part's row also has buttons to rename it and to edit its details. */
export function StructureRow({
  node: { document, children },
  number,
  terms,
  isCurrent,
  isDragged,
  drop,
  isExpanded,
  onToggle,
  onOpen,
  onOpenDetails,
  onRenamed,
  onDelete,
}: StructureRowProps) {
  const t = useTranslation();
  const [isRenaming, setIsRenaming] = useState(false);
  const opener = useOpener(isRenaming);
  const { title, type } = document;
  const isPart = type === 'part';
  const partTitle = isPart ? getPartPresentation(document).title : null;
  const chapters = `${children.length} ${getChapterWord(children.length, terms)}`;
  const partDetail = partTitle ? `${partTitle} · ${chapters}` : chapters;
  if (isRenaming)
    return <PartLabelField part={document} onRenamed={onRenamed} onClose={() => setIsRenaming(false)} />;
  return (
    <Row
      data-id={document.id}
      data-type={type}
      draggable
      start={
        isPart ? (
          <IconButton
            size="small"
            icon={isExpanded ? ChevronDown : ChevronRight}
            label={t(`book.writingSidebar.${isExpanded ? 'collapsePart' : 'expandPart'}`, { part: title })}
            onClick={onToggle}
          />
        ) : (
          <span className={styles.number}>{number}</span>
        )
      }
      icon={getIcon(document)}
      detail={isPart ? partDetail : describePage(document, t)}
      current={isCurrent}
      className={pages.page}
      data-dragged={isDragged || undefined}
      data-drop={drop}
      button={{ ref: opener, ...moveKeys, ...tooltip(partTitle ? `${title} · ${partTitle}` : title) }}
      onClick={onOpen}
      actions={
        <>
          {isPart && (
            <>
              <IconButton
                icon={Pencil}
                label={t('book.structurePanel.renamePart')}
                className={pages.quiet}
                onClick={() => setIsRenaming(true)}
              />
              <IconButton
                icon={Settings2}
                label={t('book.partDetails.heading')}
                className={pages.quiet}
                onClick={onOpenDetails}
              />
            </>
          )}
          <IconButton
            icon={Trash2}
            label={t('book.structurePanel.deleteNode', { title })}
            className={pages.quiet}
            onClick={onDelete}
          />
        </>
      }
    >
      {title}
    </Row>
  );
}

const describePage = ({ type, sectionKind, wordCount }: DocumentRecord, t: Translator): string =>
  type === 'section'
    ? getLocalizedBookSectionLabel(t, sectionKind)
    : t('book.structurePanel.words', { count: wordCount.toLocaleString(getDateLocale()) });

/** Replaces a part's row while its label is edited. */
function PartLabelField({
  part,
  onRenamed,
  onClose,
}: {
  part: DocumentRecord;
  onRenamed: (part: DocumentRecord) => void;
  onClose: () => void;
}) {
  const t = useTranslation();
  const { showToast } = useToast();
  const [label, setLabel] = useState(part.title);
  const [isSaving, setIsSaving] = useState(false);
  const field = useUnsavedField(label !== part.title, isSaving, onClose);

  async function save() {
    if (isSaving) return;
    const title = label.trim();
    if (!title || title === part.title) return onClose();
    setIsSaving(true);
    try {
      const { document } = await window.lorewick.documents.saveDocument({ id: part.id, title });
      onRenamed(document);
      onClose();
    } catch {
      showToast(t('book.structurePanel.renameFailed'), 'error');
      setIsSaving(false);
    }
  }
  function onKeyDown(event: KeyboardEvent) {
    event.stopPropagation();
    if (event.key === 'Enter' && !event.nativeEvent.isComposing) void save();
    if (event.key === 'Escape') onClose();
  }
  return (
    <TextField
      ref={field}
      autoFocus
      hideLabel
      label={t('book.structurePanel.renamePart')}
      className={styles.rename}
      maxLength={300}
      readOnly={isSaving}
      value={label}
      onChange={setLabel}
      onKeyDown={onKeyDown}
    />
  );
}
