import { ChevronDown, Link2, Plus } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { documentIndex } from '../../../shared/books/documentBooks';
import { getDateLocale, useTranslation } from '../../i18n';
import { useDocumentCreation } from '../../session/navigation/useDocumentCreation';
import { useDocumentDeletion } from '../../session/navigation/useDocumentDeletion';
import type { SessionCallbacks } from '../../session/pageProperties';
import { ask } from '../../session/questions';
import { Button, EmptyState } from '../../ui';
import styles from './NotesPanel.module.css';
import { NotesToolbar, noteFilters } from './NotesToolbar';
import { NotesView } from './NotesView';
import type { NoteListActions } from './notePieces';
import { loadNotesViewMode, saveNotesViewMode } from './notesViewMode';
import { useNoteColoring } from './useNoteColoring';
import { type ListedNotes, NOTES_PAGE_SIZE, type NoteList, useNoteList } from './useNoteList';

interface NotesPanelProperties
  extends ListedNotes,
    Pick<SessionCallbacks, 'onDocumentsChanged' | 'onDocumentDeleted' | 'onOpenDocument'> {
  onLinkNavigate?(entityType: string, entityId: string): void;
  activeSection?: string;
  /** If the list is a page of its own: renders the head of the page, with the button that creates a note. */
  drawHead?(newNote: ReactNode): ReactNode;
}

/** The notes of a project or a book: to find, colour, make and delete them. */
export function NotesPanel(panel: NotesPanelProperties) {
  const { parentId, documents, terms, onOpenDocument } = panel;
  const t = useTranslation();
  const [mode, setMode] = useState(loadNotesViewMode);
  const list = useNoteList(panel, mode);
  const { colorMenu, openColorMenu, ...colors } = useNoteColoring(documents, mode, panel.onDocumentsChanged);
  const [highlighted, setHighlighted] = useState<string | null>(null);
  useEffect(() => {
    if (panel.activeSection === 'notes') setHighlighted(null);
  }, [panel.activeSection]);

  const create = useDocumentCreation('note', t('misc.documentsTab.newNote'), panel);
  const deleteDocument = useDocumentDeletion(panel);
  const actions: NoteListActions = {
    ...colors,
    highlightedNoteId: highlighted,
    onOpen(id) {
      setHighlighted(id);
      onOpenDocument(id);
    },
    async onDelete(id) {
      const title = documentIndex(documents)(id)?.title ?? '';
      if (await ask(t('pages.notes.deleteConfirm', { title }), t('common.delete'))) await deleteDocument(id);
    },
    onConnectionClick(event, { navigateType, navigateId }) {
      event.stopPropagation();
      if (navigateType === 'document') onOpenDocument(navigateId);
      else panel.onLinkNavigate?.(navigateType, navigateId);
    },
    onNoteContextMenu(event, id) {
      event.preventDefault();
      setHighlighted(id);
      openColorMenu(event, id);
    },
  };
  const filters = noteFilters(terms, t);
  const newNote = (
    <Button tone="accent" icon={Plus} onClick={create}>
      {t('common.newNote')}
    </Button>
  );

  return (
    <>
      {panel.drawHead?.(newNote)}
      <section className={styles.panel}>
        <NotesToolbar
          {...{ list, filters, mode }}
          onMode={(chosen) => {
            setMode(chosen);
            saveNotesViewMode(chosen);
          }}
        >
          {!panel.drawHead && newNote}
        </NotesToolbar>
        {parentId && (
          <p className="meta">
            {t('pages.notes.bookScopeDescription', {
              book: terms.manuscript.toLowerCase(),
              chapters: terms.chapters.toLowerCase(),
            })}
          </p>
        )}
        <h2 className="visually-hidden">{t('pages.notes.eyebrow')}</h2>
        {list.items.length > 0 ? (
          <>
            <NotesView
              mode={mode}
              items={list.items}
              actions={actions}
              onBackgroundPointerDown={() => setHighlighted(null)}
            />
            <Footer list={list} filters={filters} />
          </>
        ) : (
          <EmptyState
            icon={Link2}
            action={<Button onClick={create}>{t('common.createFirstNote')}</Button>}
            className={styles.empty}
          >
            {t(list.isEmpty ? 'common.noNotesYet' : 'common.noNotesMatchFilter')}
          </EmptyState>
        )}
        {colorMenu}
      </section>
    </>
  );
}

/** Shows the active filter and how many notes are listed, with a button to load more. */
function Footer({ list, filters }: { list: NoteList; filters: ReturnType<typeof noteFilters> }) {
  const { filter, tag, items, total } = list;
  const t = useTranslation();
  if (filter === 'all' && tag === null && total <= NOTES_PAGE_SIZE) return null;
  const label = filters.find(({ value }) => value === filter)?.label ?? '';
  return (
    <footer className={styles.footer}>
      {tag !== null && <p>{t('pages.notes.showingTagNotes', { tag })}</p>}
      {tag === null && filter !== 'all' && (
        <p>{t('common.showingFilterNotes', { filter: label.toLocaleLowerCase() })}</p>
      )}
      <p className={styles.count}>
        {t('pages.notes.loadedSummary', {
          shown: items.length.toLocaleString(getDateLocale()),
          total: total.toLocaleString(getDateLocale()),
        })}
      </p>
      {items.length < total && (
        <Button size="small" icon={ChevronDown} onClick={list.showMore}>
          {t('pages.notes.loadMore')}
        </Button>
      )}
    </footer>
  );
}
