import { useState } from 'react';
import type { TimelineEventRecord } from '../../../shared/records';
import { matchesManuscriptScope } from './timelineEvents';

/** What the list of events is narrowed down to, until the author goes to another book. */
export function useTimelineFilter(manuscriptId: string | null, requested: TimelineEventRecord | null) {
  const ofBook = { search: '', importance: '', book: manuscriptId ?? 'all' };
  const [filter, setFilter] = useState(ofBook);
  const [lastBook, setLastBook] = useState(manuscriptId);
  if (manuscriptId !== lastBook) {
    setLastBook(manuscriptId);
    if (manuscriptId !== null) setFilter({ ...filter, book: manuscriptId });
  }
  // Who asks for an event sees it, whatever the list was narrowed down to.
  const [lastRequested, setLastRequested] = useState<string | null>(null);
  const requestedId = requested?.id ?? null;
  if (requestedId !== lastRequested) {
    setLastRequested(requestedId);
    if (requested)
      setFilter(
        matchesManuscriptScope(requested.manuscriptId, manuscriptId) ? ofBook : { ...ofBook, book: 'all' },
      );
  }
  return [filter, setFilter] as const;
}

export type TimelineFilter = ReturnType<typeof useTimelineFilter>[0];
