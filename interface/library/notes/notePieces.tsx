/*
 * Supplies the parts from which the views of the notes list are put together: preview, connection
 * chips, tags, word count with date, and delete button. They keep no state of their own: data
 * comes in as a note or its connections, and clicks go out through the callbacks of
 * `NoteListActions`. The connections are expected in the order that `getNoteConnections` gives
 * them, because the chips pick the first one.
 */
import { Trash2 } from 'lucide-react';
import type { MouseEvent } from 'react';
import type { DocumentRecord, NoteColorId } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import { TagChipList } from '../../storybible/tags';
import { classes, IconButton, tooltip } from '../../ui';
import type { NoteConnection } from './noteConnections';
import { formatRelativeDate } from './noteDates';
import styles from './noteViews.module.css';

export interface NoteListItem {
  note: DocumentRecord;
  /** The note's connections, with titles from `enrichConnectionTitle`. */
  connections: NoteConnection[];
}

/** The callbacks of a list of notes, and the state that its rows need. */
export interface NoteListActions {
  onOpen(noteId: string): void;
  onDelete(noteId: string): void;
  onConnectionClick(event: MouseEvent, connection: NoteConnection): void;
  onNoteContextMenu(event: MouseEvent, noteId: string): void;
  highlightedNoteId: string | null;
  getNoteColorId(noteId: string): NoteColorId;
  /** Whether the note has a coloured background, instead of that of the list. */
  noteUsesColor(noteId: string): boolean;
}

const describe = ({ kindLabel, title }: NoteConnection): string => `${kindLabel}: ${title}`;

/**
 * An empty preview shows a placeholder instead of a blank paragraph.
 */
export function NotePreview({ preview, lines }: { preview: string; lines: 2 | 4 }) {
  const t = useTranslation();
  return (
    <p className={classes(styles.preview, lines === 4 && styles.long)}>
      {preview || <em>{t('common.emptyNote')}</em>}
    </p>
  );
}

/** A button that opens a connected record. "Context" marks the document that the note is attached to. */
export function NoteConnectionChip({
  connection,
  withKind,
  onClick,
}: {
  connection: NoteConnection;
  /**
   * Shows the kind inside the chip. Without it the kind appears only in the tooltip, e.g.
   * "Chapter: Ebb".
   */
  withKind?: boolean;
  onClick: NoteListActions['onConnectionClick'];
}) {
  const t = useTranslation();
  return (
    <button
      type="button"
      data-category={connection.category}
      {...tooltip(describe(connection))}
      onClick={(event) => onClick(event, connection)}
      className={styles.chip}
    >
      {withKind && <small>{connection.kindLabel}</small>}
      <span>
        {connection.origin === 'context' && t('pages.notes.contextLabel')} {connection.title}
      </span>
    </button>
  );
}

/** The records that the author has linked, or else the document that the note is attached to. */
export function NoteConnectionChips({
  connections,
  limit,
  onConnectionClick,
}: {
  connections: readonly NoteConnection[];
  /**
   * Applies to direct links only.
   */
  limit: number;
  onConnectionClick: NoteListActions['onConnectionClick'];
}) {
  const t = useTranslation();
  const direct = connections.filter(({ origin }) => origin === 'direct');
  // With 5 direct links and a limit of 3 this is 2, shown as "+2" and the word for more. It is
  // zero or negative if all of them fit.
  const left = direct.length - limit;
  // Used only if there are no direct links. All connections are then context, and the first is the
  // parent itself, since its book is added after it.
  const [context] = connections;
  if (direct.length === 0 && context)
    return <NoteConnectionChip connection={context} onClick={onConnectionClick} />;
  // Here the note has no connections whatsoever.
  if (direct.length === 0)
    return (
      <span className={styles.chip} data-category="standalone">
        {t('common.standalone')}
      </span>
    );
  return (
    <>
      {direct.slice(0, limit).map((connection) => (
        <NoteConnectionChip
          key={connection.key}
          withKind
          connection={connection}
          onClick={onConnectionClick}
        />
      ))}
      {left > 0 && (
        <small>
          +{left} {t('common.more')}
        </small>
      )}
    </>
  );
}

/**
 * Shows the workspace's tags in `canonicalTags`, not the comma-separated text in `tags`. A note
 * without them passes an empty list.
 */
export const NoteTagChips = ({ note, limit = 3 }: { note: DocumentRecord; limit?: number }) => (
  <TagChipList interactive tags={note.canonicalTags ?? []} limit={limit} />
);

/**
 * The count is formatted before it goes into the translation, so the text receives a string with
 * separators. The age is worked out while rendering and stays as it is until the next render.
 */
export function NoteMeta({ note: { wordCount, updatedAt } }: { note: DocumentRecord }) {
  const t = useTranslation();
  return (
    <p className={styles.meta}>
      <span>
        {wordCount > 0
          ? t('editor.panel.words', { count: wordCount.toLocaleString(getDateLocale()) })
          : t('common.noContentYet')}
      </span>
      <span>{formatRelativeDate(updatedAt, t)}</span>
    </p>
  );
}

/**
 * Only reports the id; whatever deleting involves is up to `onDelete`. The title is part of the
 * label, so that the buttons of several notes can be told apart without seeing the rows.
 */
export function NoteDeleteButton({
  note: { id, title },
  onDelete,
  compact,
}: {
  note: DocumentRecord;
  onDelete: NoteListActions['onDelete'];
  compact?: boolean;
}) {
  const t = useTranslation();
  return (
    <IconButton
      icon={Trash2}
      size={compact ? 'small' : 'medium'}
      tone="danger"
      label={t('pages.notes.deleteAria', { title })}
      onClick={() => onDelete(id)}
      className={styles.delete}
    />
  );
}
