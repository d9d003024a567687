/*
 * Lays out one book for the grid view: cover, title, status, description and figures, with the
 * shared buttons below. It keeps no state; the cover and the title both open the book, and other
 * actions go to the page's callbacks with the book's id. Unlike the shelf card and the list row,
 * it doesn't show the book's kind.
 */
import { BookCover } from '../../preview/covers/BookCover';
import { Card } from '../../ui';
import { BookStatusPicker } from '../status/BookStatusPicker';
import { BookActions, type BookCardProperties, BookFigures } from './BookCard';
import styles from './BookGridCard.module.css';
import { getManuscriptDescription } from './bookStats';

/** A small cover with the book's description beside it. */
export function BookGridCard({
  manuscript,
  stats,
  terms,
  onSelectDocument,
  onChooseCover,
  onCreateChapter,
  onDelete,
  onStatusChange,
}: BookCardProperties) {
  // `updatedAt` also serves as the cover's revision, so a newly saved book gives the cover a new
  // value even if the image path is the same.
  const { id, title, subtitle, coverImagePath, manuscriptStatus, updatedAt } = manuscript;
  // Plain text made from the book's HTML content. It is null when there is no text, and then the
  // paragraph is left out.
  const description = getManuscriptDescription(manuscript);
  return (
    <Card className={styles.card}>
      <BookCover
        interactive
        thumbnail
        size="xs"
        {...{ title, coverImagePath }}
        coverRevision={updatedAt}
        onClick={() => onSelectDocument(id)}
        onChooseCover={() => onChooseCover(id)}
      />
      <div className={styles.text}>
        <header>
          <h3>
            <button type="button" onClick={() => onSelectDocument(id)}>
              {title}
            </button>
          </h3>
          <BookStatusPicker
            compact
            menuAlign="end"
            status={manuscriptStatus}
            onChange={(status) => onStatusChange(id, status)}
          />
        </header>
        {subtitle && <p className={styles.subtitle}>{subtitle}</p>}
        {description && <p className={styles.description}>{description}</p>}
        <BookFigures {...{ stats, terms }} />
      </div>
      <BookActions
        {...{ manuscript, terms, onChooseCover, onCreateChapter, onDelete }}
        className={styles.actions}
      />
    </Card>
  );
}
