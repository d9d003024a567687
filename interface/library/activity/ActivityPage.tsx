/*
 * Shows a project's log page by page and lets the user open documents, restore deletions and clear
 * the history. The loaded list is first reduced to the kinds that are displayed, then to the pages
 * asked for plus the deletions that can be restored. Restoring and clearing both run through
 * `attempt`, which turns their outcome into the one notice at the top. A restoration hands the
 * documents to the parent and marks the story lists as outdated before it reloads the log, while
 * clearing puts the host's answer straight into the list.
 */
import { ChevronDown, History, RotateCcw, Trash2 } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { ActivityRecord, DocumentRecord, Terminology } from '../../../shared/records';
import { getDateLocale, hostSentence, useLocale, useTranslation } from '../../i18n';
import type { Gets } from '../../session/pageProperties';
import { ask } from '../../session/questions';
import { outdateStoryLists } from '../../session/storyLists';
import { useLoaded } from '../../session/useLoaded';
import { Button, EmptyState, PageHead, Skeleton, Status, StatusCallout } from '../../ui';
import page from '../../ui/pages.module.css';
import styles from './ActivityPage.module.css';
import {
  ACTIVITY_KINDS,
  canOpenActivityDocument,
  canRestoreActivity,
  formatActivityWhen,
  getDocumentTypeLabel,
} from './activityEntries';

/**
 * Without a project, the page shows a hint instead of a log, and clearing does nothing.
 */
interface ActivityPageProperties extends Gets<'onSelectDocument' | 'onDocumentsChanged'> {
  projectId: string | null;
  documents: DocumentRecord[];
  terms: Terminology;
}

const ACTIVITY_PAGE_SIZE = 30;
/** The highest limit that the host accepts. To show more entries, the whole log is loaded. */
const MAX_LIMIT = 200;

/** The log of changes to the project's documents, newest first. Deleted documents and images can be restored. */
export function ActivityPage({
  projectId,
  documents,
  terms,
  onSelectDocument,
  onDocumentsChanged,
}: ActivityPageProperties) {
  const t = useTranslation();
  // Counts the pages shown, not those loaded.
  const [pages, setPages] = useState(1);
  const wanted = (pages + 1) * ACTIVITY_PAGE_SIZE; // loads one page ahead, so that "Load more" shows it at once
  // One page asks for 60 entries and five for 180. Six would need 210, which is above the maximum,
  // so the limit is left out.
  const limit = wanted <= MAX_LIMIT ? wanted : undefined;
  const list = useLoaded(projectId, () => window.lorewick.activity.list(projectId ?? '', limit), `${limit}`);
  // Shared by restoring and clearing, so the latest outcome replaces the one before.
  const [notice, setNotice] = useState<{ isError: boolean; text: string } | null>(null);
  // A set, because the user can start another restoration while one is still running; each row
  // shows its own as busy.
  const [restoring, setRestoring] = useState<ReadonlySet<string>>(new Set());
  const documentsById = useMemo(
    () => new Map(documents.map((document) => [document.id, document])),
    [documents],
  );
  // Drops kinds that have no look, such as `restored`. `entries` can therefore be shorter than the
  // loaded list, and paging counts only what can be displayed.
  const entries = useMemo(() => list.value?.filter(({ kind }) => kind in ACTIVITY_KINDS) ?? [], [list.value]);
  // Deletions that can be restored are always listed, however old they are: the host returns all of them.
  const shown = entries.filter(
    (entry, index) => index < pages * ACTIVITY_PAGE_SIZE || canRestoreActivity(entry),
  );
  // True if loaded entries are still hidden, or if the host filled the limit and may hold more.
  // The second test uses the unfiltered list, because the limit applies before kinds are dropped;
  // after a full load only the first test matters.
  const hasMore =
    shown.length < entries.length || (limit !== undefined && (list.value?.length ?? 0) >= limit);

  // `task` returns the translation key of its success message, and `failure` is the key of the
  // fallback text. Errors end here as a notice and are not thrown on, so the callers' next lines
  // run in either case.
  async function attempt(task: () => Promise<string>, failure: string) {
    // Removes the previous outcome, which would otherwise stand beside an action still in
    // progress.
    setNotice(null);
    try {
      const done = await task();
      setNotice({ isError: false, text: t(done) });
    } catch (error) {
      // The host's own sentence is preferred, as it can name the reason, for example that the
      // parent book has to be restored first.
      setNotice({ isError: true, text: hostSentence(error, t(failure)) });
    }
  }
  // `projectId` here is that of the entry and hides the page's own, so the lists of the project
  // that owns the document are outdated.
  async function restore({ id, projectId, documentType }: ActivityRecord) {
    // Copies the set, since React doesn't draw again for an object it already holds, and starts
    // from the latest state so that restorations running side by side keep their ids.
    setRestoring((before) => new Set(before).add(id));
    await attempt(async () => {
      // Only the documents of the answer are used, so the smallest number of activities is
      // requested.
      const answer = await window.lorewick.activity.restore({ activityId: id, limit: 1 });
      onDocumentsChanged(answer.documents);
      outdateStoryLists(projectId);
      await list.reload(); // `answer.activities` can't replace the list: `limit` makes it incomplete
      // An entry without a document type stands for an image.
      return documentType ? 'pages.activity.restored' : 'pages.activity.imageRestored';
    }, 'pages.activity.couldNotRestore');
    // Also reached after a failure, so the button can be used again. Only this id is taken out;
    // other rows stay busy.
    setRestoring((before) => new Set([...before].filter((other) => other !== id)));
  }
  const clear = async () => {
    // The project is checked first, so no question appears without one. If the user declines,
    // nothing has changed yet.
    if (!projectId || !(await ask(t('pages.activity.clearConfirm'), t('pages.activity.clearHistory'))))
      return;
    await attempt(async () => {
      // The answer is the log after clearing, so no second load is needed.
      list.replace(await window.lorewick.activity.clear({ projectId }));
      return 'pages.activity.cleared';
    }, 'pages.activity.couldNotClear');
  };

  return (
    <div className={page.content}>
      <PageHead
        icon={History}
        eyebrow={t('pages.activity.eyebrow')}
        title={t('pages.activity.title')}
        line={t('pages.activity.description')}
      >
        {entries.length > 0 && (
          <Button icon={Trash2} onClick={() => void clear()}>
            {t('pages.activity.clearHistory')}
          </Button>
        )}
      </PageHead>
      <div className={styles.notices}>
        {notice && (
          <StatusCallout variant={notice.isError ? 'error' : 'success'}>{notice.text}</StatusCallout>
        )}
        {list.hasFailed && (
          <StatusCallout variant="error">
            <p>{t('pages.activity.loadFailed')}</p>
            <Button size="small" onClick={() => void list.reload()}>
              {t('tags.retry')}
            </Button>
          </StatusCallout>
        )}
      </div>
      {list.isLoading && <Skeleton label={t('pages.activity.loading')} lines={6} />}
      {!projectId && <Nothing title="pages.activity.noProject" hint="pages.activity.noProjectHint" />}
      {list.value && entries.length === 0 && !hasMore && (
        <Nothing title="pages.activity.empty" hint="pages.activity.emptyHint" />
      )}
      <ul>
        {shown.map((activity) => (
          <ActivityRow
            key={activity.id}
            activity={activity}
            terms={terms}
            isRestoring={restoring.has(activity.id)}
            onRestore={canRestoreActivity(activity) ? () => void restore(activity) : undefined}
            onOpen={
              canOpenActivityDocument(activity, documentsById)
                ? () => onSelectDocument(activity.documentId as string)
                : undefined
            }
          />
        ))}
      </ul>
      {hasMore && (
        <Button icon={ChevronDown} onClick={() => setPages(pages + 1)} className={styles.more}>
          {t('pages.notes.loadMore')}
        </Button>
      )}
    </div>
  );
}

