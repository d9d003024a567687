import { useState } from 'react';
import type { TimelineEventRecord } from '../../../shared/records';
import { matchesManuscriptScope } from './timelineEvents';

/** The filter of the event list. When the author opens another book, the list shows that book's events. */
export function useTimelineFilter(manuscriptId: string | null, requested: TimelineEventRecord | null) {
  const ofBook = { search: '', importance: '', book: manuscriptId ?? 'all' };
  const [filter, setFilter] = useState(ofBook);
  const [lastBook, setLastBook] = useState(manuscriptId);
  if (manuscriptId !== lastBook) {
    setLastBook(manuscriptId);
    if (manuscriptId !== null) setFilter({ ...filter, book: manuscriptId });
  }
  // When another page opens an event, filters that would hide it are reset.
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
