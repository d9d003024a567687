export interface AppUpdatePreferences {
  dismissedVersion: string | null;
  installOnQuit: boolean;
}

const STORAGE_KEY = 'lorewick.app-update-preferences';

export function loadAppUpdatePreferences(): AppUpdatePreferences {
  try {
    const stored = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}');
    return {
      dismissedVersion: typeof stored.dismissedVersion === 'string' ? stored.dismissedVersion : null,
      installOnQuit: Boolean(stored.installOnQuit),
    };
  } catch {
    return { dismissedVersion: null, installOnQuit: false };
  }
}

/** Keeps what `next` doesn't name. */
export function saveAppUpdatePreferences(next: Partial<AppUpdatePreferences>): AppUpdatePreferences {
  const merged = { ...loadAppUpdatePreferences(), ...next };
  localStorage.setItem(STORAGE_KEY, JSON.stringify(merged));
  return merged;
}

/** A dismissal holds for the running application only, so the stored one doesn't count here. */
export const shouldShowUpdatePrompt = (
  latestVersion: string | null | undefined,
  preferences: AppUpdatePreferences,
): boolean => Boolean(latestVersion) && !preferences.installOnQuit;

/** The author is asked once, as soon as it is known that they have not been. */
export const shouldShowAnalyticsPrompt = (
  eligible: boolean,
  consent: { choiceShown: boolean } | null,
): boolean => eligible && consent !== null && !consent.choiceShown;
