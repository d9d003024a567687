/*
 * Scans one book for names that could be mentions, shows them grouped by record, and links the
 * ones chosen. Scanning and linking both go through `run`, which sets the status, shows a failure
 * and ties the work to an abort signal. A scan fills `groups`; the flat `occurrences` list and the
 * checkbox state are derived from it. Linking hands each saved document to the parent and, if all
 * went well, scans again, because the earlier positions in the text may no longer hold.
 */
import { Link, RefreshCw } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { hostSentence, useTranslation } from '../../i18n';
import { Button, Checkbox, StatusCallout } from '../../ui';
import { Panel } from '../../ui/Panel';
import { useToast } from '../../ui/toasts';
import { linkOccurrences, type OpenBook, scanBook } from './missingConnections';
import styles from './references.module.css';
import { ReferencesRefused } from './refusal';
import { type OccurrenceActions, OccurrenceSelection, StoryReferenceGroups } from './StoryReferenceGroups';
import {
  type StoryReferenceGroup,
  type StoryReferenceOccurrence,
  selectStoryReferenceOccurrences,
} from './storyReferences';

/**
 * `onDocumentsPatched` gets each saved document in an array of its own while linking is still
 * going on. The panel keeps no copy of the documents, so a saved text reaches it again through the
 * `documents` property.
 */
interface MissingConnectionsProps {
  projectId: string;
  manuscriptId: string;
  documents: readonly DocumentRecord[];
  onDocumentsPatched(documents: DocumentRecord[]): void;
  onOpenDocument(documentId: string): void;
}

/**
 * The values other than 'idle' are also translation keys: `text(status)` shows the message for
 * 'scanning' or 'linking'.
 */
type MissingConnectionsStatus = 'idle' | 'scanning' | 'linking';

/**
 * One shared set for "nothing selected": clearing an empty selection keeps the same object, so the
 * memoized `selection` doesn't change either.
 */
const NONE: ReadonlySet<string> = new Set();

/** Finds the names in a book's text that aren't mentions yet, and links those that the author selects. */
export const BookMissingConnectionsPanel = (properties: MissingConnectionsProps) => (
  <MissingConnections key={`${properties.projectId} ${properties.manuscriptId}`} {...properties} />
);

/**
 * The wrapper's key holds the project and the manuscript, so another book mounts this anew:
 * groups, selection and error start empty, and the cleanup below aborts the work for the previous
 * book.
 */
