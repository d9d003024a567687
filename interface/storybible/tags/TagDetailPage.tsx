/*
 * Shows one tag with the records that have it, grouped by kind, and lets the user narrow, extend
 * and open them. The outer page loads the detail and chooses between error, loading, not found and
 * content; the content then keeps its own filters. Rows pass the book and text filter first, then
 * the kind filter, then the row limit, and the counts are taken before that limit. All rows share
 * one opening state, so they are disabled while a record opens.
 */
import {
  ArrowLeft,
  BookOpen,
  Box,
  Building2,
  Calendar,
  FileText,
  Library,
  Lock,
  type LucideIcon,
  MapPin,
  Users,
} from 'lucide-react';
import { useEffect, useState } from 'react';
import type { TagDetail, TaggedEntity } from '../../../shared/records';
import { getDateLocale, useTranslation } from '../../i18n';
import { BookCover } from '../../preview/covers/BookCover';
import { useLoaded } from '../../session/useLoaded';
import { Button, Chip, EmptyState, SearchField, Select, Skeleton, StatusCallout } from '../../ui';
import { StoryBibleEntityAvatar } from '../fields';
import { TagChip, TagDot } from './TagChip';
import styles from './TagDetailPage.module.css';
import { TAG_ACTIONS } from './tagActions';
import { groupTaggedEntities, type TagGroup, type TaggedGroup } from './tagLists';
import { unwrapResult } from './unwrapResult';

/**
 * The `Record` type demands an icon for each group, so a new group doesn't compile until it has
 * one. The icon serves the heading and also the rows that have no picture.
 */
const GROUP_ICONS: Record<TagGroup, LucideIcon> = {
  books: BookOpen,
  characters: Users,
  locations: MapPin,
  events: Calendar,
  items: Box,
  notes: FileText,
  research: Library,
  organizations: Building2,
  secrets: Lock,
  manuscript: FileText,
  articles: FileText,
  authors: Users,
  references: Library,
};

/**
 * The number of rows shown at first, and how many more each press of "show more" adds.
 */
const STEP = 100;

interface TagDetailPageProperties {
  workspacePath: string;
  id: string;
  /** Increases whenever a tag was changed. The page then reloads. */
  revision: number;
  onBack(): void;
  /**
   * Only asks for the change. The parent carries it out and then raises `revision`.
   */
  onManage(kind: 'rename' | 'recolor' | 'delete', tag: TagDetail['tag']): void;
  /** If the record can't be opened, rejects or shows a toast. */
  onNavigate(entity: TaggedEntity): Promise<void>;
}

/** The page of one tag, with all records and documents that have it. */
export function TagDetailPage({
  workspacePath,
  id,
  revision,
  onBack,
  onManage,
  onNavigate,
}: TagDetailPageProperties) {
  const t = useTranslation();
  // The key is the JSON of both parts, so two different pairs of path and id can't run together
  // into the same key. The value is undefined while nothing has arrived and null if there is no
  // such tag; the branches below tell the two apart.
  const { value, hasFailed, reload } = useLoaded(JSON.stringify([workspacePath, id]), async () =>
    unwrapResult(await window.lorewick.tags.detail({ workspacePath, id })),
  );
  // At 0 nothing has changed yet and the load above is enough.
  useEffect(() => {
    if (revision > 0) void reload();
  }, [revision, reload]);
  // A failure is checked before the value, so it wins over a value still held from an earlier
  // load. The buttons for managing the tag are then hidden too.
  return (
    <div className={styles.page}>
      <header className={styles.top}>
        <Button tone="plain" icon={ArrowLeft} onClick={onBack}>
          {t('tags.title')}
        </Button>
        {!hasFailed && value && (
          <span>
            {TAG_ACTIONS.map(({ kind, icon }) => (
              <Button key={kind} tone="plain" icon={icon} onClick={() => onManage(kind, value.tag)}>
                {t(`tags.${kind}`)}
              </Button>
            ))}
          </span>
        )}
      </header>
      {hasFailed ? (
        <StatusCallout variant="error">
          <p>{t('tags.detailFailed')}</p>
          <Button size="small" onClick={() => void reload()}>
            {t('tags.retry')}
          </Button>
        </StatusCallout>
      ) : value === undefined ? (
        <Skeleton label={t('tags.loading')} lines={6} />
      ) : value === null ? (
        <p role="status" className={styles.none}>
          {t('tags.notFound')}
        </p>
      ) : (
        <Tagged detail={value} onNavigate={onNavigate} />
      )}
    </div>
  );
}

