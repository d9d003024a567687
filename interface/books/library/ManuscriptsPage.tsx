/*
 * Shows the project's library: it picks the books out of all documents, counts their figures, then
 * filters, sorts and cuts the list to the pages loaded so far. View and order are remembered
 * between visits, while the filter and the number of pages last only as long as the page is open.
 * Status and cover changes go through `useBookChanges`; deleting, opening and creating go to
 * callbacks from outside. The books shown derive from `documents`, so a change appears once the
 * parent passes new ones.
 */
import { BookOpen, LayoutGrid, LibraryBig, List as ListIcon, Plus } from 'lucide-react';
import { useMemo, useState } from 'react';
import { sumWords } from '../../../shared/books/bookStructure';
import { matchesManuscriptSectionVariant } from '../../../shared/books/classification';
import type { DocumentRecord, Terminology } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import type { Gets } from '../../session/pageProperties';
import { Button, EmptyState, PageHead, SegmentedControl } from '../../ui';
import page from '../../ui/pages.module.css';
import { CreateBookDialog } from '../kinds/CreateBookDialog';
import { ManageBookTypesDialog } from '../kinds/ManageBookTypesDialog';
import { useManuscriptKinds } from '../kinds/useManuscriptKinds';
import { BookGridCard } from './BookGridCard';
import grid from './BookGridCard.module.css';
import { BookListRow } from './BookListRow';
import { BookShelfCard } from './BookShelfCard';
import shelf from './BookShelfCard.module.css';
import { ALL_KINDS, buildBookStats, matchesKindFilter, NO_STATS } from './bookStats';
import { ManuscriptKindFilterMenu } from './ManuscriptKindFilterMenu';
import styles from './ManuscriptsPage.module.css';
import { type ManuscriptOrder, sortManuscripts } from './manuscriptOrder';
import { useBookChanges } from './useBookChanges';
import { type BooksView, booksOrder, readBooksView, writeBooksView } from './viewPreferences';

export interface ManuscriptsPageProperties
  extends Gets<
    'onCreateChapter' | 'onCreateManuscript' | 'onDeleteDocument' | 'onSelectDocument' | 'onDocumentsChanged'
  > {
  documents: DocumentRecord[];
  /**
   * While this is null, the button for a new book is disabled.
   */
  projectId: string | null;
  terms: Terminology;
}

/**
 * The number of books that each press of "Load more" adds. With 49 books, the first page shows 48
 * and the second adds the last one.
 */
const MANUSCRIPTS_PAGE_SIZE = 48;

/**
 * The keys are the values of `BooksView`, so a new view needs an entry here and in `LAYOUTS`. All
 * three components accept `BookCardProperties`, which lets one piece of JSX below draw any of
 * them.
 */
const CARDS = { shelf: BookShelfCard, grid: BookGridCard, list: BookListRow };
const LAYOUTS = { shelf: shelf.shelf, grid: grid.grid, list: undefined };

