import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, IconButton, List, Row, tooltip } from '../../ui';
import styles from './ChapterNotesPanel.module.css';

export function RailNoteList({
  notes,
  active,
  describeParent,
  isBusy,
  isActiveUnsaved,
  onOpen,
  onDelete,
}: {
  notes: readonly DocumentRecord[];
  active: DocumentRecord | undefined;
  describeParent(note: DocumentRecord): string;
  isBusy: boolean;
  /** Whether the open note has unsaved changes. It can only be deleted once they are saved. */
  isActiveUnsaved: boolean;
  onOpen(id: string): void;
  onDelete(id: string): void;
}) {
  const t = useTranslation();
  const [deletingId, setDeletingId] = useState<string | null>(null);
  const confirmation = (note: DocumentRecord) => {
    const mustWait = note === active && isActiveUnsaved;
    return (
      <>
        <Button
          size="small"
          tone="danger"
          disabled={isBusy || mustWait}
          {...(mustWait && tooltip(t('ai.chapterNotes.unsaved')))}
          onClick={() => onDelete(note.id)}
        >
          {t('ai.chapterNotes.confirmDelete')}
        </Button>
        <Button size="small" tone="plain" onClick={() => setDeletingId(null)}>
          {t('ai.chapterNotes.cancel')}
        </Button>
      </>
    );
  };
  return (
    <List className={styles.notes}>
      {notes.map((note) => (
        <Row
          key={note.id}
          current={note === active}
          title={note.title}
          detail={describeParent(note)}
          onClick={() => onOpen(note.id)}
          actions={
            deletingId === note.id ? (
              confirmation(note)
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
  );
}
