import { StickyNote } from 'lucide-react';
import { type ComponentType, useMemo } from 'react';
import { getDateLocale, useTranslation } from '../../i18n';
import { TagChipList, useTagsEnabled } from '../../storybible/tags';
import { classes, tooltip } from '../../ui';
import { excerpt } from '../excerpt';
import { getNoteColorStyles } from './noteColors';
import { getNoteParentConnection, type NoteConnection } from './noteConnections';
import { formatShortDate } from './noteDates';
import {
  NoteConnectionChip,
  NoteConnectionChips,
  NoteDeleteButton,
  type NoteListActions,
  type NoteListItem,
  NoteMeta,
  NotePreview,
  NoteTagChips,
} from './notePieces';
import type { NotesViewMode } from './notesViewMode';
import styles from './noteViews.module.css';

interface ItemProperties {
  item: NoteListItem;
  actions: NoteListActions;
}

/** Renders the notes in the given order. It has no state: clicks call the functions in `actions`. */
export function NotesView({
  mode,
  items,
  actions,
  onBackgroundPointerDown,
}: {
  mode: NotesViewMode;
  items: readonly NoteListItem[];
  actions: NoteListActions;
  onBackgroundPointerDown(): void;
}) {
  const Note = views[mode];
  return (
    <ul
      className={styles[mode]}
      onPointerDown={(event) => event.target === event.currentTarget && onBackgroundPointerDown()}
    >
      {items.map((item) => {
        const { id } = item.note;
        return (
          <li
            key={id}
            data-highlighted={id === actions.highlightedNoteId || undefined}
            data-colored={actions.noteUsesColor(id) || undefined}
            onContextMenu={(event) => actions.onNoteContextMenu(event, id)}
            className={classes(
              styles.note,
              actions.noteUsesColor(id) && getNoteColorStyles(actions.getNoteColorId(id)),
            )}
          >
            <Note item={item} actions={actions} />
          </li>
        );
      })}
    </ul>
  );
}

const usePreview = (content: string): string => useMemo(() => excerpt(content), [content]);

function NoteComfortableRow({ item: { note, connections }, actions }: ItemProperties) {
  return (
    <>
      <StickyNote />
      <div>
        <button type="button" className={styles.open} onClick={() => actions.onOpen(note.id)}>
          <h3>{note.title}</h3>
          <NotePreview preview={usePreview(note.content)} lines={2} />
        </button>
        <div className={styles.facts}>
          <div className={styles.chips}>
            <NoteConnectionChips
              connections={connections}
              limit={4}
              onConnectionClick={actions.onConnectionClick}
            />
            <NoteTagChips note={note} />
          </div>
          <NoteMeta note={note} />
        </div>
      </div>
      <NoteDeleteButton note={note} onDelete={actions.onDelete} />
    </>
  );
}

function NoteGridCard({ item: { note, connections }, actions }: ItemProperties) {
  return (
    <>
      <button type="button" className={styles.open} onClick={() => actions.onOpen(note.id)}>
        <h3>
          <StickyNote />
          <span>{note.title}</span>
        </h3>
        <NotePreview preview={usePreview(note.content)} lines={4} />
      </button>
      <div className={styles.chips}>
        <NoteConnectionChips
          connections={connections}
          limit={3}
          onConnectionClick={actions.onConnectionClick}
        />
        <NoteTagChips note={note} />
      </div>
      <NoteMeta note={note} />
      <NoteDeleteButton note={note} onDelete={actions.onDelete} />
    </>
  );
}

function NoteCompactRow({ item: { note, connections }, actions }: ItemProperties) {
  const t = useTranslation();
  return (
    <>
      <StickyNote />
      <button type="button" className={styles.open} onClick={() => actions.onOpen(note.id)}>
        <h3>{note.title}</h3>
      </button>
      <PrimaryTie item={{ note, connections }} actions={actions} />
      <span className={styles.words}>
        {note.wordCount > 0 ? t('editor.panel.wordsShort', { count: note.wordCount }) : '—'}
      </span>
      <span className={styles.date}>{formatShortDate(note.updatedAt, t)}</span>
      <NoteDeleteButton compact note={note} onDelete={actions.onDelete} />
    </>
  );
}

/** A connection or a tag of the note: a compact row has room for only one. */
function PrimaryTie({ item: { note, connections }, actions }: ItemProperties) {
  const t = useTranslation();
  const hasTags = useTagsEnabled() && Boolean(note.canonicalTags?.length);
  const connection = connections.find(({ origin }) => origin === 'direct') ?? connections[0];
  if (connection) return <NoteConnectionChip connection={connection} onClick={actions.onConnectionClick} />;
  if (hasTags) return <TagChipList interactive tags={note.canonicalTags ?? []} limit={1} />;
  return <span className={styles.alone}>{t('common.standalone')}</span>;
}

const BOARD_PREVIEW_LENGTH = 320;
const UNNAMED = ['', 'new note', 'untitled note'];
const hasDistinctTitle = (title: string): boolean => !UNNAMED.includes(title.trim().toLowerCase());

function NoteColorfulCard({ item: { note, connections }, actions }: ItemProperties) {
  const t = useTranslation();
  const preview = usePreview(note.content);
  const isNamed = hasDistinctTitle(note.title);
  const parent = getNoteParentConnection(connections);
  const others = connections.filter(
    ({ category }) => !['manuscript', 'chapter', 'article'].includes(category),
  );
  const hasTags = useTagsEnabled() && Boolean(note.canonicalTags?.length);
  return (
    <>
      <button type="button" className={styles.open} onClick={() => actions.onOpen(note.id)}>
        {isNamed && <h3>{note.title}</h3>}
        {preview !== '' && (
          <p>
            {preview.slice(0, BOARD_PREVIEW_LENGTH)}
            {preview.length > BOARD_PREVIEW_LENGTH && '…'}
          </p>
        )}
        {preview === '' && !isNamed && <em>{t('common.emptyNote')}</em>}
      </button>
      {others.length > 0 && (
        <div className={styles.chips}>
          {others.map((connection) => (
            <NoteConnectionChip
              key={connection.key}
              connection={connection}
              onClick={actions.onConnectionClick}
            />
          ))}
        </div>
      )}
      <dl>
        <dt>{t('pages.notes.totalWords')}</dt>
        <dd>{note.wordCount.toLocaleString(getDateLocale())}</dd>
        <dt>{t(parent?.origin === 'context' ? 'pages.notes.contextLabel' : 'pages.notes.linkedLabel')}</dt>
        <dd>
          {parent ? (
            <ParentButton connection={parent} actions={actions} />
          ) : (
            <em>{t('common.standalone')}</em>
          )}
        </dd>
        {hasTags && (
          <>
            <dt>{t('pages.notes.tags')}</dt>
            <dd>
              <NoteTagChips note={note} />
            </dd>
          </>
        )}
      </dl>
      <NoteDeleteButton note={note} onDelete={actions.onDelete} />
    </>
  );
}

const ParentButton = ({ connection, actions }: { connection: NoteConnection; actions: NoteListActions }) => (
  <button
    type="button"
    {...tooltip(`${connection.kindLabel}: ${connection.title}`)}
    onClick={(event) => actions.onConnectionClick(event, connection)}
  >
    {connection.title}
  </button>
);

const views: Record<NotesViewMode, ComponentType<ItemProperties>> = {
  comfortable: NoteComfortableRow,
  grid: NoteGridCard,
  compact: NoteCompactRow,
  colorful: NoteColorfulCard,
};
