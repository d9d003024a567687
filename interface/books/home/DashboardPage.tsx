/*
 * Draws the home page from the project's document list and the widget choices kept for that
 * project. `DashboardPage` filters out the books, makes the writing session and decides which
 * widgets appear. It hands both to the smaller components, which report clicks through the
 * callbacks in the properties. Pins and hidden widgets arrive through `useHomePreferences`, so a
 * changed preference redraws the page without passing through the parent. `YourBooks` also
 * measures its own row to decide how many cards to draw.
 */
import { ArrowRight, BookOpen, FileText, Flame, LibraryBig, PenLine, Plus } from 'lucide-react';
import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { isNewsletterManuscript } from '../../../shared/books/classification';
import type { DocumentRecord, Terminology } from '../../../shared/records';
import { nounFor, useLocale } from '../../i18n';
import { createWritingSession, type WritingSession } from '../../journey/history';
import { HomeRankCard } from '../../journey/screens/JourneyRankCard';
import { openStatsJourneyTab } from '../../journey/statsTab';
import type { Gets } from '../../session/pageProperties';
import { useToday } from '../../session/today';
import { readWritingDestination } from '../../session/writingDestination';
import { Button, classes, EmptyState, PageHead } from '../../ui';
import page from '../../ui/pages.module.css';
import { CreateBookDialog } from '../kinds/CreateBookDialog';
import shelf from '../library/BookShelfCard.module.css';
import { sortManuscripts } from '../library/manuscriptOrder';
import { useBookChanges } from '../library/useBookChanges';
import styles from './DashboardPage.module.css';
import { getDailyQuote } from './dailyQuotes';
import { HomeBookShelfCard } from './HomeBookShelfCard';
import { type HomeWidgetKey, togglePinnedManuscript } from './homePreferences';
import { Momentum } from './Momentum';
import { countHomeBooksThatFit } from './shelfFit';
import { useHomePreferences } from './useHomePreferences';
import { CompactStat, Widget } from './Widget';

export interface DashboardPageProperties
  extends Gets<
    | 'onSelectDocument'
    | 'onSectionChange'
    | 'onDocumentsChanged'
    | 'onCreateManuscript'
    | 'onCreateChapter'
    | 'onDeleteDocument'
  > {
  /**
   * While this is null there is no button to resume writing, and books can't be added.
   */
  projectId: string | null;
  databasePath: string | null;
  documents: DocumentRecord[];
  terms: Terminology;
  /**
   * Turns off the rank card and the momentum widget. The snapshot of figures stays, because it
   * depends on its own widget key alone.
   */
  writingStatsEnabled: boolean;
}

/** The home page: a button to continue writing, statistics, and the latest books. */
export function DashboardPage(properties: DashboardPageProperties) {
  const { projectId, databasePath, documents, terms, writingStatsEnabled, onSectionChange } = properties;
  const { t } = useLocale();
  // Renders the page again at midnight, because word count, streak and quote change with the day.
  useToday();
  const { hiddenWidgets } = useHomePreferences(projectId);
  // Preferences list what is hidden, not what is shown, so a widget appears until its key is
  // stored there.
  const shows = (widget: HomeWidgetKey) => !hiddenWidgets.includes(widget);
  const session = createWritingSession(databasePath);
  // The tab is chosen before the section changes, so the choice is already made when the
  // statistics page opens.
  const openJourney = (tab: 'stats' | 'journey' | 'map') => {
    openStatsJourneyTab(tab);
    onSectionChange('writing-stats');
  };

  // Newsletters are left out here once, so the book count, the shelf and the number in the next
  // book's default title all agree.
  const books = useMemo(
    () => documents.filter((document) => document.type === 'manuscript' && !isNewsletterManuscript(document)),
    [documents],
  );
  // Both conditions must hold: the author wants statistics, and the widget isn't hidden for this
  // project.
  const showsRank = writingStatsEnabled && shows('authorRank');
  const showsMomentum = writingStatsEnabled && shows('momentum');
  // This is `false` when hidden, otherwise one element that is drawn in one place. Without rank
  // and momentum it sits in the page head; with either of them it moves to the side column. The
  // side column is left out when the rank card is the only one of the three shown.
  const stats = shows('compactStats') && <Snapshot {...{ documents, books, terms, session }} />;

  return (
    <div className={classes(page.content, styles.dashboard)}>
      <PageHead
        title={t(documents.length > 0 ? 'pages.home.welcomeBack' : 'pages.home.welcome')}
        line={documents.length > 0 && t('pages.home.welcomeHint')}
      >
        {!showsRank && !showsMomentum && stats}
      </PageHead>
      <ResumeButton {...properties} />
      <Saying />
      {showsRank && (
        <div className={styles.rank}>
          <HomeRankCard onOpenMap={() => openJourney('map')} onViewJourney={() => openJourney('journey')} />
        </div>
      )}
      {(showsRank ? stats || showsMomentum : showsMomentum) && (
        <div className={styles.side}>
          {stats}
          {showsMomentum && <Momentum session={session} onOpenHistory={() => openJourney('stats')} />}
        </div>
      )}
      {shows('yourBooks') && <YourBooks {...properties} books={books} />}
    </div>
  );
}

