/*
 * Holds what the three book cards have in common: their properties, the line of figures and the
 * buttons. Nothing here changes a book. Each button passes the book's id to a callback that comes
 * down from the page through the card, and the figures arrive already counted in `stats`.
 */
import { Trash2 } from 'lucide-react';
import type { DocumentRecord, ManuscriptStatus, Terminology } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import type { SessionCallbacks } from '../../session/pageProperties';
import { Button, IconButton } from '../../ui';
import { getChapterWord } from '../tree/chapterWord';
import type { BookStats } from './bookStats';

/** The properties that shelf cards, grid cards and list rows share. */
export interface BookCardProperties extends Pick<SessionCallbacks, 'onSelectDocument'> {
  manuscript: DocumentRecord;
  /**
   * Counted by the page for all books at once, so a card doesn't search the documents itself.
   */
  stats: BookStats;
  terms: Terminology;
  onChooseCover(bookId: string): void;
  onCreateChapter(bookId: string): void;
  onDelete(bookId: string): void;
  onStatusChange(bookId: string, status: ManuscriptStatus): void;
}

/** "18 chapters · 41,206 words", after the book's kind if one is given. */
export function BookFigures({
  stats,
  terms,
  kind,
}: Pick<BookCardProperties, 'stats' | 'terms'> & { kind?: string | null }) {
  // The word count reaches the translation as finished text, with the separators of the date
  // locale. Without a kind, or with an empty one, the line starts directly with the chapters.
  const t = useTranslation();
  const { chapterCount, wordCount } = stats;
  return (
    <span className="meta number">
      {kind && `${kind} · `}
      {chapterCount} {getChapterWord(chapterCount, terms)} ·{' '}
      {t('editor.panel.words', { count: wordCount.toLocaleString(getDateLocale()) })}
    </span>
  );
}

/**
 * Separate from `BookActions` because shelf cards use this button alone, without the footer.
 */
export function AddChapterButton({
  manuscript,
  terms,
  onCreateChapter,
}: Pick<BookCardProperties, 'manuscript' | 'terms' | 'onCreateChapter'>) {
  return (
    <Button tone="plain" size="small" onClick={() => onCreateChapter(manuscript.id)}>
      + {terms.newChapter}
    </Button>
  );
}

/** The buttons of grid cards and list rows. Shelf cards have theirs on and below the cover. */
export function BookActions({
  manuscript,
  terms,
  onChooseCover,
  onCreateChapter,
  onDelete,
  className,
}: Pick<BookCardProperties, 'manuscript' | 'terms' | 'onChooseCover' | 'onCreateChapter' | 'onDelete'> & {
  /**
   * Each kind of card places the footer with a class from its own stylesheet.
   */
  className?: string;
}) {
  const t = useTranslation();
  // The label of the delete button includes the book's title, as a page shows many of these
  // buttons and they would otherwise share one name. The tooltip uses the project's word for a
  // book instead.
  return (
    <footer className={className}>
      <AddChapterButton {...{ manuscript, terms, onCreateChapter }} />
      <Button tone="plain" size="small" onClick={() => onChooseCover(manuscript.id)}>
        {t('pages.manuscripts.cover')}
      </Button>
      <IconButton
        icon={Trash2}
        label={`${t('common.delete')} ${manuscript.title}`}
        data-tooltip={t('pages.manuscripts.deleteManuscript', {
          manuscript: terms.manuscript.toLowerCase(),
        })}
        onClick={() => onDelete(manuscript.id)}
      />
    </footer>
  );
}
