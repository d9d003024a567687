/** Whether the open library is safe to show. Until the first verdict it is "unknown", which counts as blocked. */
let librarySafetyStatus: 'unknown' | 'passed' | 'blocked' = 'unknown';
let lastFailedChecks: readonly string[] = [];
let acknowledgeEmptyLibrary = false;
let startupFailure: StartupFailure = { failed: false, error: null };

interface StartupFailure {
  failed: boolean;
  error: string | null;
}

export const getLibrarySafetyFailedChecks = (): string[] => [...lastFailedChecks];
export const isLibrarySafetyBlocked = (): boolean => librarySafetyStatus !== 'passed';

export function recordLibrarySafetyVerdict(passed: boolean, failedChecks: readonly string[]): void {
  librarySafetyStatus = passed ? 'passed' : 'blocked';
  lastFailedChecks = [...failedChecks];
}

export const markLibrarySafetyPassed = (): void => recordLibrarySafetyVerdict(true, []);
export const markLibrarySafetyBlocked = (failedChecks: readonly string[]): void =>
  recordLibrarySafetyVerdict(false, failedChecks);

/** The author confirmed that an empty library may be started. */
export const getAcknowledgeEmptyLibrary = (): boolean => acknowledgeEmptyLibrary;
export function setAcknowledgeEmptyLibrary(enabled: boolean): void {
  acknowledgeEmptyLibrary = enabled;
}

export const getStartupFailure = (): StartupFailure => ({ ...startupFailure });
export function markStartupFailure(error: unknown): void {
  const message = error instanceof Error ? error.message : 'The workspace could not be loaded.';
  startupFailure = { failed: true, error: message };
}
export function clearStartupFailure(): void {
  startupFailure = { failed: false, error: null };
}
