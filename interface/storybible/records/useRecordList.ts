import { useEffect } from 'react';
import { type Loaded, useLoaded } from '../links';
import { tryUnsaved } from './recordEditing';

export interface RecordList<Stored> extends Loaded<Stored[]> {
  /** Read since the screen was opened. Until then the rows are those of the last visit, and nothing is edited. */
  isFresh: boolean;
}

/** What each kind of list held when it was left. */
const left = new Map<string, { projectId: string; records: unknown[] }>();

/** Every record of a project. Who comes back to a list sees it at once, while thousands are still on their way. */
export function useRecordList<Stored>(
  kind: string,
  projectId: string,
  load: () => Promise<Stored[]>,
): RecordList<Stored> {
  const loaded = useLoaded(projectId, async () => {
    // The host reads at once, but writes in turn: the list would lack what was typed just before the page was left.
    await tryUnsaved();
    return load();
  });
  const { value } = loaded;
  useEffect(() => {
    if (value) left.set(kind, { projectId, records: value });
  }, [kind, projectId, value]);
  const before = left.get(kind);
  const known = before?.projectId === projectId ? (before.records as Stored[]) : undefined;
  return { ...loaded, value: value ?? known, isFresh: value !== undefined };
}
