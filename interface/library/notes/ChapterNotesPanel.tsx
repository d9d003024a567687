import { Plus, Trash2 } from 'lucide-react';
import { memo, useEffect, useMemo, useRef, useState } from 'react';
import { flattenBookChapters } from '../../../shared/books/bookStructure';
import { documentIndex } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { getNoteParent } from '../../session/documentList';
import { useDocumentDeletion } from '../../session/navigation/useDocumentDeletion';
import type { SessionCallbacks } from '../../session/pageProperties';
import { Button, IconButton, List, Row, SegmentedControl, tooltip } from '../../ui';
import styles from './ChapterNotesPanel.module.css';
import { NewNoteForm } from './NewNoteForm';
import { NoteEditor } from './NoteEditor';
import { listRailNotes, type NotesListScope, type NotesPlace, resolveRequestedNote } from './railNotes';

export interface ChapterNotesPanelProperties
  extends NotesPlace,
    Pick<SessionCallbacks, 'onDocumentsChanged' | 'onDocumentDeleted' | 'onDocumentSaved'> {
  /** The workspace. */
  databasePath: string | null;
  documents: DocumentRecord[];
  /** A link that was followed: `sequence` rises with each, also to the same note. */
  openRequest: { noteId: string; sequence: number } | null;
}

/** The notes of a chapter or its book, beside the text. The rail is drawn with every key typed there, the notes not. */
export const ChapterNotesPanel = memo((panel: ChapterNotesPanelProperties) => {
  const [scope, setScope] = useState<NotesListScope>('chapter');
  const { chapter, bookId, connectionScope } = panel;
  // Another place begins anew; only the choice between chapter and book stays.
  const place = JSON.stringify([chapter?.id, bookId, connectionScope?.characterId]);
  return <NotesBeside key={place} {...panel} scope={scope} setScope={setScope} />;
});

