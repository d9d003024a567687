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

/** The preferences as they are stored now, also after they were changed in the settings. */
export function useHomePreferences(projectId: string | null): HomePreferences {
  const stored = useSyncExternalStore(subscribe, () => readStoredHomePreferences(projectId));

  // A record of an earlier layout is written anew, or the next hidden widget would be lost with it.
  useEffect(() => {
    try {
      writeHomePreferences(projectId, readHomePreferences(projectId), false);
    } catch {
      // Full or switched off: the page works without.
    }
  }, [projectId]);

  return useMemo(() => parseHomePreferences(stored), [stored]);
}
