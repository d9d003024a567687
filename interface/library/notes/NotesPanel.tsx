import { ChevronDown, Funnel, Link2, Plus, Tag } from 'lucide-react';
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { documentIndex } from '../../../shared/books/documentBooks';
import type { DocumentRecord, NoteColorId, ProjectRecord, Terminology } from '../../../shared/records';
import { getDateLocale, type Translator, useTranslation } from '../../i18n';
import { useDocumentDeletion } from '../../session/navigation/useDocumentDeletion';
import type { SessionCallbacks } from '../../session/pageProperties';
import { useStoryList } from '../../session/storyLists';
import { useTagsEnabled } from '../../storybible/tags';
import { Button, EmptyState, SegmentedControl, useOnce } from '../../ui';
import { confirmDestructiveAction, useToast } from '../../ui/toasts';
import { FilterMenu } from './FilterMenu';
import { moveLegacyNoteColors } from './legacyNoteColors';
import { NoteColorMenu } from './NoteColorMenu';
import styles from './NotesPanel.module.css';
import { NotesView } from './NotesView';
import { resolveNoteColorId, shouldApplyNoteColor } from './noteColors';
import {
  enrichConnectionTitle,
  getNoteConnections,
  type NoteFilterKey,
  noteMatchesFilter,
} from './noteConnections';
import type { NoteListActions } from './notePieces';
import { type NoteScope, notesInScope } from './noteScope';
import { loadNotesViewMode, notesViewOptions, saveNotesViewMode } from './notesViewMode';
import { collectNoteTags, noteMatchesTag } from './noteTagTexts';

export const NOTES_PAGE_SIZE = 80;

interface NotesPanelProperties
  extends NoteScope,
    Pick<SessionCallbacks, 'onDocumentsChanged' | 'onDocumentDeleted' | 'onOpenDocument'> {
  /** Every document of the project. */
  documents: DocumentRecord[];
  project?: ProjectRecord | null;
  /** Where no project is given. */
  projectType?: string;
  terms: Terminology;
  onLinkNavigate?(entityType: string, entityId: string): void;
  activeSection?: string;
  /** Part of another page. */
  embedded?: boolean;
  /** The head of a page that consists of the notes, with the button for a new one in it. */
  drawHead?(newNote: ReactNode): ReactNode;
}

