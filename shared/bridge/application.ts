/*
 * Declares the channels for searching in the page, consent to analytics, the app's version and
 * updates, and recovery of a workspace. Requests go from the interface to the host and return a
 * promise, while events travel the other way to subscribers. Every request with an argument names
 * a kind for it, even if only "any", because arguments beyond the declared kinds are dropped.
 */
import type {
  ActionResult,
  AnalyticsConsentState,
  AnalyticsEvent,
  FindRequest,
  FindResult,
  LinuxInstallStatus,
  RecoveryOpenResult,
  RecoveryRestoreResult,
  RecoveryStatus,
  UpdateAvailableEvent,
  UpdateCheckResult,
  UpdateDownloadProgress,
} from '../records';
import { event, request } from './define';

/**
 * `start` resolves without a value: matches arrive through `onResult`, so subscribe before
 * starting a search.
 */
export const find = {
  start: request<[input: FindRequest], void>('lorewick:find:start', 'any'),
  stop: request<[], void>('lorewick:find:stop'),
  onOpen: event<void>('lorewick:find:open'),
  onResult: event<FindResult>('lorewick:find:result'),
};

/**
 * No argument kind describes a boolean, so `setConsent` has to use "any" and leave the check to
 * its handler.
 */
export const analytics = {
  getConsent: request<[], AnalyticsConsentState>('lorewick:analytics:get-consent'),
  setConsent: request<[enabled: boolean], AnalyticsConsentState>('lorewick:analytics:set-consent', 'any'),
  track: request<[event: AnalyticsEvent], boolean>('lorewick:analytics:track', 'any'),
};

/**
 * `downloadUpdate` resolves to a single result, while its progress is reported through an event.
 * Each subscription returns a function that ends it, which a view should call when it goes away.
 */
export const app = {
  getVersion: request<[], string>('lorewick:app:version'),
  getLinuxInstallStatus: request<[], LinuxInstallStatus>('lorewick:app:linux-install-status'),
  installLinux: request<[locale: string], LinuxInstallStatus>('lorewick:app:linux-install', 'any'),
  openExternal: request<[href: string], boolean>('lorewick:app:open-external', 'any'),
  checkForUpdates: request<[], UpdateCheckResult>('lorewick:app:check-for-updates'),
  downloadUpdate: request<[], ActionResult>('lorewick:app:download-update'),
  quitAndInstall: request<[], ActionResult>('lorewick:app:quit-and-install'),
  setInstallOnQuit: request<[enabled: boolean], void>('lorewick:app:set-install-on-quit', 'any'),
  onUpdateDownloadProgress: event<UpdateDownloadProgress>('lorewick:app:update-download-progress'),
  onUpdateAvailable: event<UpdateAvailableEvent>('lorewick:app:update-available'),
  onUpdateInstallFailed: event<string>('lorewick:app:update-install-failed'),
};

/**
 * Opening a workspace, trying again and acknowledging an empty one share a result type, so callers
 * can handle all three alike. `acknowledgeEmpty` uses "any", so not even the presence of
 * `confirmed` is checked before the handler runs.
 */
export const recovery = {
  getStatus: request<[], RecoveryStatus>('lorewick:recovery:get-status'),
  tryAgain: request<[], RecoveryOpenResult>('lorewick:recovery:try-again'),
  restoreLatestBackup: request<[], RecoveryRestoreResult>('lorewick:recovery:restore-latest-backup'),
  openWorkspace: request<[workspacePath: string], RecoveryOpenResult>(
    'lorewick:recovery:open-workspace',
    'any',
  ),
  acknowledgeEmpty: request<[input: { confirmed: boolean }], RecoveryOpenResult>(
    'lorewick:recovery:acknowledge-empty',
    'any',
  ),
  rollbackApp: request<[], ActionResult>('lorewick:recovery:rollback-app'),
  openBackupsFolder: request<[], ActionResult>('lorewick:recovery:open-backups-folder'),
};
