/*
 * Keeps one snapshot of the unlock figures in state and hands it to all components below through a
 * context. An effect reloads it on window events, on focus and at a fixed interval, with changes
 * of the journey throttled. Each wanted result goes into the state first and then to the sync that
 * records the unlocked themes. The effect starts anew when the workspace, the document structure
 * or the list of projects changes, and its cleanup makes a load still under way unwanted.
 */
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { DocumentRecord, ProjectRecord } from '../../../shared/records';
import { getDocumentsStructureFingerprint } from '../../session/documentList';
import { MIDNIGHT_WRITER_UNLOCKED_EVENT } from '../nightWindow';
import { AUTHOR_JOURNEY_CHANGED_EVENT } from '../profile';
import { projectIdsOf } from '../storyBibleCounts';
import { createRefresh } from './refresh';
import { ThemeUnlockContext } from './unlockContext';
import { loadThemeUnlockSnapshot } from './unlockSnapshot';
import {
  syncThemeUnlocksFromSnapshot,
  THEME_UNLOCK_REFRESH_EVENT,
  type ThemeUnlockSnapshot,
} from './unlocks';

const REFRESH_INTERVAL_MS = 45_000;
/** Throttles refreshes after changes of the journey: each one loads the events and links of all projects. */
const JOURNEY_REFRESH_PAUSE_MS = 10_000;

interface Properties {
  databasePath: string | null;
  documents: DocumentRecord[];
  projects: ProjectRecord[];
  /** Whether the workspace is loaded. */
  enabled: boolean;
  children: ReactNode;
}

/** Loads the figures that unlock themes, and stores which themes are unlocked. */
export function ThemeUnlockProvider({ databasePath, documents, projects, enabled, children }: Properties) {
  const [snapshot, setSnapshot] = useState<ThemeUnlockSnapshot | null>(null);
  // Lets a load read the newest lists without making them dependencies of the effect. The layout
  // effect runs before the other effect of the same commit, so even the first load sees them.
  const latest = useRef({ documents, projects });
  useLayoutEffect(() => {
    latest.current = { documents, projects };
  });
  // The first load unlocks themes without a toast: the author achieved them earlier.
  const hasLoaded = useRef(false);
  // A new array with the same structure gives the same fingerprint and doesn't restart the effect.
  const structure = useMemo(() => getDocumentsStructureFingerprint(documents), [documents]);
  const projectIds = projectIdsOf(projects);

  useEffect(() => {
    if (!enabled) return;
    const { refresh, refreshThrottled, stop } = createRefresh(async (isWanted) => {
      const { documents, projects } = latest.current;
      const loaded = await loadThemeUnlockSnapshot(projects, documents, databasePath);
      // The effect may have been cleaned up while loading; its figures could belong to another
      // workspace.
      if (!isWanted()) return;
      setSnapshot(loaded);
      // Read before the flag is set. If the first load fails, the next successful one is still
      // silent.
      const notify = hasLoaded.current;
      hasLoaded.current = true;
      syncThemeUnlocksFromSnapshot(loaded, { notify });
    }, JOURNEY_REFRESH_PAUSE_MS);
    const refreshEvents = [THEME_UNLOCK_REFRESH_EVENT, MIDNIGHT_WRITER_UNLOCKED_EVENT, 'focus'];
    for (const name of refreshEvents) window.addEventListener(name, refresh);
    window.addEventListener(AUTHOR_JOURNEY_CHANGED_EVENT, refreshThrottled);
    const timer = setInterval(refresh, REFRESH_INTERVAL_MS);
    refresh();
    return () => {
      stop();
      clearInterval(timer);
      for (const name of refreshEvents) window.removeEventListener(name, refresh);
      window.removeEventListener(AUTHOR_JOURNEY_CHANGED_EVENT, refreshThrottled);
    };
  }, [enabled, structure, projectIds, databasePath]);

  return <ThemeUnlockContext value={snapshot}>{children}</ThemeUnlockContext>;
}