/** The notes of a project or a book: to find, colour, make and delete them. */
export function NotesPanel(panel: NotesPanelProperties) {
  const { projectId, parentId, documents, terms, onDocumentsChanged, onOpenDocument } = panel;
  const t = useTranslation();
  const { showToast } = useToast();
  const tagsEnabled = useTagsEnabled();
  const [filter, setFilter] = useState<NoteFilterKey>('all');
  const [tag, setTag] = useState<string | null>(null);
  const [mode, setMode] = useState(loadNotesViewMode);
  const [highlighted, setHighlighted] = useState<string | null>(null);
  const [colorMenu, setColorMenu] = useState<{ noteId: string; x: number; y: number } | null>(null);
  const find = documentIndex(documents);

  useLegacyColors(panel);
  useEffect(() => {
    if (panel.activeSection === 'notes') setHighlighted(null);
  }, [panel.activeSection]);
  const project = useProjectConnections(projectId);
  const notes = useMemo(
    () => notesInScope({ projectId, parentId }, documents, project.links),
    [projectId, parentId, documents, project],
  );
  const tags = useMemo(() => (tagsEnabled ? collectNoteTags(notes) : []), [tagsEnabled, notes]);
  // With its last note a tag leaves the menu, where its filter could be ended.
  if (tag !== null && !tags.includes(tag)) setTag(null);
  const projectType = panel.project?.projectType ?? panel.projectType ?? 'novel';
  const connectionsOf = useMemo(
    () => (note: DocumentRecord) => getNoteConnections(note, documents, project.links, terms, projectType, t),
    [documents, project, terms.manuscript, terms.chapter, projectType, t],
  );
  const passing = useMemo(
    () =>
      notes.filter(
        (note) =>
          noteMatchesTag(note, tag) && (filter === 'all' || noteMatchesFilter(connectionsOf(note), filter)),
      ),
    [notes, tag, filter, connectionsOf],
  );

  // Another question starts at the first page again.
  const question = JSON.stringify([projectId, parentId, filter, tag, mode]);
  const [more, setMore] = useState({ question, pages: 1 });
  const pages = more.question === question ? more.pages : 1;
  const items = useMemo(() => {
    const { characters, locations, timelineEvents } = project;
    return passing.slice(0, pages * NOTES_PAGE_SIZE).map((note) => ({
      note,
      connections: connectionsOf(note).map((connection) =>
        enrichConnectionTitle(connection, characters, locations, timelineEvents),
      ),
    }));
  }, [passing, pages, connectionsOf, project]);

  const create = useOnce(async () => {
    const note = { type: 'note', title: t('misc.documentsTab.newNote'), parentId: parentId ?? null } as const;
    const answer = await window.lorewick.documents
      .createWorkspaceDocument({ projectId, ...note })
      .catch(() => showToast(t('common.couldNotSave'), 'error'));
    if (!answer) return;
    onDocumentsChanged(answer.documents);
    onOpenDocument(answer.document.id, answer.document);
  });
  const deleteDocument = useDocumentDeletion(panel);
  function remove(id: string) {
    const note = find(id);
    if (note?.type !== 'note') return;
    if (confirmDestructiveAction(t('pages.notes.deleteConfirm', { title: note.title })))
      void deleteDocument(id);
  }
  async function color(documentId: string, colorId: NoteColorId) {
    const answer = await window.lorewick.documents.setNoteColor({ documentId, colorId });
    onDocumentsChanged(answer.documents);
    setColorMenu(null);
  }
  const ignoreFailure = () => {}; // nothing was changed, and the list shows it

  const colorOf = (id: string) => resolveNoteColorId(id, mode === 'colorful', find(id)?.noteColorId);
  const actions: NoteListActions = {
    highlightedNoteId: highlighted,
    getNoteColorId: colorOf,
    noteUsesColor: (id) => shouldApplyNoteColor(mode, find(id)?.noteColorId),
    onOpen(id) {
      setHighlighted(id);
      onOpenDocument(id);
    },
    onDelete: remove,
    onConnectionClick(event, { navigateType, navigateId }) {
      event.stopPropagation();
      if (navigateType === 'document') onOpenDocument(navigateId);
      else panel.onLinkNavigate?.(navigateType, navigateId);
    },
    onNoteContextMenu(event, noteId) {
      event.preventDefault();
      setHighlighted(noteId);
      setColorMenu({ noteId, x: event.clientX, y: event.clientY });
    },
  };
  const filters = noteFilters(terms, t);
  const filterLabel = filters.find(({ value }) => value === filter)?.label ?? '';

  const newNote = (
    <Button tone="accent" icon={Plus} onClick={create}>
      {t('common.newNote')}
    </Button>
  );

  return (
    <>
      {panel.drawHead?.(newNote)}
      <section className={styles.panel}>
        <div className={styles.bar}>
          <FilterMenu<NoteFilterKey>
            label={filterLabel}
            name={t('pages.notes.eyebrow')}
            icon={Funnel}
            options={filters}
            value={filter}
            isActive={filter !== 'all'}
            onChange={setFilter}
          />
          {tags.length > 0 && (
            <FilterMenu
              label={tag ?? t('pages.notes.filterByTag')}
              name={t('pages.notes.filterByTag')}
              icon={Tag}
              options={[
                { value: '', label: t('pages.notes.allTags') },
                ...tags.map((name) => ({ value: name, label: name })),
              ]}
              value={tag ?? ''}
              isActive={tag !== null}
              onChange={(name) => setTag(name || null)}
            />
          )}
          <SegmentedControl
            label={t('pages.notes.eyebrow')}
            value={mode}
            onChange={(chosen) => {
              setMode(chosen);
              saveNotesViewMode(chosen);
            }}
            options={notesViewOptions.map(({ label, hint, ...option }) => ({
              ...option,
              label: t(label),
              hint: t(hint),
            }))}
            className={styles.views}
          />
          {!panel.drawHead && newNote}
        </div>
        {parentId && (
          <p className="meta">
            {t('pages.notes.bookScopeDescription', {
              book: terms.manuscript.toLowerCase(),
              chapters: terms.chapters.toLowerCase(),
            })}
          </p>
        )}
        <h2 className="visually-hidden">{t('pages.notes.eyebrow')}</h2>
        {items.length > 0 ? (
          <NotesView
            mode={mode}
            items={items}
            actions={actions}
            onBackgroundPointerDown={() => setHighlighted(null)}
          />
        ) : (
          <EmptyState
            icon={Link2}
            action={<Button onClick={create}>{t('common.createFirstNote')}</Button>}
            className={styles.empty}
          >
            {t(notes.length > 0 ? 'common.noNotesMatchFilter' : 'common.noNotesYet')}
          </EmptyState>
        )}
        {items.length > 0 && (filter !== 'all' || tag !== null || passing.length > NOTES_PAGE_SIZE) && (
          <footer className={styles.footer}>
            {tag !== null && <p>{t('pages.notes.showingTagNotes', { tag })}</p>}
            {tag === null && filter !== 'all' && (
              <p>{t('common.showingFilterNotes', { filter: filterLabel.toLocaleLowerCase() })}</p>
            )}
            <p className={styles.count}>
              {t('pages.notes.loadedSummary', {
                shown: items.length.toLocaleString(getDateLocale()),
                total: passing.length.toLocaleString(getDateLocale()),
              })}
            </p>
            {items.length < passing.length && (
              <Button size="small" icon={ChevronDown} onClick={() => setMore({ question, pages: pages + 1 })}>
                {t('pages.notes.loadMore')}
              </Button>
            )}
          </footer>
        )}
        {colorMenu && (
          <NoteColorMenu
            at={colorMenu}
            currentColorId={colorOf(colorMenu.noteId)}
            onSelect={(colorId) => void color(colorMenu.noteId, colorId).catch(ignoreFailure)}
            onClose={() => setColorMenu(null)}
          />
        )}
      </section>
    </>
  );
}

