/*
 * Lists the research documents of a project or of a single book, and lets the author search,
 * filter, create and delete them. The list narrows in steps: candidates are chosen by scope and
 * sorted by their last change, then filtered by query and book, then cut to the pages loaded so
 * far. The count refers to the filtered results, while the candidates decide whether an empty list
 * says that nothing matches or that nothing exists yet. Each remaining document is drawn with a
 * plain preview and a relative date.
 */
import { ChevronDown, ExternalLink, FileText, Plus, Trash2 } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { getBookStoryDocuments } from '../../../shared/books/bookStory';
import type { DocumentRecord } from '../../../shared/records';
import { replaceTags } from '../../../shared/text/htmlToText';
import { getDateLocale, type Translator, useTranslation } from '../../i18n';
import { formatMonthAndDay } from '../../session/dates';
import { useDocumentCreation } from '../../session/navigation/useDocumentCreation';
import { useDocumentDeletion } from '../../session/navigation/useDocumentDeletion';
import type { SessionCallbacks } from '../../session/pageProperties';
import { ask } from '../../session/questions';
import { rememberedChoice } from '../../session/remembered';
import { TagChip } from '../../storybible/tags';
import { Button, EmptyState, IconButton, SearchField, Select } from '../../ui';
import { ContentViewToggle } from '../../ui/ContentViewToggle';
import styles from './research.module.css';
import { filterResearch, researchBookFinder } from './researchFilters';
import { useProjectLinks } from './useProjectLinks';

/**
 * Only the view outlasts a visit; the query and the chosen book start afresh.
 */
const rememberedView = rememberedChoice('lorewick.research.view-mode', ['grid', 'list'], 'list');

/**
 * Entries added per page. Of 200 results, 80 are shown at first, then 160, then all.
 */
const DOCUMENTS_TAB_PAGE_SIZE = 80;

interface DocumentsTabProperties
  extends Pick<SessionCallbacks, 'onDocumentsChanged' | 'onDocumentDeleted' | 'onOpenDocument'> {
  projectId: string;
  /** All documents of the project. */
  documents: DocumentRecord[];
  /**
   * Selects what is listed and is also the type of newly created documents.
   */
  documentType: 'research';
  /** The id of a book, to list its documents and create new ones in it. Without it, the whole project's are listed. */
  parentId?: string;
  /** If the list is a page of its own: renders the head of the page, with the button that creates a document. */
  drawHead?(newDocument: ReactNode): ReactNode;
}

export function DocumentsTab({
  projectId,
  documents,
  documentType,
  parentId,
  onDocumentsChanged,
  onDocumentDeleted,
  onOpenDocument,
  drawHead,
}: DocumentsTabProperties) {
  const t = useTranslation();
  const text = (key: string) => t(`misc.documentsTab.${key}`);
  // `read` is passed, not called, so React runs it only for the initial state.
  const [view, setView] = useState(rememberedView.read);
  const [query, setQuery] = useState('');
  const [book, setBook] = useState('');
  const links = useProjectLinks(projectId, documents);

  // For a book, the project's links are needed as well as the documents to find its research.
  // Without a book, all documents are the starting point, so type and project are checked
  // afterwards in both cases.
  const candidates = useMemo(() => {
    const found = parentId
      ? getBookStoryDocuments({ projectId, manuscriptId: parentId, documents, links }).research
      : documents;
    // A date that can't be parsed counts as 0 and sorts last. NaN would make the comparison, and
    // with it the order, unreliable.
    const time = ({ updatedAt }: DocumentRecord) => Date.parse(updatedAt) || 0;
    // `filter` returns a new array, so sorting in place leaves the `documents` of the caller
    // untouched.
    return found
      .filter((document) => document.type === documentType && document.projectId === projectId)
      .sort((left, right) => time(right) - time(left));
  }, [projectId, documents, documentType, parentId, links]);
  // Kept apart from the candidates, so that typing a query doesn't collect and sort them again.
  const results = useMemo(
    () => filterResearch(candidates, documents, query, book, links),
    [candidates, documents, query, book, links],
  );
  const booksOf = useMemo(() => researchBookFinder(documents, links), [documents, links]);
  const books = documents.filter(
    ({ type, projectId: owner }) => type === 'manuscript' && owner === projectId,
  );

  // Pagination: when the project, book or filters change, the list starts at its first page again.
  const listKey = JSON.stringify([documentType, parentId, projectId, query, book]);
  // The number of pages is stored with the key of the list it belongs to. After three pages for
  // "sea", typing "seal" changes the key, and the very same render falls back to one page, without
  // an effect that resets the state.
  const [more, setMore] = useState({ listKey, pages: 1 });
  const pages = more.listKey === listKey ? more.pages : 1;
  // `slice` accepts an end beyond the list: with 100 results, the second page asks for 160 and
  // gets 100, and the button for more disappears.
  const shown = results.slice(0, pages * DOCUMENTS_TAB_PAGE_SIZE);

  const create = useDocumentCreation(documentType, text('newResearch'), {
    projectId,
    parentId,
    onDocumentsChanged,
    onOpenDocument,
  });
  const deleteDocument = useDocumentDeletion({ onDocumentsChanged, onDocumentDeleted });
  const remove = async ({ id, title }: DocumentRecord) => {
    const question = t('common.deleteDocumentConfirm', { title, detail: '' });
    // Nothing is deleted unless the author confirms the question, which names the title.
    if (await ask(question, t('common.delete'))) await deleteDocument(id);
  };

  // One element for both heads: it goes to `drawHead` if there is one, else into the header below.
  const newResearch = (
    <Button tone="accent" icon={Plus} onClick={create}>
      {text('newResearch')}
    </Button>
  );
  // Counts all results, not just the loaded pages. Only exactly 1 takes the singular, so 0 is
  // plural.
  const count = (
    <p className="meta number">
      {results.length} {text(results.length === 1 ? 'researchItem' : 'researchItems')}
    </p>
  );
  // A page with its own head gets the count below the filters; otherwise it stands in the header
  // beside the button.
  return (
    <>
      {drawHead?.(newResearch) ?? (
        <header className={styles.head}>
          {count}
          {newResearch}
        </header>
      )}
      <div className={styles.filters}>
        <SearchField label={text('search')} value={query} onChange={setQuery} />
        <Select
          hideLabel
          label={t('items.book')}
          value={book}
          onChange={setBook}
          options={[
            { value: '', label: t('items.allBooks') },
            ...books.map(({ id, title }) => ({ value: id, label: title })),
          ]}
        />
        <ContentViewToggle
          value={view}
          onChange={(chosen) => {
            // The state changes the list now, and the stored choice is for the next visit.
            setView(chosen);
            rememberedView.write(chosen);
          }}
        />
      </div>
      {drawHead && count}
      <h2 className="visually-hidden">{text('researchItems')}</h2>
      {shown.length === 0 ? (
        <EmptyState icon={FileText} action={<Button onClick={create}>{text('createFirstResearch')}</Button>}>
          {text(candidates.length > 0 ? 'noMatches' : 'noResearchYet')}
        </EmptyState>
      ) : (
        <ul className={styles[view]}>
          {shown.map((document) => (
            <Entry
              key={document.id}
              document={document}
              books={booksOf(document)}
              onOpen={() => onOpenDocument(document.id)}
              onDelete={() => void remove(document)}
            />
          ))}
        </ul>
      )}
      {results.length > DOCUMENTS_TAB_PAGE_SIZE && (
        <footer className={styles.more}>
          <p className="meta number">
            {t('misc.documentsTab.loadedSummary', { shown: shown.length, total: results.length })}
          </p>
          {shown.length < results.length && (
            <Button icon={ChevronDown} onClick={() => setMore({ listKey, pages: pages + 1 })}>
              {text('loadMore')}
            </Button>
          )}
        </footer>
      )}
    </>
  );
}

