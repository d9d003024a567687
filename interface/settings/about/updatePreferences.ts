const KEY = 'lorewick.app-update-preferences';

interface AppUpdatePreferences {
  dismissedVersion: string | null;
  /** Whether to install an update when the application quits. Applies to the current run only. */
  installOnQuit: boolean;
}

export function loadAppUpdatePreferences(): AppUpdatePreferences {
  try {
    const { dismissedVersion, installOnQuit } = JSON.parse(localStorage.getItem(KEY) ?? '{}') ?? {};
    return {
      dismissedVersion: typeof dismissedVersion === 'string' ? dismissedVersion : null,
      installOnQuit: Boolean(installOnQuit),
    };
  } catch {
    return { dismissedVersion: null, installOnQuit: false };
  }
}

export function saveAppUpdatePreferences(next: Partial<AppUpdatePreferences>): AppUpdatePreferences {
  const merged = { ...loadAppUpdatePreferences(), ...next };
  try {
    localStorage.setItem(KEY, JSON.stringify(merged));
  } catch {
    // Without storage, the choice to install an update on quitting still applies to this run. No later one needs it.
  }
  return merged;
}

export const shouldShowUpdatePrompt = (
  latestVersion: string | null,
  { installOnQuit }: AppUpdatePreferences,
): boolean => latestVersion !== null && !installOnQuit;
