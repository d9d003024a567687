import { Link, RefreshCw } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { hostSentence, useTranslation } from '../../i18n';
import { Button, Checkbox, StatusCallout } from '../../ui';
import { Panel } from '../../ui/Panel';
import { useToast } from '../../ui/toasts';
import { linkPlaces, type OpenBook, scanBook } from './missingConnections';
import styles from './references.module.css';
import { ReferencesRefused } from './refusal';
import { ChosenPlaces, type PlaceActions, StoryReferenceGroups } from './StoryReferenceGroups';
import {
  type StoryReferenceGroup,
  type StoryReferenceOccurrence,
  selectStoryReferenceOccurrences,
} from './storyReferences';

interface MissingConnectionsProps {
  projectId: string;
  manuscriptId: string;
  documents: readonly DocumentRecord[];
  onDocumentsPatched(documents: DocumentRecord[]): void;
  onOpenDocument(documentId: string): void;
}

type MissingConnectionsStatus = 'idle' | 'scanning' | 'linking';

const NONE: ReadonlySet<string> = new Set();

/** Finds the names that a book's text has no link for, and links those that the author chooses. */
export const BookMissingConnectionsPanel = (properties: MissingConnectionsProps) => (
  <MissingConnections key={`${properties.projectId} ${properties.manuscriptId}`} {...properties} />
);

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
  /** null until the book was scanned. */
  const [groups, setGroups] = useState<StoryReferenceGroup[] | null>(null);
  const [selectedIds, setSelectedIds] = useState(NONE);
  const [status, setStatus] = useState<MissingConnectionsStatus>('idle');
  const [error, setError] = useState('');
  const places = useMemo(() => selectStoryReferenceOccurrences(groups ?? [], 'all'), [groups]);
  const isBusy = status !== 'idle';
  const chosen = useMemo(() => ({ selectedIds, isBusy }), [selectedIds, isBusy]);

  const held = useRef(documents);
  held.current = documents;
  const book: OpenBook = { projectId, manuscriptId, documents: () => held.current };
  // Whatever still runs when the page shows something else ends at its next step.
  const shown = useRef(new AbortController());
  useEffect(() => {
    shown.current = new AbortController();
    return () => shown.current.abort();
  }, []);

  /** False when it failed, or when nobody looks any more. */
  async function run(
    work: (signal: AbortSignal) => Promise<void>,
    now: MissingConnectionsStatus,
    failure: string,
  ): Promise<boolean> {
    const { signal } = shown.current;
    setStatus(now);
    setError('');
    try {
      await work(signal);
      return !signal.aborted;
    } catch (problem) {
      if (!signal.aborted) setError(reasonOf(problem, text(failure)));
      return false;
    } finally {
      setStatus('idle');
    }
  }
  const reasonOf = (problem: unknown, failure: string) =>
    problem instanceof ReferencesRefused ? text(problem.reason) : hostSentence(problem, failure);

  const scan = () =>
    run(
      async (signal) => {
        setGroups(await scanBook(book, signal));
        setSelectedIds(NONE);
      },
      'scanning',
      'scanFailed',
    );

  async function link(wanted: readonly StoryReferenceOccurrence[]) {
    const isLinked = await run(
      (signal) => linkPlaces(wanted, book, signal, (saved) => onDocumentsPatched([saved])),
      'linking',
      'linkFailed',
    );
    if (!isLinked) return;
    showToast(text('linked', { count: wanted.length }), 'success');
    await scan();
  }

  const actions = useRef<PlaceActions>({ onSelect() {}, onLink() {}, onOpenDocument() {} });
  actions.current = {
    onSelect: (id) =>
      setSelectedIds((before) => {
        const ids = new Set(before);
        if (!ids.delete(id)) ids.add(id);
        return ids;
      }),
    onLink: (place) => void link([place]),
    onOpenDocument,
  };
  const isAllSelected = places.length > 0 && selectedIds.size === places.length;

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
              onChange={() => setSelectedIds(isAllSelected ? NONE : new Set(places.map(({ id }) => id)))}
            />
            <Button
              size="small"
              disabled={isBusy || selectedIds.size === 0}
              onClick={() => void link(selectStoryReferenceOccurrences(groups, selectedIds))}
            >
              {text('linkSelected')}
            </Button>
            <Button size="small" disabled={isBusy} onClick={() => void link(places)}>
              {text('linkAll')}
            </Button>
          </div>
        )}
      </div>
      {groups && groups.length > 0 && (
        <ChosenPlaces value={chosen}>
          <StoryReferenceGroups {...{ groups, actions }} />
        </ChosenPlaces>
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
