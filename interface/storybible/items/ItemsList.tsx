import { BookOpen, Box, ChevronLeft, ChevronRight } from 'lucide-react';
import { useDeferredValue, useMemo, useRef, useState } from 'react';
import type { DocumentRecord, ItemRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import {
  Button,
  CardButton,
  classes,
  EmptyState,
  reveal,
  SearchField,
  Select,
  Skeleton,
  tooltip,
  usePagerFocus,
} from '../../ui';
import { ContentViewToggle } from '../../ui/ContentViewToggle';
import { StoryBibleEntityAvatar } from '../fields';
import { linkTypeLabel } from '../links/storyKinds';
import { TagChipList } from '../tags';
import { filterItems, itemContextTargets, itemsEmptyState, itemValues } from './itemLists';
import styles from './items.module.css';
import type { ItemsScreen, ItemsState } from './itemsScreen';
import type { ItemConnections } from './useItemConnections';

const PAGE_SIZE = 24;

interface ItemsListProps {
  screen: ItemsScreen;
  state: ItemsState;
  /** The items of the chosen book, or of all books. */
  items: readonly ItemRecord[];
  books: readonly DocumentRecord[];
  connections: ItemConnections;
  isLoading: boolean;
  onOpen(id: string): void;
}

export function ItemsList({ screen, state, items, books, connections, isLoading, onOpen }: ItemsListProps) {
  const { scope, query, category, status } = state;
  const t = useTranslation();
  const [view, setView] = useState<'grid' | 'list'>('grid');
  // Deferred, so that typing into the search field stays fast while the list re-renders.
  const search = useDeferredValue(query);
  const found = useMemo(
    () => filterItems(items, search, category, status),
    [items, search, category, status],
  );
  const pageCount = Math.ceil(found.length / PAGE_SIZE);
  const page = Math.max(0, Math.min(state.page, pageCount - 1));
  const filters = useRef<HTMLDivElement>(null);
  const pager = usePagerFocus<HTMLElement>(page);
  const showPage = (next: number) => {
    screen.showPage(next);
    reveal(filters.current);
  };

  const valueFilter = (field: 'category' | 'status') => (
    <Select
      hideLabel
      label={t(`items.fields.${field}`)}
      value={state[field]}
      onChange={(value) => screen.filter({ [field]: value })}
      options={[
        { value: '', label: `${t(`items.fields.${field}`)}: ${t('common.all')}` },
        ...itemValues(items, field).map((value) => ({ value, label: value })),
      ]}
    />
  );
  return (
    <>
      <div ref={filters} className={styles.filters}>
        <SearchField
          label={t('items.search')}
          value={query}
          onChange={(typed) => screen.filter({ query: typed })}
          className={styles.search}
        />
        {valueFilter('category')}
        {valueFilter('status')}
        <ContentViewToggle value={view} onChange={setView} />
      </div>
      {isLoading && items.length === 0 ? (
        <Skeleton label={t('common.loading')} />
      ) : found.length === 0 ? (
        <EmptyState icon={Box}>{t(itemsEmptyState(scope, items.length))}</EmptyState>
      ) : (
        <div className={styles[view]}>
          {found.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE).map((item) => (
            <ItemCard
              key={item.id}
              {...{ item, connections }}
              book={books.find(({ id }) => id === item.manuscriptId)?.title ?? t('items.chooseBook')}
              onOpen={() => onOpen(item.id)}
            />
          ))}
        </div>
      )}
      {pageCount > 1 && (
        <nav ref={pager} aria-label={t('items.pages')} className={styles.pages}>
          <Button tone="plain" icon={ChevronLeft} disabled={page === 0} onClick={() => showPage(page - 1)}>
            {t('items.previous')}
          </Button>
          <span className="meta number">
            {page + 1} / {pageCount}
          </span>
          <Button
            tone="plain"
            endIcon={ChevronRight}
            disabled={page + 1 >= pageCount}
            onClick={() => showPage(page + 1)}
          >
            {t('items.next')}
          </Button>
        </nav>
      )}
    </>
  );
}

function ItemCard({
  item,
  book,
  connections,
  onOpen,
}: {
  item: ItemRecord;
  book: string;
  connections: ItemConnections;
  onOpen(): void;
}) {
  const t = useTranslation();
  const { name, category, description, imageMediaId, canonicalTags = [] } = item;
  return (
    <CardButton onClick={onOpen} className={styles.card}>
      <span className={styles.what}>
        {imageMediaId && (
          <StoryBibleEntityAvatar
            {...{ name }}
            color="var(--accent)"
            portraitMediaId={imageMediaId}
            shape="rounded"
            imagePlaceholder
            size={48}
          />
        )}
        <span>
          <span className={styles.name}>{name}</span>
          <span className={styles.meta}>{category}</span>
        </span>
      </span>
      {description && <span className={styles.about}>{description}</span>}
      <TagChipList tags={canonicalTags} />
      <span className={styles.foot}>
        <ConnectionLine {...{ item, connections }} />
        <span className={classes(styles.meta, styles.where)}>
          <BookOpen />
          {t('items.book')}: {book}
        </span>
      </span>
    </CardButton>
  );
}

const MOST_CHIPS = 3;

function ConnectionLine({ item, connections }: { item: ItemRecord; connections: ItemConnections }) {
  const { links, targets, isLoading, hasFailed } = connections;
  const t = useTranslation();
  const linked = useMemo(() => itemContextTargets(item, links, targets), [item, links, targets]);
  if (hasFailed) return <span className={styles.meta}>{t('items.contextFailed')}</span>;
  if (isLoading) return <span className={styles.meta}>{t('links.loading')}</span>;
  if (linked.length === 0) return <span className={styles.meta}>{t('items.contextEmpty')}</span>;
  return (
    <span className={styles.chips}>
      {linked.slice(0, MOST_CHIPS).map(({ type, id, name }) => (
        <span key={`${type}:${id}`} {...tooltip(name)}>
          {t(linkTypeLabel(type))}: {name}
        </span>
      ))}
      {linked.length > MOST_CHIPS && <span>+{linked.length - MOST_CHIPS}</span>}
    </span>
  );
}