function NotesBeside({
  scope,
  setScope,
  ...panel
}: ChapterNotesPanelProperties & { scope: NotesListScope; setScope(scope: NotesListScope): void }) {
  const { chapter, bookId, documents, connectionScope, openRequest } = panel;
  const t = useTranslation();
  const [activeId, setActiveId] = useState<string | null>(null);
  const [isFormOpen, setIsFormOpen] = useState(false);
  const [deletingId, setDeletingId] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const [isActiveUnsaved, setIsActiveUnsaved] = useState(false);
  const editorArea = useRef<HTMLDivElement>(null);

  const book = useMemo(() => {
    const found = documentIndex(documents)(bookId ?? '');
    return found?.type === 'manuscript' ? found : null;
  }, [documents, bookId]);
  const chapters = useMemo(
    () => (book ? flattenBookChapters(book.id, documents).filter(({ type }) => type === 'chapter') : []),
    [book, documents],
  );
  const requested = resolveRequestedNote(openRequest?.noteId, panel, documents);
  const notes = listRailNotes(scope, panel, requested, documents);
  const active = notes.find(({ id }) => id === activeId);

  /** The note whose title takes the focus as soon as it is shown. */
  const [wanted, setWanted] = useState({ id: '', count: 0 });
  const show = (note: DocumentRecord) => {
    setScope(!connectionScope && note.parentId === chapter?.id ? 'chapter' : 'all');
    setActiveId(note.id);
    setIsFormOpen(false);
    setDeletingId(null);
    setWanted(({ count }) => ({ id: note.id, count: count + 1 }));
  };
  // Once for each request, whatever changes around it later.
  useEffect(() => {
    if (requested) show(requested);
  }, [openRequest?.sequence]);
  const isWantedShown = active?.id === wanted.id;
  useEffect(() => {
    const title = isWantedShown && editorArea.current?.querySelector('input');
    if (!title) return;
    title.scrollIntoView({ block: 'nearest' });
    title.focus({ preventScroll: true });
    // A new note has no name yet: the first letter replaces what stands there.
    if (title.value === t('ai.chapterNotes.newTitle')) title.select();
  }, [isWantedShown, wanted]);

  /** One at a time; a failure is told in the panel. */
  async function attempt(work: () => Promise<void>) {
    if (isBusy) return;
    setIsBusy(true);
    setHasFailed(false);
    await work().catch(() => setHasFailed(true));
    setIsBusy(false);
  }
  const create = (parentId: string) =>
    attempt(async () => {
      if (!chapter) return;
      const { document, documents: changed } = await window.lorewick.documents.createWorkspaceDocument({
        projectId: chapter.projectId,
        type: 'note',
        parentId,
        title: t('ai.chapterNotes.newTitle'),
      });
      panel.onDocumentsChanged(changed);
      if (parentId !== chapter.id) setScope('all');
      setActiveId(document.id);
      setIsFormOpen(false);
      setWanted(({ count }) => ({ id: document.id, count: count + 1 }));
    });
  const deleteDocument = useDocumentDeletion(panel);
  const remove = (id: string) =>
    attempt(async () => {
      if (!(await deleteDocument(id))) return;
      setDeletingId(null);
      if (id === activeId) setActiveId(null);
    });

  const placeOf = (note: DocumentRecord) => {
    const parent = getNoteParent(note, documents);
    if (!parent) return t('ai.chapterNotes.unlinked');
    return parent.type === 'manuscript' ? t('ai.chapterNotes.bookNote') : parent.title;
  };
  return (
    <div className={styles.panel}>
      <header>
        <h2>{t('ai.rightSidebar.notes')}</h2>
        <Button
          size="small"
          tone="plain"
          icon={Plus}
          disabled={!chapter || !book || isBusy || isFormOpen}
          onClick={() => setIsFormOpen(true)}
        >
          {t('ai.chapterNotes.new')}
        </Button>
      </header>
      {chapter && book && (
        <SegmentedControl
          label={t('ai.chapterNotes.scope')}
          value={scope}
          onChange={(chosen) => {
            setScope(chosen);
            setActiveId(null);
          }}
          options={[
            { value: 'all', label: t('ai.chapterNotes.all') },
            { value: 'chapter', label: t('ai.chapterNotes.chapter') },
          ]}
          className={styles.scope}
        />
      )}
      {isFormOpen && chapter && book && (
        <NewNoteForm
          chapter={chapter}
          book={book}
          chapters={chapters}
          isBusy={isBusy}
          onCreate={(parentId) => void create(parentId)}
          onCancel={() => setIsFormOpen(false)}
        />
      )}
      {!chapter && !connectionScope && <p className={styles.notice}>{t('ai.chapterNotes.selectChapter')}</p>}
      {chapter && notes.length === 0 && (
        <p className={styles.notice}>
          {t(scope === 'all' ? 'ai.chapterNotes.emptyAll' : 'ai.chapterNotes.empty')}
        </p>
      )}
      {hasFailed && (
        <p role="alert" className={styles.error}>
          {t('ai.chapterNotes.error')}
        </p>
      )}
      <List className={styles.notes}>
        {notes.map((note) => (
          <Row
            key={note.id}
            current={note === active}
            title={note.title}
            detail={scope === 'all' && placeOf(note)}
            onClick={() => setActiveId(note.id)}
            actions={
              deletingId === note.id ? (
                <>
                  <Button
                    size="small"
                    tone="danger"
                    disabled={isBusy || (note === active && isActiveUnsaved)}
                    {...(note === active && isActiveUnsaved && tooltip(t('ai.chapterNotes.unsaved')))}
                    onClick={() => void remove(note.id)}
                  >
                    {t('ai.chapterNotes.confirmDelete')}
                  </Button>
                  <Button size="small" tone="plain" onClick={() => setDeletingId(null)}>
                    {t('ai.chapterNotes.cancel')}
                  </Button>
                </>
              ) : (
                <IconButton
                  size="small"
                  icon={Trash2}
                  label={t('ai.chapterNotes.delete')}
                  onClick={() => setDeletingId(note.id)}
                  className={styles.delete}
                />
              )
            }
          >
            {note.title}
          </Row>
        ))}
      </List>
      {active && (
        <div ref={editorArea}>
          <NoteEditor
            key={active.id}
            databasePath={panel.databasePath}
            note={active}
            book={book}
            chapter={chapter}
            chapters={chapters}
            documents={documents}
            onDocumentsChanged={panel.onDocumentsChanged}
            onDocumentSaved={panel.onDocumentSaved}
            onUnsavedChange={setIsActiveUnsaved}
          />
        </div>
      )}
    </div>
  );
}
