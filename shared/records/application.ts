import type { WorkspaceSnapshot } from './workspace';

export type WorkspaceDataState = 'nonempty' | 'empty' | 'missing' | 'corrupted' | 'invalid';

/** Counts of the rows, words and files in a workspace folder. If any is above 0, the folder holds an author's data. */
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

/** A warning for the author about the file of the open library, or about one of its backups. */
export interface LibraryNotice {
  kind:
    | 'changed-elsewhere'
    | 'texts-lost'
    | 'passages-lost'
    | 'history-lost'
    | 'files-lost'
    | 'not-writable'
    | 'not-in-backup';
  /**
   * For "changed-elsewhere", a copy of the replaced version of the library. For kinds that end in "-lost", the damaged
   * backup or a copy of the damaged library. For "not-writable", the library. For "not-in-backup", the backup.
   */
  path: string;
  /** Titles of lost or damaged texts and names of lost files, as far as they are known. */
  missing?: string[];
  /** The number of lost or damaged texts whose titles are unknown; null if that number is unknown too. */
  untitled?: number | null;
  /** A text file with all titles, if there are too many for the notice. */
  list?: string;
}

export interface RecoveryCandidate {
  id: string;
  path: string;
  label: string;
  state: WorkspaceDataState;
  hasUserData: boolean;
  /** The database is damaged, but the library can be opened with what is still readable. */
  isReadableInPart: boolean;
  /** The database file looks incomplete because a sync program may still be downloading it. */
  isArriving: boolean;
  signals: WorkspaceDataSignals;
  /** Intact backups, and the best damaged one if it is newer. `lost` names what is missing in the damaged one. */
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
  /** The name of the library that restoring the latest backup would replace. */
  latestBackupLibrary: string | null;
  /** What is missing in the latest backup, as far as it is known; null if the backup is intact. */
  latestBackupLost: string[] | null;
  /** A damaged library that can still be opened, if that is recommended instead of restoring the latest backup. */
  bestLibraryPath: string | null;
  previousAppVersion: string | null;
  hasLocalAppSnapshot: boolean;
  hasOnlinePreviousVersion: boolean;
}

/** Recovery and updates return expected problems as values, instead of throwing them. */
export type ActionResult = { ok: true; error?: null } | { ok: false; error: string };
/**
 * `isWhole`: the library could be opened after all, so no backup was restored. `replacedPath`: the safety copy of the
 * library that the backup has replaced.
 */
export type RecoveryRestoreResult = ActionResult & { isWhole?: boolean; replacedPath?: string };
export type RecoveryOpenResult =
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