/** The number of books and chapters, today's words, and the writing streak. */
function Snapshot({
  documents,
  books,
  terms,
  session,
}: Pick<DashboardPageProperties, 'documents' | 'terms'> & {
  books: DocumentRecord[];
  session: WritingSession;
}) {
  const { t } = useLocale();
  // Chapters are counted over the whole document list, whichever manuscript they belong to.
  const chapters = documents.filter(({ type }) => type === 'chapter').length;
  // A streak of 0 is falsy, so it appears as a dash without a unit. A streak of 1 gets the number
  // and the noun for one day.
  const streak = session.getWritingStreakFromSession();
  return (
    <dl className={styles.stats}>
      <CompactStat icon={BookOpen} label={terms.manuscripts} value={books.length} />
      <CompactStat icon={FileText} label={terms.chapters} value={chapters} />
      <CompactStat icon={PenLine} label={t('pages.home.wordsToday')} value={session.getWordsWrittenToday()} />
      <CompactStat
        icon={Flame}
        label={t('pages.home.streak')}
        value={streak || '—'}
        suffix={streak ? nounFor(streak, t('pages.home.days')) : undefined}
      />
    </dl>
  );
}

function ResumeButton({
  projectId,
  databasePath,
  documents,
  onSelectDocument,
}: Pick<DashboardPageProperties, 'projectId' | 'databasePath' | 'documents' | 'onSelectDocument'>) {
  const { t } = useLocale();
  // Without a database path or a project there is no place to look up, and `point` stays falsy.
  // The lookups below then pass that on instead of searching.
  const point =
    databasePath && projectId && readWritingDestination(localStorage, databasePath, projectId, documents);
  const find = (id: string) => documents.find((document) => document.id === id);
  const book = point && find(point.bookId);
  // This name hides the browser's global `document` inside the component. It can be the same
  // object as `book` when the book itself was open; then the title is shown once instead of as
  // "Low Water / Ebb".
  const document = point && find(point.documentId);
  // A remembered place can outlive its documents. If the book or the document is no longer in the
  // list, no button is drawn.
  if (!book || !document) return null;
  return (
    <button type="button" onClick={() => onSelectDocument(document.id)} className={styles.resume}>
      <BookOpen />
      <span>
        <small>{t('pages.home.continueWhereLeftOff')}</small>
        <b>
          {book.title}
          {document !== book && (
            <>
              <i> / </i>
              {document.title}
            </>
          )}
        </b>
      </span>
      <ArrowRight />
    </button>
  );
}

function Saying() {
  const { locale, t } = useLocale();
  // The date defaults to now, so a redraw on another day is enough to change the quote.
  const { text, attribution } = getDailyQuote(locale);
  return (
    <blockquote className={styles.saying}>
      <p>{t('common.quoted', { text })}</p>
      <footer className="meta">— {attribution}</footer>
    </blockquote>
  );
}