function Tagged({
  detail: { tag, entities, books },
  onNavigate,
}: {
  detail: TagDetail;
  onNavigate(entity: TaggedEntity): Promise<void>;
}) {
  const t = useTranslation();
  const [chosenBook, setChosenBook] = useState('');
  const [query, setQuery] = useState('');
  // Null stands for all kinds.
  const [kind, setKind] = useState<TagGroup | null>(null);
  const [limit, setLimit] = useState(STEP);
  const opening = useOpening(onNavigate);

  // The chosen book may have been deleted since.
  const bookId = books.some((book) => book.id === chosenBook) ? chosenBook : '';
  // Book and text are applied before the kind, so the chips count what each kind would show under
  // the current search. If 30 notes and 12 events match, "All" says 42 even while only the events
  // are listed.
  const groups = groupTaggedEntities(entities, bookId, query);
  const shown = kind ? groups.filter(({ group }) => group === kind) : groups;
  // Includes the rows beyond the limit. The heading, the message for no results and the "show
  // more" button depend on this number.
  const count = countRows(shown);
  // Each filter change goes through here and starts again at the first 100 rows. Otherwise a limit
  // raised under one filter would carry over to the next.
  const narrow = (change: () => void) => {
    change();
    setLimit(STEP);
  };
  const number = (value: number) => value.toLocaleString(getDateLocale());

  return (
    <>
      <div>
        <h1 className={styles.name}>
          <TagDot colorKey={tag.colorKey} label={t(`tags.colors.${tag.colorKey}`)} />
          <span>{tag.name}</span>
        </h1>
        <p className={styles.count}>
          {t(count === 1 ? 'tags.taggedOne' : 'tags.tagged', { count: number(count) })}
          {count !== tag.usageCount && ` · ${t('tags.totalUses', { count: number(tag.usageCount) })}`}
        </p>
      </div>
      {entities.length > 0 && (
        <>
          <fieldset aria-label={t('tags.types')} className={styles.kinds}>
            <Chip large pressed={kind === null} onClick={() => narrow(() => setKind(null))}>
              {t('tags.all')} {number(countRows(groups))}
            </Chip>
            {groups.map(({ group, rows }) => (
              <Chip key={group} large pressed={kind === group} onClick={() => narrow(() => setKind(group))}>
                {t(`tags.groups.${group}`)} {number(rows.length)}
              </Chip>
            ))}
          </fieldset>
          <div className={styles.toolbar}>
            <SearchField
              label={t('tags.searchWithin')}
              value={query}
              onChange={(text) => narrow(() => setQuery(text))}
            />
            <Select
              hideLabel
              label={t('tags.bookFilter')}
              value={bookId}
              onChange={(id) => narrow(() => setChosenBook(id))}
              options={[
                { value: '', label: t('tags.allBooks') },
                ...books.map(({ id, title }) => ({ value: id, label: title })),
              ]}
            />
          </div>
        </>
      )}
      {bookId && <p className="meta">{t('tags.workspaceIncluded')}</p>}
      {opening.hasFailed && (
        <StatusCallout variant="error" compact>
          {t('tags.unavailable')}
        </StatusCallout>
      )}
      {entities.length === 0 ? (
        <EmptyState title={t('tags.emptyTag', { name: tag.name })}>{t('tags.unassignedBody')}</EmptyState>
      ) : count === 0 ? (
        <p role="status" className={styles.none}>
          {t('tags.noResults')}
        </p>
      ) : (
        withinLimit(shown, limit).map(({ group, rows, total }) => (
          <TaggedRows key={group} {...{ group, rows, total, tag, opening }} />
        ))
      )}
      {count > limit && (
        <Button className={styles.more} onClick={() => setLimit(limit + STEP)}>
          {t('tags.showMore')}
        </Button>
      )}
    </>
  );
}

