/*
 * Draws one book for the shelf view, the default one. Cover and title open the book, while
 * choosing a cover and deleting are offered on the cover itself, so only the button for a new
 * chapter stands below. Like the other cards, it keeps no state and reports each action to the
 * page with the book's id.
 */
import type { ReactNode } from 'react';
import { useTranslation } from '../../i18n';
import { BookCover } from '../../preview/covers/BookCover';
import { useOpenWorkspace } from '../../session/openWorkspace';
import { getLocalizedManuscriptKindLabel } from '../kinds/kindLabels';
import { BookStatusPicker } from '../status/BookStatusPicker';
import { AddChapterButton, type BookCardProperties, BookFigures } from './BookCard';
import styles from './BookShelfCard.module.css';

/** A book on the shelf: a large cover, with title, status and word count below. */
export function BookShelfCard({
  manuscript,
  stats,
  terms,
  pin,
  onSelectDocument,
  onChooseCover,
  onCreateChapter,
  onDelete,
  onStatusChange,
}: BookCardProperties & {
  /**
   * Placed beside the heading and not inside the title's button, so a control given here can be
   * clicked without opening the book.
   */
  pin?: ReactNode;
}) {
  const t = useTranslation();
  // Needed for the label of the kind, since the author's own kinds belong to one database path.
  const { databasePath } = useOpenWorkspace();
  const { id, title, subtitle, coverImagePath, manuscriptKind, manuscriptStatus, updatedAt } = manuscript;
  // The article is named after the book, so screen readers can tell the cards apart. Subtitle and
  // kind take up no line when they are missing.
  return (
    <article aria-label={title} className={styles.card}>
      <div className={styles.cover}>
        <BookCover
          interactive
          thumbnail
          {...{ title, coverImagePath }}
          coverRevision={updatedAt}
          onClick={() => onSelectDocument(id)}
          onChooseCover={() => onChooseCover(id)}
          onDelete={() => onDelete(id)}
        />
      </div>
      <div className={styles.name}>
        <h3>
          <button type="button" onClick={() => onSelectDocument(id)}>
            {title}
          </button>
        </h3>
        {pin}
      </div>
      {subtitle && <p className="meta">{subtitle}</p>}
      {manuscriptKind && (
        <p className="meta">{getLocalizedManuscriptKindLabel(manuscriptKind, t, databasePath)}</p>
      )}
      <BookStatusPicker
        compact
        status={manuscriptStatus}
        onChange={(status) => onStatusChange(id, status)}
        className={styles.status}
      />
      <BookFigures {...{ stats, terms }} />
      <AddChapterButton {...{ manuscript, terms, onCreateChapter }} />
    </article>
  );
}
