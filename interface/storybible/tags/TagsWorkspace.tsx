/*
 * Places the list of tags beside the page of the selected one and owns the dialog that both use
 * for changes. The selection comes from the parent as `tagId`, while the loaded list, the pending
 * action and the revision live here. A menu in the list or a button on the tag's page sets the
 * action, which opens the dialog. Once that is done, a single handler announces the change, raises
 * the revision so that the tag's page and the notice about older tags reload, and reloads the
 * list.
 */
import { ChevronLeft, ChevronRight, Ellipsis, Plus, Tags } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { TaggedEntity, TagListEntry } from '../../../shared/records';
import { getDateLocale, nounFor, useTranslation } from '../../i18n';
import type { Gets } from '../../session/pageProperties';
import { rememberedChoice } from '../../session/remembered';
import { useLoaded } from '../../session/useLoaded';
import {
  Button,
  classes,
  EmptyState,
  IconButton,
  List,
  Menu,
  MenuItem,
  PageHead,
  Row,
  reveal,
  SearchField,
  Select,
  Skeleton,
  StatusCallout,
  usePagerFocus,
} from '../../ui';
import { tagColors, useTagSwatches } from './swatches';
import { TagDot } from './TagChip';
import { TagDetailPage } from './TagDetailPage';
import { type TagAction, TagDialog } from './TagDialog';
import { TagLegacyReview } from './TagLegacyReview';
import styles from './TagsWorkspace.module.css';
import { TAG_ACTIONS } from './tagActions';
import { announceTagsChanged } from './tagEvents';
import { GROUP_OF_TYPE, TAG_SORTS, visibleTags } from './tagLists';
import { unwrapResult } from './unwrapResult';

/**
 * Read when a list mounts and written when its order changes, so the order survives the remount
 * after a new tag.
 */
const rememberedSort = rememberedChoice('lorewick.tags-sort', TAG_SORTS, 'name');

interface TagsWorkspaceProperties extends Gets<'onOpenTag' | 'onTagDeleted'> {
  workspacePath: string;
  /**
   * Null if no tag is selected.
   */
  tagId: string | null;
  onBack(): void;
  onNavigate(entity: TaggedEntity): Promise<void>;
}

/**
 * The number of tags on one page of the list.
 */
const PAGE_SIZE = 100;