/**
 * The delete button stands beside the large button that opens the document, because HTML doesn't
 * allow a button inside another.
 */
function Entry({
  document,
  books,
  onOpen,
  onDelete,
}: {
  document: DocumentRecord;
  /**
   * May be empty; the entry then shows the label for the whole workspace instead of titles.
   */
  books: DocumentRecord[];
  onOpen(): void;
  onDelete(): void;
}) {
  const t = useTranslation();
  // Memoized, because each key typed in the search renders the entries again, and a content can be
  // long.
  const preview = useMemo(() => stripHtml(document.content), [document.content]);
  // At most three tags are shown, and a record may come without any.
  const tags = document.canonicalTags?.slice(0, 3) ?? [];
  return (
    <li className={styles.entry}>
      <button type="button" onClick={onOpen}>
        <h3>
          <FileText />
          {document.title}
        </h3>
        <p className={styles.preview}>{preview || t('misc.documentsTab.emptyResearch')}</p>
        <p className={styles.facts}>
          <span>
            {t('editor.panel.words', { count: document.wordCount.toLocaleString(getDateLocale()) })}
          </span>
          <span>{formatRelativeDate(document.updatedAt, t)}</span>
          <span>{books.map(({ title }) => title).join(', ') || t('tags.workspaceScope')}</span>
          {document.sourceUrl && (
            <span>
              <ExternalLink />
              {t('misc.documentsTab.sourceLinked')}
            </span>
          )}
        </p>
      </button>
      {tags.length > 0 && (
        <div className={styles.tags}>
          {tags.map((tag) => (
            <TagChip key={tag.id} tag={tag} />
          ))}
        </div>
      )}
      <IconButton
        icon={Trash2}
        label={t('misc.documentsTab.deleteDocument', { title: document.title })}
        onClick={onDelete}
      />
    </li>
  );
}

/**
 * Each tag becomes a space, so two adjoining paragraphs "One" and "Two" give "One Two" and not
 * "OneTwo". The extra spaces are then collapsed.
 */
const stripHtml = (html: string): string =>
  replaceTags(html, /<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();

/**
 * 24 × 60 × 60 × 1000 milliseconds.
 */
const DAY_MS = 86_400_000;

/** Counts periods of 24 hours, not calendar days. */
export function formatRelativeDate(date: string, t: Translator): string {
  // A change at 23:00 seen at 01:00 is two hours old, which rounds down to 0 and reads as today.
  // After 30 hours it is 1, yesterday.
  const days = Math.floor((Date.now() - Date.parse(date)) / DAY_MS);
  // Includes negative values, from a date slightly ahead of this clock.
  if (days < 1) return t('misc.documentsTab.updatedToday');
  if (days === 1) return t('misc.documentsTab.updatedYesterday');
  if (days < 7) return t('misc.documentsTab.updatedDaysAgo', { days });
  // From the seventh full day on, the date itself is shown.
  return t('misc.documentsTab.updatedOn', { date: formatMonthAndDay(date, getDateLocale()) });
}
