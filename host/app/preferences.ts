import { type AppLocale, isAppLocale } from '../../shared/locales';
import { type AppThemeMode, isAppThemeMode } from '../../shared/themes';
import { JsonFileStore } from '../database/jsonFileStore';

/** The application's own preferences, which don't depend on the open workspace. */
interface AppPreferences {
  theme: AppThemeMode | null;
  locale: AppLocale | null;
  anonymousAnalyticsEnabled: boolean;
  /** The author has answered the question about anonymous usage events. */
  analyticsChoiceShown: boolean;
  /** The version that ran last, to notice an update. */
  lastAnalyticsAppVersion: string | null;
  pendingOnboardingAnalyticsEvent: boolean;
}

export const isVersionText = (value: unknown): value is string =>
  typeof value === 'string' && /^\d+\.\d+\.\d+(-[A-Za-z0-9.-]+)?$/.test(value);

function normalize(stored: unknown): AppPreferences {
  const values = (typeof stored === 'object' && stored !== null ? stored : {}) as Record<string, unknown>;
  const { theme, locale, lastAnalyticsAppVersion } = values;
  return {
    theme: isAppThemeMode(theme) ? theme : null,
    locale: isAppLocale(locale) ? locale : null,
    anonymousAnalyticsEnabled: values.anonymousAnalyticsEnabled === true,
    analyticsChoiceShown: values.analyticsChoiceShown === true,
    lastAnalyticsAppVersion: isVersionText(lastAnalyticsAppVersion) ? lastAnalyticsAppVersion : null,
    pendingOnboardingAnalyticsEvent: values.pendingOnboardingAnalyticsEvent === true,
  };
}

const store = new JsonFileStore('App preferences', normalize);

export const initAppPreferencesStore = (userDataPath: string): void =>
  store.init(userDataPath, 'preferences.json');

export const hasAppPreferencesFile = (): boolean => store.exists;

export const getAppPreferences = (): AppPreferences => store.state;

/** Changes the preferences in `patch`. An invalid value is replaced by its default. */
export const setAppPreferences = (patch: { [Key in keyof AppPreferences]?: unknown }): AppPreferences =>
  store.write(normalize({ ...store.state, ...patch }));
