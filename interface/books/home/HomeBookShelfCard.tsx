/*
 * Wraps the library's shelf card for the home page, adding a pin button and working out the
 * figures that the card expects. The chapters come from the full document list, and the other card
 * properties pass through untouched. The pin's state belongs to the parent: a click reports the
 * book's id, and the new state returns as `isPinned`.
 */
import { Pin } from 'lucide-react';
import { useMemo } from 'react';
import { flattenBookChapters, sumWords } from '../../../shared/books/bookStructure';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { IconButton } from '../../ui';
import type { BookCardProperties } from '../library/BookCard';
import { BookShelfCard } from '../library/BookShelfCard';
import styles from './DashboardPage.module.css';

/** A book on the home shelf, which can be pinned to its front. */
export function HomeBookShelfCard({
  documents,
  isPinned,
  onTogglePinned,
  ...card
}: Omit<BookCardProperties, 'stats'> & {
  documents: DocumentRecord[];
  isPinned: boolean;
  onTogglePinned(bookId: string): void;
}) {
  const t = useTranslation();
  const { id } = card.manuscript;
  // Going through all documents for each card is costly, so the result is kept until the list or
  // the book changes. A book with one chapter of 1200 words gives a count of 1 and 1200 words.
  const stats = useMemo(() => {
    const chapters = flattenBookChapters(id, documents);
    return { chapterCount: chapters.length, wordCount: sumWords(chapters) };
  }, [id, documents]);
  return (
    <BookShelfCard
      {...card}
      stats={stats}
      pin={
        <IconButton
          size="small"
          icon={Pin}
          pressed={isPinned}
          label={t(`pages.home.${isPinned ? 'unpinManuscript' : 'pinManuscript'}`)}
          onClick={() => onTogglePinned(id)}
          className={styles.pin}
        />
      }
    />
  );
}
