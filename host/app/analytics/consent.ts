import type { AnalyticsConsentState } from '../../../shared/records';
import { getAppPreferences, initAppPreferencesStore, setAppPreferences } from '../preferences';
import { ANALYTICS_SERVICE, AnalyticsClient } from './client';
import { AnonymousAnalyticsGate } from './gate';

/* The author's consent to anonymous analytics, and the events about a start, which wait until the client is ready. */

let client = new AnalyticsClient(ANALYTICS_SERVICE);
const gate = new AnonymousAnalyticsGate((name, properties) => client.track(name, properties));

let runningVersion = '';
let windowCreated = false;
let appStartedSent = false;
let pendingUpdateVersion: string | null = null;

/** Starts the client if the author has already agreed. A first consent takes effect at the next start. */
export async function prepareAnonymousAnalytics(
  userDataPath: string,
  appVersion: string,
  service = ANALYTICS_SERVICE,
): Promise<void> {
  runningVersion = appVersion;
  client = new AnalyticsClient(service);
  initAppPreferencesStore(userDataPath);
  const isAllowed = getAppPreferences().anonymousAnalyticsEnabled;
  gate.setEnabled(isAllowed);
  if (!isAllowed) return;
  try {
    await client.initialise();
    gate.setReady(true);
  } catch {
    return gate.setReady(false);
  }
  flushStartupEvents();
}

export function getAnalyticsConsentState(): AnalyticsConsentState {
  const { anonymousAnalyticsEnabled: enabled, analyticsChoiceShown: choiceShown } = getAppPreferences();
  return { enabled, choiceShown, activeThisSession: enabled && gate.isReady() };
}

export function setAnalyticsConsent(enabled: boolean): AnalyticsConsentState {
  // Withdrawn consent takes effect at once, even if it can't be stored.
  if (!enabled) gate.setEnabled(false);
  const { anonymousAnalyticsEnabled } = setAppPreferences({
    anonymousAnalyticsEnabled: enabled,
    analyticsChoiceShown: true,
    ...(!enabled && { pendingOnboardingAnalyticsEvent: false }),
  });
  gate.setEnabled(anonymousAnalyticsEnabled);
  return getAnalyticsConsentState();
}

export function trackAnonymousEvent(event: unknown): boolean {
  const { name, version } = (event ?? {}) as Record<string, unknown>;
  return name === 'update_completed' && version !== runningVersion ? false : gate.track(event);
}

/** Called when the main window exists. */
export function recordAppStarted(): void {
  windowCreated = true;
  flushStartupEvents();
}

export function trackVersionChange(): void {
  const { anonymousAnalyticsEnabled, lastAnalyticsAppVersion: previous } = getAppPreferences();
  if (anonymousAnalyticsEnabled && previous && previous !== runningVersion) {
    pendingUpdateVersion = runningVersion;
  }
  remember({ lastAnalyticsAppVersion: runningVersion });
  flushStartupEvents();
}

export function recordOnboardingCompleted(): void {
  const isSent = gate.track({ name: 'onboarding_completed' });
  if (!isSent && getAppPreferences().anonymousAnalyticsEnabled) {
    remember({ pendingOnboardingAnalyticsEvent: true });
  }
}

function flushStartupEvents(): void {
  if (!gate.isReady()) return;
  if (pendingUpdateVersion && gate.track({ name: 'update_completed', version: pendingUpdateVersion })) {
    pendingUpdateVersion = null;
  }
  if (windowCreated && !appStartedSent) appStartedSent = gate.track({ name: 'app_started' });
  if (getAppPreferences().pendingOnboardingAnalyticsEvent && gate.track({ name: 'onboarding_completed' })) {
    remember({ pendingOnboardingAnalyticsEvent: false });
  }
}

/** Stores preferences. Errors are ignored: a full disk must not keep the application from starting. */
function remember(patch: Parameters<typeof setAppPreferences>[0]): void {
  try {
    setAppPreferences(patch);
  } catch {}
}
