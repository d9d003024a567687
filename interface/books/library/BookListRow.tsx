/*
 * Shows one book as a row of the list view, with the same shared figures and buttons as the grid
 * card. The row keeps no state: it opens the book from the cover or the text, and passes a new
 * status to the page. The kind stands in the line of figures, and its label is looked up for the
 * open workspace.
 */
import { useTranslation } from '../../i18n';
import { BookCover } from '../../preview/covers/BookCover';
import { useOpenWorkspace } from '../../session/openWorkspace';
import { getLocalizedManuscriptKindLabel } from '../kinds/kindLabels';
import { BookStatusPicker } from '../status/BookStatusPicker';
import { BookActions, type BookCardProperties, BookFigures } from './BookCard';
import styles from './BookListRow.module.css';

export function BookListRow({
  manuscript,
  stats,
  terms,
  onSelectDocument,
  onChooseCover,
  onCreateChapter,
  onDelete,
  onStatusChange,
}: BookCardProperties) {
  const t = useTranslation();
  // The author's own kinds are stored per database path, so the label lookup gets the path as well
  // as the kind's id.
  const { databasePath } = useOpenWorkspace();
  const { id, title, subtitle, coverImagePath, manuscriptKind, manuscriptStatus, updatedAt } = manuscript;
  // The root is an `li`, so the row needs a list around it; `ManuscriptsPage` uses a `ul` for this
  // view. A book without a kind passes an empty value on to `BookFigures`, which then leaves out
  // that part.
  return (
    <li className={styles.row}>
      <BookCover
        interactive
        thumbnail
        size="xs"
        {...{ title, coverImagePath }}
        coverRevision={updatedAt}
        onClick={() => onSelectDocument(id)}
      />
      <div className={styles.text}>
        {/* The button covers the whole text area; the status picker lies on top of it. */}
        <button type="button" onClick={() => onSelectDocument(id)} className={styles.open}>
          <b>{title}</b>
          {subtitle && <span>{subtitle}</span>}
        </button>
        <p>
          <BookStatusPicker
            compact
            status={manuscriptStatus}
            onChange={(status) => onStatusChange(id, status)}
            className={styles.status}
          />
          <BookFigures
            {...{ stats, terms }}
            kind={manuscriptKind && getLocalizedManuscriptKindLabel(manuscriptKind, t, databasePath)}
          />
        </p>
      </div>
      <BookActions
        {...{ manuscript, terms, onChooseCover, onCreateChapter, onDelete }}
        className={styles.actions}
      />
    </li>
  );
}
