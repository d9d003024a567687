/*
 * Turns the documents into books and shows them twice from the same array: as a decorative shelf
 * of spines and as a list with words, chapters and goal. The first book sets the scale for the
 * spines, and when there is no book the section shrinks to its heading and a line for the empty
 * shelf.
 */
import { useMemo } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { useLocale } from '../../i18n';
import { tooltip } from '../../ui';
import { buildLivingBookshelfBooks } from '../books';
import { JourneySection } from './JourneySection';
import styles from './LivingBookshelfPanel.module.css';

/**
 * The number of colour tones that the spines rotate through by position: books 0 to 4 get tones 0
 * to 4, and book 5 starts again at 0.
 */
const SPINE_TONES = 5;

/** The height in pixels, with a minimum that keeps an empty book visible. */
export const getSpineHeight = (words: number, mostWords: number): number =>
  Math.round(Math.max(45, Math.round((words / Math.max(1, mostWords)) * 100)) * 1.4);

/** Every book as a spine, the higher the longer it is. */
export function LivingBookshelfPanel({
  documents,
  className,
}: {
  documents: DocumentRecord[];
  className?: string;
}) {
  const { t, dateLocale } = useLocale();
  // The books are rebuilt when the documents array is a different one, so a change made inside the
  // same array would not show up.
  const books = useMemo(() => buildLivingBookshelfBooks(documents), [documents]);
  // The first book has to be the longest, since its words count as 100 percent. With 1,000 words
  // it becomes 140 pixels high, a book of 500 words 70, and one of 100 words stops at the minimum
  // of 63. In any other order, spines could grow beyond 140.
  const [longest] = books;
  const wordsOf = (words: number) =>
    `${words.toLocaleString(dateLocale)} ${t('authorJourney.bookshelf.words')}`;
  return (
    <JourneySection
      title={t('authorJourney.bookshelf.title')}
      line={t(longest ? 'authorJourney.bookshelf.subtitle' : 'authorJourney.bookshelf.empty')}
      className={className}
    >
      {longest && (
        <>
          {/* Hidden from assistive technology, because the list below contains the same. */}
          <div aria-hidden="true" className={styles.shelf}>
            {books.map(({ id, title, words }, index) => (
              <span
                key={id}
                data-tone={index % SPINE_TONES}
                style={{ height: getSpineHeight(words, longest.words) }}
                {...tooltip(`${title} — ${wordsOf(words)}`)}
              >
                <span>{title}</span>
              </span>
            ))}
          </div>
          <ul className={styles.books}>
            {books.map(({ id, title, words, chapters, goalPercent }) => (
              <li key={id}>
                <b>{title}</b>
                <span>{wordsOf(words)}</span>
                <small>
                  {t(
                    chapters === 1 ? 'authorJourney.bookshelf.chapter' : 'authorJourney.bookshelf.chapters',
                    {
                      count: chapters,
                    },
                  )}
                </small>
                {goalPercent !== null && (
                  <small>{t('authorJourney.bookshelf.goalProgress', { percent: goalPercent })}</small>
                )}
              </li>
            ))}
          </ul>
        </>
      )}
    </JourneySection>
  );
}