/** The books of the project, on a shelf, in a grid or as a list. */
export function ManuscriptsPage({
  documents,
  projectId,
  terms,
  onCreateChapter,
  onCreateManuscript,
  onDeleteDocument,
  onSelectDocument,
  onDocumentsChanged,
}: ManuscriptsPageProperties) {
  const t = useTranslation();
  const text = (key: string) => t(`pages.manuscripts.${key}`);
  // The function is passed, not called, so storage is read for the first render only. The same
  // goes for the order below.
  const [view, setView] = useState(readBooksView);
  const [order, setOrder] = useState(booksOrder.read);
  const [kind, setKind] = useState<string>(ALL_KINDS);
  // One state for both dialogs, so they can't be open together.
  const [opened, setOpened] = useState<'new book' | 'types' | null>(null);
  // `coverDialog` is taken out because the rest is spread onto each card, while the dialog is
  // rendered once at the end of the page.
  const { coverDialog, ...changes } = useBookChanges({ projectId, documents, onDocumentsChanged });

  const kinds = useManuscriptKinds();
  // "All" must stay first: the filter menu falls back to the first option. It must also stay in
  // the list, or the reset below would never settle.
  const options = [{ id: ALL_KINDS, label: text('all'), description: '', custom: false }, ...kinds];
  // Setting state while rendering makes React render again at once, before the outdated filter is
  // shown. It can't loop, because `ALL_KINDS` is among the options.
  if (!options.some(({ id }) => id === kind)) setKind(ALL_KINDS); // the chosen kind was removed under "Manage types"

  // Manuscripts of other sections, such as newsletters, are left out. The memo keeps the same
  // array between renders, so that the two memos below don't run again without need.
  const books = useMemo(
    () =>
      documents.filter(
        (document) => document.type === 'manuscript' && matchesManuscriptSectionVariant(document, 'books'),
      ),
    [documents],
  );
  // Needs all documents, not just the books, because chapters and parts are documents of their
  // own.
  const stats = useMemo(() => buildBookStats(books, documents), [books, documents]);
  const found = useMemo(
    () =>
      sortManuscripts(
        books.filter((book) => matchesKindFilter(book, kind)),
        order,
      ),
    [books, kind, order],
  );

  // Pagination: when filters, order or view change, the list starts at its first page again.
  const listKey = JSON.stringify([kind, projectId, order, view]);
  // The number of pages is stored with the key of the list it was loaded for, so no effect is
  // needed to reset it.
  const [more, setMore] = useState({ listKey, pages: 1 });
  // After one "Load more" on the shelf, `pages` is 2. Switching to the list changes `listKey`, the
  // stored key no longer matches, and the very same render is back at 1.
  const pages = more.listKey === listKey ? more.pages : 1;
  const shown = found.slice(0, pages * MANUSCRIPTS_PAGE_SIZE);

  // The heading counts the whole library, so its words and books don't change with the filter.
  const words = sumWords([...stats.values()]);
  // Only exactly one book takes the singular; zero takes the plural.
  const bookWord = (books.length === 1 ? terms.manuscript : terms.manuscripts).toLowerCase();
  // A function, as the button appears twice: in the heading, and in a quieter tone where the list
  // is empty.
  const newBook = (tone: 'accent' | 'ghost') => (
    <Button tone={tone} icon={Plus} disabled={!projectId} onClick={() => setOpened('new book')}>
      {terms.newManuscript}
    </Button>
  );
  const Card = CARDS[view];
  // List rows are `li` elements and need a `ul` around them; the other cards stand in a plain
  // `div`.
  const Cards = view === 'list' ? 'ul' : 'div';

  // An empty result has two texts: one for a filter without matches, one for a library without
  // books. The footer appears only above 48 matches, and its button goes once all are shown. The
  // title suggested for a new book counts on from the library, so with 4 books it ends in 5.
  return (
    <div className={page.content}>
      <PageHead
        icon={BookOpen}
        eyebrow={terms.manuscripts}
        title={text('yourLibrary')}
        line={`${books.length} ${bookWord} · ${t('editor.panel.words', { count: words.toLocaleString(getDateLocale()) })}`}
      >
        {newBook('accent')}
      </PageHead>
      <div className={styles.toolbar}>
        <SegmentedControl<BooksView>
          label={text('yourLibrary')}
          value={view}
          onChange={(chosen) => {
            // The state changes the page now; the stored value is for the next time it opens.
            setView(chosen);
            writeBooksView(chosen);
          }}
          options={[
            { value: 'shelf', label: text('viewBooks'), icon: LibraryBig },
            { value: 'grid', label: text('viewGrid'), icon: LayoutGrid },
            { value: 'list', label: text('viewList'), icon: ListIcon },
          ]}
        />
        <ManuscriptKindFilterMenu value={kind} options={options} onChange={setKind} />
        <Button tone="plain" onClick={() => setOpened('types')}>
          {t('book.projectPage.manageBookTypes')}
        </Button>
        <SegmentedControl<ManuscriptOrder>
          label={`${text('newestFirst')} / ${text('oldestFirst')}`}
          value={order}
          onChange={(chosen) => {
            // As with the view, the state is for this visit and the stored value for the next.
            setOrder(chosen);
            booksOrder.write(chosen);
          }}
          options={[
            { value: 'newest', label: text('newestFirst') },
            { value: 'oldest', label: text('oldestFirst') },
          ]}
        />
      </div>

      <h2 className="visually-hidden">{terms.manuscripts}</h2>
      {found.length === 0 ? (
        <EmptyState icon={BookOpen} action={newBook('ghost')}>
          {t(`pages.manuscripts.${books.length ? 'noMatch' : 'noManuscripts'}`, {
            manuscripts: terms.manuscripts.toLowerCase(),
          })}
        </EmptyState>
      ) : (
        <Cards className={LAYOUTS[view]}>
          {shown.map((book) => (
            <Card
              key={book.id}
              manuscript={book}
              stats={stats.get(book.id) ?? NO_STATS}
              {...{ terms, onSelectDocument, onCreateChapter }}
              {...changes}
              onDelete={onDeleteDocument}
            />
          ))}
        </Cards>
      )}
      {found.length > MANUSCRIPTS_PAGE_SIZE && (
        <footer className={styles.more}>
          <p className="meta number">
            {t('pages.manuscripts.loadedSummary', { shown: shown.length, total: found.length })}
          </p>
          {shown.length < found.length && (
            <Button onClick={() => setMore({ listKey, pages: pages + 1 })}>{text('loadMore')}</Button>
          )}
        </footer>
      )}

      <CreateBookDialog
        open={opened === 'new book'}
        projectId={projectId}
        termsNewManuscript={terms.newManuscript}
        defaultTitle={`${terms.manuscript} ${books.length + 1}`}
        onClose={() => setOpened(null)}
        onCreate={onCreateManuscript}
      />
      <ManageBookTypesDialog open={opened === 'types'} onClose={() => setOpened(null)} />
      {coverDialog}
    </div>
  );
}