function YourBooks({
  books,
  projectId,
  documents,
  terms,
  onSelectDocument,
  onSectionChange,
  onDocumentsChanged,
  onCreateManuscript,
  onCreateChapter,
  onDeleteDocument,
}: DashboardPageProperties & { books: DocumentRecord[] }) {
  const { t } = useLocale();
  const { pinnedManuscriptIds: pinnedIds } = useHomePreferences(projectId);
  // `changes` goes to each card, while the cover dialog is drawn once below the shelf and shared
  // by them.
  const { coverDialog, ...changes } = useBookChanges({ projectId, documents, onDocumentsChanged });
  const [isCreating, setIsCreating] = useState(false);
  const row = useRef<HTMLDivElement>(null);
  // Width 0 stands for a row not yet measured, which gives five books. That number stays where
  // `ResizeObserver` doesn't exist, as in a test page.
  const [fitting, setFitting] = useState(() => countHomeBooksThatFit(0));
  // Sorting comes before the cut to `fitting`, so pinned books are the last to drop off a narrow
  // shelf.
  const sorted = useMemo(() => sortManuscripts(books, 'newest', { pinnedIds }), [books, pinnedIds]);
  const hasBooks = books.length > 0;

  // A layout effect runs before the browser paints, so the shelf doesn't first flash with the
  // wrong number of cards. It depends on `hasBooks` because the row exists only when there are
  // books: adding the first one must start the observer, and removing the last one must disconnect
  // it.
  useLayoutEffect(() => {
    if (!hasBooks || !row.current || typeof ResizeObserver === 'undefined') return;
    const measure = () => setFitting(countHomeBooksThatFit(row.current?.clientWidth ?? 0));
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(row.current);
    return () => observer.disconnect();
  }, [hasBooks]);

  function togglePinned(bookId: string) {
    try {
      // Passing the current books lets the ids of deleted ones drop out of the stored list.
      // Storage is written before the change event is sent, so when writing throws, no event
      // follows and the shelf keeps its order.
      togglePinnedManuscript(projectId, bookId, books);
    } catch {
      // Local storage is full or disabled: the book stays pinned or unpinned, as it was.
    }
  }
  // One button for two places: the widget's head when there are books, the empty state when there
  // are none.
  const addBook = (
    <Button icon={Plus} disabled={!projectId} onClick={() => setIsCreating(true)}>
      {t('pages.home.addBook')}
    </Button>
  );

  return (
    <Widget
      title={t('pages.home.yourBooks')}
      icon={LibraryBig}
      className={styles.books}
      action={
        hasBooks && (
          <>
            {books.length > fitting && (
              <Button tone="plain" onClick={() => onSectionChange('manuscripts')}>
                {t('pages.home.viewAllBooks')}
              </Button>
            )}
            {addBook}
          </>
        )
      }
    >
      {hasBooks ? (
        <div ref={row} className={shelf.shelf}>
          {sorted.slice(0, fitting).map((book) => (
            <HomeBookShelfCard
              key={book.id}
              manuscript={book}
              {...{ documents, terms, onSelectDocument, onCreateChapter }}
              {...changes}
              onDelete={onDeleteDocument}
              isPinned={pinnedIds.includes(book.id)}
              onTogglePinned={togglePinned}
            />
          ))}
        </div>
      ) : (
        <EmptyState icon={BookOpen} action={addBook}>
          {t('pages.home.noManuscriptsYet', { manuscripts: terms.manuscripts.toLowerCase() })}
        </EmptyState>
      )}
      <CreateBookDialog
        open={isCreating}
        projectId={projectId}
        termsNewManuscript={terms.newManuscript}
        defaultTitle={`${terms.manuscript} ${books.length + 1}`}
        onClose={() => setIsCreating(false)}
        onCreate={onCreateManuscript}
      />
      {coverDialog}
    </Widget>
  );
}
