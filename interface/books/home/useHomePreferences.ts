import { useEffect, useMemo, useSyncExternalStore } from 'react';
import {
  HOME_PREFERENCES_CHANGED_EVENT,
  type HomePreferences,
  parseHomePreferences,
  readHomePreferences,
  readStoredHomePreferences,
  writeHomePreferences,
} from './homePreferences';

function subscribe(onChange: () => void): () => void {
  window.addEventListener(HOME_PREFERENCES_CHANGED_EVENT, onChange);
  return () => window.removeEventListener(HOME_PREFERENCES_CHANGED_EVENT, onChange);
}

/** Follows the stored preferences, which can also change in the settings. */
export function useHomePreferences(projectId: string | null): HomePreferences {
  const stored = useSyncExternalStore(subscribe, () => readStoredHomePreferences(projectId));

  // Migrates stored preferences of an earlier layout.
  useEffect(() => {
    try {
      writeHomePreferences(projectId, readHomePreferences(projectId), false);
    } catch {
      // Local storage is full or disabled: the page works without it.
    }
  }, [projectId]);

  return useMemo(() => parseHomePreferences(stored), [stored]);
}