function MissingConnections({
  projectId,
  manuscriptId,
  documents,
  onDocumentsPatched,
  onOpenDocument,
}: MissingConnectionsProps) {
  const t = useTranslation();
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`book.missingConnections.${key}`, values);
  const { showToast } = useToast();
  /** What the last scan found; null before the first one. */
  const [groups, setGroups] = useState<StoryReferenceGroup[] | null>(null);
  const [selectedIds, setSelectedIds] = useState(NONE);
  const [status, setStatus] = useState<MissingConnectionsStatus>('idle');
  const [error, setError] = useState('');
  // All occurrences in one flat list, for "link all", "select all" and the comparison of counts.
  // Before the first scan it is empty, not null.
  const occurrences = useMemo(() => selectStoryReferenceOccurrences(groups ?? [], 'all'), [groups]);
  const isBusy = status !== 'idle';
  // Memoized because React compares context values by identity: a new object on each render would
  // re-render the rows' lists even if nothing in it changed.
  const selection = useMemo(() => ({ selectedIds, isBusy }), [selectedIds, isBusy]);

  // A scan or linking can outlast many renders. It asks for the documents through this ref, so it
  // gets the newest ones and not those from the render in which it started.
  const latestDocuments = useRef(documents);
  latestDocuments.current = documents;
  const book: OpenBook = { projectId, manuscriptId, documents: () => latestDocuments.current };
  // Aborts a running scan or linking when the author leaves the page or the book.
  const abortController = useRef(new AbortController());
  // An aborted controller can't be used again, so each mount makes a new one. Strict Mode, for
  // one, runs the cleanup and then the effect again in development.
  useEffect(() => {
    abortController.current = new AbortController();
    return () => abortController.current.abort();
  }, []);

  /** Returns false if the task failed or the author has left the page. */
  async function run(
    task: (signal: AbortSignal) => Promise<void>,
    runningStatus: MissingConnectionsStatus,
    failure: string,
  ): Promise<boolean> {
    // Taken once at the start, so that the checks after the await concern the controller this task
    // began with, even if the ref holds another by then.
    const { signal } = abortController.current;
    setStatus(runningStatus);
    setError('');
    try {
      await task(signal);
      return !signal.aborted;
    } catch (problem) {
      // After an abort the rejection is expected, so no error is shown for it.
      if (!signal.aborted) setError(reasonOf(problem, text(failure)));
      return false;
    } finally {
      setStatus('idle');
    }
  }
  // A refusal carries its reason as a translation key, such as 'staleScan'. Any other problem goes
  // to `hostSentence` together with the text for the failed task.
  const reasonOf = (problem: unknown, failure: string) =>
    problem instanceof ReferencesRefused ? text(problem.reason) : hostSentence(problem, failure);

  const scan = () =>
    run(
      async (signal) => {
        // Set only after the scan has succeeded, so a failed one leaves the previous groups and
        // selection in place. The selection is cleared with the new groups, because its ids belong
        // to the old ones.
        setGroups(await scanBook(book, signal));
        setSelectedIds(NONE);
      },
      'scanning',
      'scanFailed',
    );

  async function link(wanted: readonly StoryReferenceOccurrence[]) {
    const isLinked = await run(
      (signal) => linkOccurrences(wanted, book, signal, (saved) => onDocumentsPatched([saved])),
      'linking',
      'linkFailed',
    );
    // After a failure the error stays visible: a new scan would clear it at once.
    if (!isLinked) return;
    showToast(text('linked', { count: wanted.length }), 'success');
    await scan();
  }

  // The ref object stays the same, so the memoized groups don't re-render when the status or
  // selection changes. Its content is replaced on every render, so a click reaches the current
  // `link` and properties.
  const actions = useRef<OccurrenceActions>({ onSelect() {}, onLink() {}, onOpenDocument() {} });
  actions.current = {
    onSelect: (id) =>
      setSelectedIds((before) => {
        // Copied, because React ignores a state update that returns the same set. `delete` returns
        // false for an id that isn't there, which makes this a toggle: from a and b, toggling b
        // leaves a, and toggling c gives a, b and c.
        const ids = new Set(before);
        if (!ids.delete(id)) ids.add(id);
        return ids;
      }),
    onLink: (occurrence) => void link([occurrence]),
    onOpenDocument,
  };
  // Comparing sizes is enough because the selected ids come from the current occurrences: 3
  // selected of 3 means all. Without the first condition, an empty list would count as fully
  // selected.
  const isAllSelected = occurrences.length > 0 && selectedIds.size === occurrences.length;

  // The status paragraph stays in the page even when empty, so that screen readers notice when its
  // text changes. The empty notice needs a scan that found nothing; null groups mean that none has
  // finished.
  return (
    <Panel
      icon={Link}
      title={text('title')}
      line={text('description')}
      action={
        <Button
          size="small"
          icon={RefreshCw}
          busy={status === 'scanning'}
          disabled={isBusy}
          onClick={() => void scan()}
        >
          {text(groups ? 'scanAgain' : 'scan')}
        </Button>
      }
    >
      <div className={styles.top}>
        <p role="status" className={styles.status}>
          {isBusy && text(status)}
        </p>
        {error && <StatusCallout variant="error">{error}</StatusCallout>}
        {groups && groups.length > 0 && (
          <div className={styles.bar}>
            <Checkbox
              aria-label={text('selectAll')}
              label={<span className="number">{text('selectedCount', { count: selectedIds.size })}</span>}
              checked={isAllSelected}
              onChange={() => setSelectedIds(isAllSelected ? NONE : new Set(occurrences.map(({ id }) => id)))}
            />
            <Button
              size="small"
              disabled={isBusy || selectedIds.size === 0}
              onClick={() => void link(selectStoryReferenceOccurrences(groups, selectedIds))}
            >
              {text('linkSelected')}
            </Button>
            <Button size="small" disabled={isBusy} onClick={() => void link(occurrences)}>
              {text('linkAll')}
            </Button>
          </div>
        )}
      </div>
      {groups && groups.length > 0 && (
        <OccurrenceSelection value={selection}>
          <StoryReferenceGroups {...{ groups, actions }} />
        </OccurrenceSelection>
      )}
      {groups?.length === 0 && !isBusy && (
        <p className={styles.empty}>
          <b>{text('emptyTitle')}</b>
          {text('emptyDescription')}
        </p>
      )}
    </Panel>
  );
}
