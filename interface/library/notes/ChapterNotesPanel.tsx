import { Plus } from 'lucide-react';
import { memo, useMemo, useState } from 'react';
import { flattenBookChapters } from '../../../shared/books/bookStructure';
import { documentIndex } from '../../../shared/books/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { getNoteParent } from '../../session/documentList';
import type { SessionCallbacks } from '../../session/pageProperties';
import { Button, SegmentedControl, useOpener } from '../../ui';
import styles from './ChapterNotesPanel.module.css';
import { NewNoteForm } from './NewNoteForm';
import { NoteEditor } from './NoteEditor';
import { RailNoteList } from './RailNoteList';
import type { NotesListScope, NotesOwner } from './railNotes';
import { useRailNotes } from './useRailNotes';

export interface ChapterNotesPanelProperties
  extends NotesOwner,
    Pick<SessionCallbacks, 'onDocumentsChanged' | 'onDocumentDeleted' | 'onDocumentSaved'> {
  databasePath: string | null;
  documents: DocumentRecord[];
  /** The note whose link the author has clicked. `sequence` grows with each click, even on the same link. */
  openRequest: { noteId: string; sequence: number } | null;
}

/** The notes of a chapter or its book. Memoized, because the right sidebar renders often during typing. */
export const ChapterNotesPanel = memo((panel: ChapterNotesPanelProperties) => {
  const [scope, setScope] = useState<NotesListScope>('chapter');
  const { chapter, bookId, connectionScope } = panel;
  // Resets the state for another chapter, book or character. Only the choice between chapter and book stays.
  const ownerKey = JSON.stringify([chapter?.id, bookId, connectionScope?.characterId]);
  return <NotesBeside key={ownerKey} {...panel} scope={scope} setScope={setScope} />;
});

function NotesBeside({
  scope,
  setScope,
  ...panel
}: ChapterNotesPanelProperties & { scope: NotesListScope; setScope(scope: NotesListScope): void }) {
  const { chapter, bookId, documents, connectionScope } = panel;
  const t = useTranslation();
  const [isActiveUnsaved, setIsActiveUnsaved] = useState(false);
  const { notes, active, isFormOpen, setIsFormOpen, isBusy, ...rail } = useRailNotes(panel, scope, setScope);
  const opener = useOpener(isFormOpen);
  const book = useMemo(() => {
    const found = documentIndex(documents)(bookId ?? '');
    return found?.type === 'manuscript' ? found : null;
  }, [documents, bookId]);
  const chapters = useMemo(
    () => (book ? flattenBookChapters(book.id, documents).filter(({ type }) => type === 'chapter') : []),
    [book, documents],
  );

  const describeParent = (note: DocumentRecord) => {
    if (scope === 'chapter') return '';
    const parent = getNoteParent(note, documents);
    if (!parent) return t('ai.chapterNotes.unlinked');
    return parent.type === 'manuscript' ? t('ai.chapterNotes.bookNote') : parent.title;
  };
  return (
    <div className={styles.panel}>
      <header>
        <h2>{t('ai.rightSidebar.notes')}</h2>
        <Button
          ref={opener}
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
            rail.open(null);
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
          {...{ chapter, book, chapters, isBusy }}
          onCreate={rail.create}
          onCancel={() => setIsFormOpen(false)}
        />
      )}
      {!chapter && !connectionScope && <p className={styles.notice}>{t('ai.chapterNotes.selectChapter')}</p>}
      {chapter && notes.length === 0 && (
        <p className={styles.notice}>
          {t(scope === 'all' ? 'ai.chapterNotes.emptyAll' : 'ai.chapterNotes.empty')}
        </p>
      )}
      {rail.hasFailed && (
        <p role="alert" className={styles.error}>
          {t('ai.chapterNotes.error')}
        </p>
      )}
      <RailNoteList
        {...{ notes, active, describeParent, isBusy, isActiveUnsaved }}
        onOpen={rail.open}
        onDelete={rail.remove}
      />
      {active && (
        <div ref={rail.editorArea}>
          <NoteEditor
            key={active.id}
            {...{ book, chapter, chapters, documents }}
            databasePath={panel.databasePath}
            note={active}
            onDocumentsChanged={panel.onDocumentsChanged}
            onDocumentSaved={panel.onDocumentSaved}
            onUnsavedChange={setIsActiveUnsaved}
          />
        </div>
      )}
    </div>
  );
}
