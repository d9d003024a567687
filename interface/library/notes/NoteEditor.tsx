import { EditorContent } from '@tiptap/react';
import { Save } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { useOpenDocument } from '../../editor/panel/useSaveSession';
import { useTranslation } from '../../i18n';
import type { SessionCallbacks } from '../../session/pageProperties';
import { Button, onLeave } from '../../ui';
import { NoteDetails } from './NoteDetails';
import styles from './NoteEditor.module.css';
import { NoteMentions } from './NoteMentions';
import { useNoteSaving } from './useNoteSaving';

export interface NoteEditorProperties
  extends Pick<SessionCallbacks, 'onDocumentsChanged' | 'onDocumentSaved'> {
  databasePath: string | null;
  note: DocumentRecord;
  book: DocumentRecord | null;
  chapter: DocumentRecord | null;
  /** The book's chapters in reading order. */
  chapters: DocumentRecord[];
  documents: DocumentRecord[];
  /** Called when the note gets unsaved changes or has been saved. */
  onUnsavedChange(isUnsaved: boolean): void;
}

/** The editor of one note in the right sidebar. Give it the note's id as its `key`. */
export function NoteEditor(properties: NoteEditorProperties) {
  const { note, book, databasePath, onDocumentSaved, onUnsavedChange } = properties;
  const t = useTranslation();
  const { saving, editor, state, ...noteSaving } = useNoteSaving(note, databasePath, onDocumentSaved);
  const [hasFailed, setHasFailed] = useState(false);
  // In the first render, `saving` still has the previous note open, whose title must not be shown.
  const title = useOpenDocument(saving, ({ id, fields }) => (id === note.id ? fields.title : null));
  const isUnsaved = state !== 'saved';
  useEffect(() => onUnsavedChange(isUnsaved), [isUnsaved, onUnsavedChange]);

  return (
    <article className={styles.note}>
      <TitleField
        title={title ?? note.title}
        onChange={noteSaving.setTitle}
        // Not `commands.focus`: it waits for an animation frame, and the next key would still go into the title.
        onEnter={() => editor.view.focus()}
      />
      <EditorContent editor={editor} className={styles.text} />
      {book && (
        <NoteMentions
          editor={editor}
          note={note}
          bookId={book.id}
          documents={properties.documents}
          onFailure={setHasFailed}
        />
      )}
      <footer>
        {noteSaving.hasFailed || hasFailed ? (
          <p role="alert">{t('ai.chapterNotes.error')}</p>
        ) : (
          <p role="status">{t(`ai.chapterNotes.${state}`)}</p>
        )}
        <Button
          size="small"
          icon={Save}
          disabled={state !== 'unsaved'}
          onClick={() => void noteSaving.saveNow()}
        >
          {t('ai.chapterNotes.save')}
        </Button>
      </footer>
      <NoteDetails {...properties} isUnsaved={isUnsaved} onFailure={setHasFailed} />
    </article>
  );
}

/** An emptied title is saved as "New Note", but the field stays empty for as long as the author is in it. */
function TitleField({
  title,
  onChange,
  onEnter,
}: {
  title: string;
  onChange(title: string): void;
  onEnter(): void;
}) {
  const t = useTranslation();
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <input
      aria-label={t('ai.chapterNotes.title')}
      value={typed ?? title}
      onChange={({ target }) => {
        setTyped(target.value);
        onChange(target.value.trim() === '' ? t('ai.chapterNotes.newTitle') : target.value);
      }}
      onBlur={onLeave(() => setTyped(null))}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
        event.preventDefault();
        onEnter();
      }}
      className={styles.title}
    />
  );
}
