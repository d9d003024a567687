import { useState } from 'react';

/** What the list of events is narrowed down to, until the author goes to another book. */
export function useTimelineFilter(manuscriptId: string | null, focusEntityId: string | null) {
  const [filter, setFilter] = useState({ search: '', importance: '', book: manuscriptId ?? 'all' });
  const [lastBook, setLastBook] = useState(manuscriptId);
  if (manuscriptId !== lastBook) {
    setLastBook(manuscriptId);
    if (manuscriptId !== null) setFilter({ ...filter, book: manuscriptId });
  }
  // Who asks for an event sees it, whatever the list was narrowed down to.
  const [lastFocusId, setLastFocusId] = useState<string | null>(null);
  if (focusEntityId !== lastFocusId) {
    setLastFocusId(focusEntityId);
    if (focusEntityId) setFilter({ search: '', importance: '', book: manuscriptId ?? 'all' });
  }
  return [filter, setFilter] as const;
}

export type TimelineFilter = ReturnType<typeof useTimelineFilter>[0];
