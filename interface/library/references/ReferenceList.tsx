/*
 * Shows one page of library entries, with filters above and a pager below. The components read the
 * screen's store and answer input by calling `filter`, `open` or `turnPage`. Filtering, sorting
 * and paging are not done here: the page is rendered as it stands in the store. Without a page
 * there is a skeleton during loading. A page without entries leads to a message if filters are
 * set, and to the introduction otherwise. A page that is present stays visible while `isLoading`
 * is true.
 */
import { ChevronLeft, ChevronRight, Star } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import type { ReferenceListEntry, ReferenceListPage } from '../../../shared/records';
import { REFERENCE_TYPES } from '../../../shared/records/enumerations';
import { getDateLocale, useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import { Checkbox, IconButton, SearchField, Select, Skeleton, tooltip, usePagerFocus } from '../../ui';
import styles from './ReferenceList.module.css';
import { referenceListPreview } from './referenceForm';
import { isFiltered, type ReferencesScreen } from './referencesScreen';

/**
 * Each value is also the last part of its translation key, so a new sort needs a text under
 * `references.sorts`.
 */
const SORTS = ['updated', 'newest', 'title'] as const;

export function ReferenceList({ screen }: { screen: ReferencesScreen }) {
  const t = useTranslation();
  const state = useStore(screen.store, (shown) => shown);
  const { page, isLoading, selected, isBusy } = state;
  const entries = useRef<HTMLDivElement>(null);
  // Taken from the page and not from the store's own `offset`, so that it changes together with
  // the entries on display. Before the first page it is 0, so a first page at offset 0 does not
  // scroll.
  const offset = page?.offset ?? 0;
  // The offset at the last run of the effect. It is a ref because updating it must not cause a
  // render.
  const shownOffset = useRef(offset);
  // Pagination: scrolls to the first entry of the new page. Other changes keep the scroll position.
  useLayoutEffect(() => {
    const first = entries.current?.firstElementChild;
    // `nearest` leaves the scroll position alone if the entry is already in view. The optional
    // call passes over a DOM that lacks the method.
    if (offset !== shownOffset.current) first?.scrollIntoView?.({ block: 'nearest' });
    // Must follow the comparison, which would otherwise find the two equal and not scroll.
    shownOffset.current = offset;
  }, [offset]);
  return (
    <section aria-label={t('references.browse')} className={styles.browse}>
      <Filters screen={screen} />
      <div ref={entries} aria-busy={isLoading} className={styles.entries}>
        {!page ? (
          isLoading && <Skeleton label={t('references.loading')} lines={6} />
        ) : page.entries.length > 0 ? (
          page.entries.map((entry) => (
            <Entry
              key={entry.id}
              entry={entry}
              isOpen={entry.id === selected?.id}
              isBusy={isBusy}
              onOpen={() => screen.open(entry.id)}
            />
          ))
        ) : isFiltered(state) ? (
          <p role="status" className={styles.none}>
            {t('references.noMatches')}
          </p>
        ) : (
          <Introduction />
        )}
      </div>
      {page && page.total > 0 && <Pages screen={screen} page={page} />}
    </section>
  );
}

function Filters({ screen }: { screen: ReferencesScreen }) {
  const t = useTranslation();
  const { query, type, association, sort, favorites, books } = useStore(screen.store, (state) => state);
  // Each control sends only the field it changes, so `filter` has to keep the others. It is called
  // without its object and must work that way.
  const { filter } = screen;
  return (
    <div className={styles.filters}>
      <SearchField
        label={t('references.search')}
        value={query}
        onChange={(text) => filter({ query: text })}
      />
      <Select
        hideLabel
        label={t('references.type')}
        value={type}
        onChange={(chosen) => filter({ type: chosen })}
        options={[
          { value: '', label: t('references.allTypes') },
          ...REFERENCE_TYPES.map((value) => ({ value, label: t(`references.types.${value}`) })),
        ]}
      />
      <Select
        hideLabel
        label={t('references.sort')}
        value={sort}
        onChange={(chosen) => filter({ sort: chosen })}
        options={SORTS.map((value) => ({ value, label: t(`references.sorts.${value}`) }))}
      />
      <Select
        hideLabel
        label={t('references.books')}
        value={association}
        onChange={(chosen) => filter({ association: chosen })}
        options={[
          { value: 'all', label: t('references.allBooks') },
          { value: 'unassociated', label: t('references.unassociated') },
          ...books.map(({ id, title, projectName }) => ({ value: id, label: `${title} (${projectName})` })),
        ]}
      />
      <Checkbox
        label={t('references.favorites')}
        checked={favorites}
        onChange={(isOn) => filter({ favorites: isOn })}
      />
    </div>
  );
}

function Entry({
  entry,
  isOpen,
  isBusy,
  onOpen,
}: {
  entry: ReferenceListEntry;
  isOpen: boolean;
  isBusy: boolean;
  onOpen(): void;
}) {
  const t = useTranslation();
  // An empty preview leaves out the whole paragraph.
  const preview = referenceListPreview(entry);
  // Without books the line shows only the type. One book uses the singular text, two or more the
  // plural with the number.
  const count = entry.bookIds.length;
  return (
    <button
      type="button"
      data-reference-id={entry.id}
      aria-pressed={isOpen}
      disabled={isBusy}
      onClick={onOpen}
      className={styles.entry}
    >
      <b>{entry.displayTitle}</b>
      {entry.favorite && (
        <span role="img" aria-label={t('references.favorite')} {...tooltip(t('references.favorite'))}>
          <Star />
        </span>
      )}
      {preview && <p>{preview}</p>}
      <small>
        {t(`references.types.${entry.type}`)}
        {count > 0 && ` · ${t(count === 1 ? 'references.bookCountOne' : 'references.bookCount', { count })}`}
      </small>
    </button>
  );
}

/** Shown while the library is empty: an example for each type of entry. */
function Introduction() {
  // Names and examples are looked up by type, so a new reference type needs a text under both
  // `references.types` and `references.examples`.
  const t = useTranslation();
  return (
    <div className={styles.introduction}>
      <h2>{t('references.empty')}</h2>
      <dl>
        {REFERENCE_TYPES.map((type) => (
          <div key={type}>
            <dt className="caps">{t(`references.types.${type}`)}</dt>
            <dd>{t(`references.examples.${type}`)}</dd>
          </div>
        ))}
      </dl>
    </div>
  );
}

/**
 * Rendered only if the total is above 0. The total appears even for a single page, the arrows only
 * if it exceeds the limit. With a limit of 50 and a total of 120, "next" is enabled at offsets 0
 * and 50 and disabled at 100, since 100 + 50 reaches the total.
 */
function Pages({ screen, page }: { screen: ReferencesScreen; page: ReferenceListPage }) {
  const t = useTranslation();
  const { offset, isLoading } = useStore(screen.store, (state) => state);
  const { total, limit } = page;
  const pager = usePagerFocus<HTMLElement>(offset);
  // Not `disabled`: the clicked button would lose the focus whenever a page loads.
  const waits = { 'aria-disabled': isLoading };
  return (
    <footer ref={pager} className={styles.pages}>
      <span role="status" className="meta number">
        {t(total === 1 ? 'references.totalOne' : 'references.total', {
          count: total.toLocaleString(getDateLocale()),
        })}
      </span>
      {total > limit && (
        <>
          <IconButton
            {...waits}
            icon={ChevronLeft}
            label={t('references.previous')}
            disabled={offset === 0}
            onClick={() => screen.turnPage(-1)}
          />
          <IconButton
            {...waits}
            icon={ChevronRight}
            label={t('references.next')}
            disabled={offset + limit >= total}
            onClick={() => screen.turnPage(1)}
          />
        </>
      )}
    </footer>
  );
}