/** The tags page: the list of all tags, and the page of the selected one. */
export function TagsWorkspace({
  workspacePath,
  tagId,
  onOpenTag,
  onBack,
  onTagDeleted,
  onNavigate,
}: TagsWorkspaceProperties) {
  const t = useTranslation();
  const list = useLoaded(workspacePath, async () =>
    unwrapResult(await window.lorewick.tags.list({ workspacePath })),
  );
  // Counts the finished changes. Children take a new value as the sign to reload, and 0 as no
  // change so far.
  const [revision, setRevision] = useState(0);
  // Grows only when a tag is created, so the list keeps its search and page after a rename,
  // recolour or delete.
  const [createdCount, setCreatedCount] = useState(0);
  const [action, setAction] = useState<TagAction | null>(null);
  const newButton = useRef<HTMLButtonElement>(null);
  const detail = useRef<HTMLElement>(null);
  const create = () => setAction({ kind: 'create' });

  // Scrolls back to the top when another tag is selected.
  useEffect(() => {
    detail.current?.scrollTo?.(0, 0);
  }, [tagId]);

  // If the row with the focus is gone after a change, "New tag" gets the focus.
  const hasChanged = useRef(false);
  // The flag limits this to a load that follows a change made here, so the first load doesn't take
  // the focus. Browsers fall back to the body when the focused element is removed, which is what
  // the comparison detects.
  useEffect(() => {
    if (!list.value || !hasChanged.current) return;
    hasChanged.current = false;
    if (document.activeElement === document.body) newButton.current?.focus();
  }, [list.value]);

  const onDone = () => {
    // The fallback only serves the types: the dialog that calls this is rendered only while there
    // is an action.
    const { kind, tag } = action ?? {};
    setAction(null);
    announceTagsChanged(workspacePath);
    if (kind === 'create') setCreatedCount(createdCount + 1);
    // The page of a deleted tag can't stay selected. Deleting another tag from the list leaves the
    // selection alone.
    if (kind === 'delete' && tag?.id === tagId) onTagDeleted();
    setRevision((last) => last + 1);
    // Set before the reload, because the effect above reads it when the new list arrives.
    hasChanged.current = true;
    void list.reload();
  };

  // The tag's page is keyed by the tag, so its filters, row limit and error message start afresh
  // for each selection. The dialog sits outside both sections and so stays open when either of
  // them shows something else.
  return (
    <div className={styles.workspace} data-open={tagId !== null || undefined}>
      <section className={styles.side} aria-busy={list.isLoading}>
        <PageHead icon={Tags} eyebrow={t('nav.library')} title={t('tags.title')} line={t('tags.intro')}>
          <Button
            ref={newButton}
            tone="accent"
            icon={Plus}
            disabled={!list.value || list.hasFailed}
            onClick={create}
          >
            {t('tags.new')}
          </Button>
        </PageHead>
        <TagLegacyReview workspacePath={workspacePath} revision={revision} />
        {list.hasFailed ? (
          <StatusCallout variant="error">
            <p>{t('tags.loadFailed')}</p>
            <Button size="small" onClick={() => void list.reload()}>
              {t('tags.retry')}
            </Button>
          </StatusCallout>
        ) : !list.value ? (
          <Skeleton label={t('tags.loading')} lines={6} />
        ) : list.value.length === 0 ? (
          <EmptyState
            title={t('tags.empty')}
            icon={Tags}
            action={<Button onClick={create}>{t('tags.first')}</Button>}
          >
            {t('tags.emptyBody')}
          </EmptyState>
        ) : (
          <TagList
            key={createdCount} // resets the search, which could hide a new tag
            tags={list.value}
            tagId={tagId}
            onOpenTag={onOpenTag}
            onAction={setAction}
          />
        )}
      </section>
      <section ref={detail} className={styles.detail}>
        {tagId === null ? (
          <EmptyState icon={Tags}>{t('tags.selectTag')}</EmptyState>
        ) : (
          <TagDetailPage
            key={tagId}
            {...{ workspacePath, revision, onBack, onNavigate }}
            id={tagId}
            onManage={(kind, tag) => setAction({ kind, tag })}
          />
        )}
      </section>
      {action && (
        <TagDialog
          action={action}
          tags={list.value ?? []}
          workspacePath={workspacePath}
          onClose={() => setAction(null)}
          onDone={onDone}
        />
      )}
    </div>
  );
}

/**
 * Searches, sorts and pages the tags it is given, all in memory. The state is lost when the parent
 * changes the key, except for the sort order.
 */