const countRows = (groups: readonly TaggedGroup[]): number =>
  groups.reduce((sum, { rows }) => sum + rows.length, 0);

/** Shortens the groups to `limit` rows in total. Groups that get none are left out. */
function withinLimit(groups: readonly TaggedGroup[], limit: number): (TaggedGroup & { total: number })[] {
  // The groups use up this remainder in order. With a limit of 100, groups of 70, 50 and 20 rows
  // get 70, 30 and 0, so the third is left out, while the second still reports its total of 50.
  let left = limit;
  return groups
    .map(({ group, rows }) => {
      // Once `left` is 0 the slice is empty, so later groups need no special case.
      const shown = rows.slice(0, left);
      left -= shown.length;
      return { group, rows: shown, total: rows.length };
    })
    .filter(({ rows }) => rows.length > 0);
}

/**
 * The state of opening a record and the function that starts it, handed to each group so that they
 * lock together.
 */
interface Opening {
  isRunning: boolean;
  hasFailed: boolean;
  open(entity: TaggedEntity): Promise<void>;
}

function useOpening(onNavigate: (entity: TaggedEntity) => Promise<void>): Opening {
  const [state, setState] = useState({ isRunning: false, hasFailed: false });
  return {
    ...state,
    async open(entity) {
      // Also clears an earlier failure, so its message disappears as soon as a new attempt starts.
      setState({ isRunning: true, hasFailed: false });
      // Both outcomes become a boolean, so a rejection ends here and the click handler can ignore
      // the promise. If `onNavigate` reports a problem by a toast and resolves, this counts as
      // success and no second message appears.
      const hasFailed = await onNavigate(entity).then(
        () => false,
        () => true,
      );
      setState({ isRunning: false, hasFailed });
    },
  };
}

/**
 * One group with its heading, which shows the total before the limit and so can exceed the number
 * of rows below. Row keys join type and id, so records of different types with the same id don't
 * clash. An unavailable record stays listed but can't be opened. A record without books, unless it
 * is a book itself, is labelled as belonging to the workspace.
 */
function TaggedRows({
  group,
  rows,
  total,
  tag,
  opening,
}: TaggedGroup & { total: number; tag: TagDetail['tag']; opening: Opening }) {
  const t = useTranslation();
  const Icon = GROUP_ICONS[group];
  return (
    <section className={styles.group}>
      <h2>
        <Icon />
        {t(`tags.groups.${group}`)}{' '}
        <span className="meta number">{total.toLocaleString(getDateLocale())}</span>
      </h2>
      <ul>
        {rows.map((entity) => (
          <li key={`${entity.entityType} ${entity.entityId}`}>
            <button
              type="button"
              disabled={!entity.available || opening.isRunning}
              data-missing={!entity.available || undefined}
              onClick={() => void opening.open(entity)}
            >
              <span className={styles.picture}>
                <Picture entity={entity} icon={Icon} />
              </span>
              <span className={styles.text}>
                {entity.available ? entity.name || t('tags.untitled') : t('tags.unavailable')}
                {entity.group !== 'books' && (
                  <small>
                    {entity.books.map(({ title }) => title).join(' · ') || t('tags.workspaceScope')}
                  </small>
                )}
              </span>
              <TagChip tag={tag} compact />
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Picks the first that applies: the record's own image, the cover if it is a book, or the icon of
 * its group.
 */
function Picture({ entity, icon: Icon }: { entity: TaggedEntity; icon: LucideIcon }) {
  const { name, imageMediaId, coverImagePath } = entity;
  if (imageMediaId)
    return (
      <StoryBibleEntityAvatar name={name} color="" portraitMediaId={imageMediaId} shape="rounded" size={32} />
    );
  if (entity.group === 'books' && coverImagePath)
    return (
      <span className={styles.cover}>
        <BookCover size="xs" thumbnail title={name} coverImagePath={coverImagePath} />
      </span>
    );
  return <Icon />;
}