/**
 * Takes translation keys, not finished texts.
 */
function Nothing({ title, hint }: { title: string; hint: string }) {
  const t = useTranslation();
  return (
    <EmptyState title={t(title)} icon={History}>
      {t(hint)}
    </EmptyState>
  );
}

/**
 * Draws one entry. Which buttons appear is decided by the page alone: a button is left out if its
 * handler is missing.
 */
function ActivityRow({
  activity,
  terms,
  isRestoring,
  onRestore,
  onOpen,
}: {
  activity: ActivityRecord;
  terms: ActivityPageProperties['terms'];
  isRestoring: boolean;
  /** Only given if the deletion can be restored; `onOpen` only if the document exists. */
  onRestore?: () => void;
  onOpen?: () => void;
}) {
  const { t, dateLocale } = useLocale();
  const { kind, documentTitle, documentType, restoredAt, createdAt, wordCount } = activity;
  const look = ACTIVITY_KINDS[kind];
  // The page has already filtered such kinds, but `ACTIVITY_KINDS` is partial, so the lookup can
  // be undefined as far as the types know.
  if (!look) return null;
  // Renamed with a capital letter because JSX takes a lowercase tag for an HTML element.
  const { icon: Icon, color } = look;
  return (
    <li className={styles.row}>
      <Icon />
      <div>
        <h2>{documentTitle}</h2>
        <p className="meta number">
          <Status color={color}>{t(`pages.activity.kinds.${kind}`)}</Status>
          <span>
            {documentType ? getDocumentTypeLabel(documentType, terms, t) : t('pages.activity.image')}
          </span>
          {restoredAt && <span>{t('pages.activity.restoredLabel')}</span>}
          <time dateTime={createdAt}>{formatActivityWhen(createdAt, t, dateLocale)}</time>
          {wordCount !== null && (
            <span>{t('editor.panel.words', { count: wordCount.toLocaleString(getDateLocale()) })}</span>
          )}
        </p>
      </div>
      {onRestore && (
        <Button icon={RotateCcw} busy={isRestoring} onClick={onRestore}>
          {t('pages.activity.restore')}
        </Button>
      )}
      {onOpen && (
        <Button tone="plain" className={styles.open} onClick={onOpen}>
          {t('pages.activity.open')}
        </Button>
      )}
    </li>
  );
}