function TagList({
  tags,
  tagId,
  onOpenTag,
  onAction,
}: {
  tags: readonly TagListEntry[];
  tagId: string | null;
  onOpenTag(id: string): void;
  onAction(action: TagAction): void;
}) {
  const t = useTranslation();
  const [query, setQuery] = useState('');
  // Passes the function itself, so React calls it for the first state and not on each render.
  const [sort, setSort] = useState(rememberedSort.read);
  const [page, setPage] = useState(0);
  const toolbar = useRef<HTMLDivElement>(null);
  useEffect(() => rememberedSort.write(sort), [sort]);

  const found = visibleTags(tags, query, sort);
  // At least one page, so that `current` can't become negative without matches. 100 matches give
  // one page and 250 give three.
  const pages = Math.max(1, Math.ceil(found.length / PAGE_SIZE));
  // Limited here and not in the state, because a deletion can shorten the list while a late page
  // is open. If `page` is 2 and only 200 matches are left, there are two pages and index 1 is
  // shown.
  const current = Math.min(page, pages - 1);
  const pager = usePagerFocus<HTMLDivElement>(current);
  const search = (text: string) => {
    setQuery(text);
    // A new search starts at the first page, where the best place to look is the top of the new
    // results.
    setPage(0);
  };
  // `to` counts from 0, and the disabled buttons at both ends keep it in range. The pager sits
  // below up to 100 rows, so the toolbar is revealed to show the new page from its start.
  const showPage = (to: number) => {
    setPage(to);
    reveal(toolbar.current);
  };
  return (
    <>
      <div ref={toolbar} className={styles.toolbar}>
        <SearchField label={t('tags.search')} value={query} onChange={search} />
        <Select
          hideLabel
          label={t('tags.sort')}
          value={sort}
          onChange={(next) => {
            setSort(next);
            // Another order puts different tags on the current page, so the list returns to the
            // first.
            setPage(0);
          }}
          options={TAG_SORTS.map((value) => ({ value, label: t(`tags.sorts.${value}`) }))}
        />
      </div>
      {found.length === 0 && (
        <p role="status" className={styles.none}>
          {t('tags.noMatches')}
        </p>
      )}
      <List>
        {found.slice(current * PAGE_SIZE, (current + 1) * PAGE_SIZE).map((tag) => (
          <TagRow
            key={tag.id}
            tag={tag}
            isSelected={tag.id === tagId}
            onOpen={() => onOpenTag(tag.id)}
            onAction={onAction}
          />
        ))}
      </List>
      {pages > 1 && (
        <div ref={pager} className={styles.pager}>
          <IconButton
            icon={ChevronLeft}
            label={t('tags.previous')}
            disabled={current === 0}
            onClick={() => showPage(current - 1)}
          />
          <span className="meta number">{t('tags.page', { page: current + 1, pages })}</span>
          <IconButton
            icon={ChevronRight}
            label={t('tags.next')}
            disabled={current === pages - 1}
            onClick={() => showPage(current + 1)}
          />
        </div>
      )}
    </>
  );
}

/**
 * One tag with its colour, its uses by type and in total, and a menu of changes. The menu passes
 * on the whole list entry, because the dialog needs its name, colour and usage count.
 */
function TagRow({
  tag,
  isSelected,
  onOpen,
  onAction,
}: {
  tag: TagListEntry;
  isSelected: boolean;
  onOpen(): void;
  onAction(action: TagAction): void;
}) {
  const t = useTranslation();
  const { name, colorKey, usageCount } = tag;
  // Contains the tag's name, so that the menus of different rows can be told apart by a screen
  // reader.
  const actions = t('tags.actions', { name });
  // `Object.entries` types its keys as plain strings; the cast restores the types that
  // `GROUP_OF_TYPE` can be indexed with.
  const kinds = Object.entries(tag.typeCounts) as [keyof typeof GROUP_OF_TYPE, number][];
  // Each type becomes its own part of the detail line, with the noun chosen by its number. Counts
  // of 3 and 1 therefore give two parts, joined by a dot, and each gets a noun for its own count.
  return (
    <Row
      current={isSelected}
      className={classes(styles.row, isSelected && 'is-selected')}
      style={tagColors(useTagSwatches(), colorKey)}
      start={<TagDot colorKey={colorKey} label={t(`tags.colors.${colorKey}`)} />}
      detail={kinds
        .map(
          ([type, count]) =>
            `${count.toLocaleString(getDateLocale())} ${nounFor(count, t(`tags.groups.${GROUP_OF_TYPE[type]}`))}`,
        )
        .join(' · ')}
      end={t(usageCount === 1 ? 'tags.use' : 'tags.uses', {
        count: usageCount.toLocaleString(getDateLocale()),
      })}
      onClick={onOpen}
      button={{ 'aria-label': name }}
      actions={
        <Menu
          label={actions}
          align="end"
          trigger={<IconButton size="small" icon={Ellipsis} label={actions} />}
        >
          {TAG_ACTIONS.map(({ kind, icon }) => (
            <MenuItem
              key={kind}
              icon={icon}
              danger={kind === 'delete'}
              onSelect={() => onAction({ kind, tag })}
            >
              {t(`tags.${kind}`)}
            </MenuItem>
          ))}
        </Menu>
      }
    >
      {name}
    </Row>
  );
}