const noteFilters = (
  { manuscripts, chapters }: Terminology,
  t: Translator,
): { value: NoteFilterKey; label: string }[] => [
  { value: 'all', label: t('pages.notes.filters.all') },
  { value: 'standalone', label: t('pages.notes.filters.standalone') },
  { value: 'manuscript', label: t('pages.notes.filters.manuscript', { manuscript: manuscripts }) },
  { value: 'chapter', label: t('pages.notes.filters.chapter', { chapter: chapters }) },
  { value: 'article', label: t('pages.notes.filters.article') },
  { value: 'linked', label: t('pages.notes.filters.linked') },
];

const NOTHING = { links: [], characters: [], locations: [], timelineEvents: [] };

/** What ties notes to the rest of the project; nothing until all of it is there. */
function useProjectConnections(projectId: string) {
  const { value: links } = useStoryList('link', projectId);
  const { value: characters } = useStoryList('character', projectId);
  const { value: locations } = useStoryList('location', projectId);
  const { value: timelineEvents } = useStoryList('timeline_event', projectId);
  return useMemo(
    () =>
      links && characters && locations && timelineEvents
        ? { links, characters, locations, timelineEvents }
        : NOTHING,
    [links, characters, locations, timelineEvents],
  );
}

/** Once for each panel, with the documents that it begins with. */
function useLegacyColors({ documents, onDocumentsChanged }: NotesPanelProperties): void {
  const isDone = useRef(false);
  useEffect(() => {
    if (isDone.current) return;
    isDone.current = true;
    moveLegacyNoteColors(documents).then(
      (changed) => changed && onDocumentsChanged(changed),
      () => {}, // the notes that are left are taken up by the next panel
    );
  }, [documents, onDocumentsChanged]);
}
