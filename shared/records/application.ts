import type { WorkspaceSnapshot } from './workspace';

export type WorkspaceDataState = 'nonempty' | 'empty' | 'missing' | 'corrupted' | 'invalid';

/** What a folder holds of an author's work: numbers of rows, words and files. Any of them above 0 is user data. */
export type WorkspaceDataSignals = Record<
  | 'references'
  | 'projects'
  | 'documents'
  | 'totalWords'
  | 'characters'
  | 'locations'
  | 'timelineEvents'
  | 'secrets'
  | 'organizations'
  | 'authors'
  | 'links'
  | 'documentComments'
  | 'documentRevisions'
  | 'mediaAssets'
  | 'activityEvents'
  | 'styleProfiles'
  | 'meaningfulSettings'
  | 'attachmentFiles'
  | 'mediaFiles'
  | 'coverFiles'
  | 'importFiles'
  | 'backups',
  number
>;

export interface DiscoveryDiagnostics {
  at: string;
  appVersion: string;
  userDataPath: string;
  configPresent: boolean;
  decision: 'OpenPath' | 'CreateFirstInstall' | 'NeedsRecovery';
  selectedPath: string | null;
  reasonCode: string;
  reasonDetail: string;
  candidates: {
    id: string;
    path: string;
    state: WorkspaceDataState;
    hasUserData: boolean;
    signals: WorkspaceDataSignals;
  }[];
  gate: { passed: boolean; failedChecks: string[] };
  warnings: string[];
}

/** What an author has to know about the file of the open library. */
export interface LibraryNotice {
  /**
   * Somebody else changed it, or its disk has lost texts, passages of them, files or what is beside them: what was found
   * is kept at `path`. Or the disk takes nothing at the moment, and `path` is the library itself.
   * Or the backup at `path` lacks files that could not be read.
   */
  kind:
    | 'changed-elsewhere'
    | 'texts-lost'
    | 'passages-lost'
    | 'history-lost'
    | 'files-lost'
    | 'not-writable'
    | 'not-in-backup';
  path: string;
  /** Names of the texts and files that are gone or damaged, as far as they are known. */
  missing?: string[];
  /** How much else is gone; null where nothing says it. */
  untitled?: number | null;
  /** A file with the titles, where they are too many for the notice. */
  list?: string;
}

export interface RecoveryCandidate {
  id: string;
  path: string;
  label: string;
  state: WorkspaceDataState;
  hasUserData: boolean;
  /** Its database is damaged; opening it goes on with what can still be read. */
  isReadableInPart: boolean;
  /** A sync program may still be bringing the rest of its file. */
  isArriving: boolean;
  signals: WorkspaceDataSignals;
  /** The sound ones, and the best damaged one that is newer, with the names of what it has lost as far as known. */
  backups: { path: string; createdAt: string; lost?: string[] }[];
  mtime: string | null;
}

export interface RecoveryStatus {
  startupFailed: boolean;
  startupError: string | null;
  librarySafetyBlocked: boolean;
  librarySafetyFailedChecks: string[];
  discoveryReasonCode: string | null;
  discoveryReasonDetail: string | null;
  diagnostics: DiscoveryDiagnostics | null;
  candidates: RecoveryCandidate[];
  backupsFolder: string | null;
  backupCount: number;
  latestBackupPath: string | null;
  latestBackupCreatedAt: string | null;
  /** The name of the library that it would replace. */
  latestBackupLibrary: string | null;
  /** Names of what it has lost, as far as they are known; null for a sound one. */
  latestBackupLost: string[] | null;
  /** A damaged library that opens, and that would give back more than the latest backup. */
  bestLibraryPath: string | null;
  previousAppVersion: string | null;
  hasLocalAppSnapshot: boolean;
  hasOnlinePreviousVersion: boolean;
}

/** Expected problems of recovery and updates are answers, not failures. */
export type ActionAnswer = { ok: true; error?: null } | { ok: false; error: string };
/**
 * `isWhole`: no backup was needed any more, and the library is open as it is. `replacedPath`: where the library is kept
 * whose place the backup has taken.
 */
export type RecoveryRestoreAnswer = ActionAnswer & { isWhole?: boolean; replacedPath?: string };
export type RecoveryOpenAnswer =
  { ok: true; snapshot: WorkspaceSnapshot } | { ok: false; error: string; blockers?: string[] };

export interface UpdateDownloadProgress {
  state: 'idle' | 'downloading' | 'ready' | 'error';
  percent: number;
  error: string | null;
}

export interface UpdateAvailableEvent {
  currentVersion: string;
  latestVersion: string;
  autoUpdateSupported: boolean;
}

export interface UpdateCheckResult {
  currentVersion: string;
  latestVersion: string | null;
  updateAvailable: boolean;
  downloadUrl: string | null;
  error: string | null;
  autoUpdateSupported: boolean;
  downloadProgress: UpdateDownloadProgress;
}

export interface LinuxInstallStatus {
  supported: boolean;
  runningManaged: boolean;
  installedVersion: string | null;
  action: 'install' | 'update' | 'repair' | null;
  error: boolean;
}

export interface AnalyticsConsentState {
  enabled: boolean;
  choiceShown: boolean;
  activeThisSession: boolean;
}

export type AnalyticsEvent =
  | { name: 'app_started' | 'onboarding_completed' }
  | { name: 'feature_opened'; feature: string }
  | { name: 'export_completed'; format: string }
  | { name: 'export_failed'; format: string; code: string }
  | { name: 'ai_used'; mode: 'local' | 'cloud' }
  | { name: 'update_completed'; version: string };

export interface FindRequest {
  text: string;
  forward: boolean;
  findNext: boolean;
  generation: number;
}

export interface FindResult {
  generation: number;
  activeMatchOrdinal: number;
  matches: number;
  finalUpdate: boolean;
  selectionArea?: { x: number; y: number; width: number; height: number };
}
