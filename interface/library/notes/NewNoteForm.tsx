import { useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, Select } from '../../ui';
import styles from './ChapterNotesPanel.module.css';
import { useNoteParentOptions } from './useNoteParentOptions';

/** Asks to which chapter, or to the book, a new note is attached. */
export function NewNoteForm({
  chapter,
  book,
  chapters,
  isBusy,
  onCreate,
  onCancel,
}: {
  chapter: DocumentRecord;
  book: DocumentRecord;
  chapters: DocumentRecord[];
  isBusy: boolean;
  onCreate(parentId: string): void;
  onCancel(): void;
}) {
  const t = useTranslation();
  const [parentId, setParentId] = useState(chapter.id);
  const parentOptions = useNoteParentOptions(book, chapter, chapters);
  const current = { value: chapter.id, label: t('ai.chapterNotes.currentChapter', { title: chapter.title }) };
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        onCreate(parentId);
      }}
      className={styles.form}
    >
      <Select
        autoFocus
        label={t('ai.chapterNotes.attachTo')}
        value={parentId}
        onChange={setParentId}
        options={[current, ...parentOptions.filter(({ value }) => value !== chapter.id)]}
      />
      <div>
        <Button size="small" tone="plain" disabled={isBusy} onClick={onCancel}>
          {t('ai.chapterNotes.cancel')}
        </Button>
        <Button size="small" tone="accent" type="submit" disabled={isBusy}>
          {t('ai.chapterNotes.create')}
        </Button>
      </div>
    </form>
  );
}
