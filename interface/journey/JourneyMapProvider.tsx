import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { type JourneyMap, JourneyMapContext } from './context';
import {
  PATH_FILTER_STORAGE_KEY,
  readStoredPathFilter,
  readStoredStatusFilter,
  STATUS_FILTER_STORAGE_KEY,
} from './mapRules';

/** Keeps what the journey map shows; the filters also for the next time. */
export function JourneyMapProvider({ children }: { children: ReactNode }) {
  const [pathFilter, setPathFilter] = useState(readStoredPathFilter);
  const [statusFilter, setStatusFilter] = useState(readStoredStatusFilter);
  const [selectedNodeId, setSelectedNodeId] = useState<string | null>(null);
  useEffect(() => keep(PATH_FILTER_STORAGE_KEY, pathFilter), [pathFilter]);
  useEffect(() => keep(STATUS_FILTER_STORAGE_KEY, statusFilter), [statusFilter]);
  const map = useMemo<JourneyMap>(
    () => ({
      ...{ pathFilter, setPathFilter },
      ...{ statusFilter, setStatusFilter },
      ...{ selectedNodeId, setSelectedNodeId },
    }),
    [pathFilter, statusFilter, selectedNodeId],
  );
  return <JourneyMapContext value={map}>{children}</JourneyMapContext>;
}

function keep(key: string, filter: string): void {
  try {
    localStorage.setItem(key, filter);
  } catch {
    // The filter holds until the application ends.
  }
}
