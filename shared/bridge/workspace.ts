import type {
  AtticusImportSummary,
  BackupRecord,
  DiscoveryDiagnostics,
  FirstBookInput,
  LibraryNotice,
  OnboardingInput,
  PortableExportInput,
  PortableExportResult,
  PortableExportSource,
  PortableImportPreview,
  PortableImportResult,
  PortableLocationProblem,
  ProjectRecord,
  ProjectType,
  WorkspaceListing,
  WorkspacePreferences,
  WorkspaceSearchCorpus,
  WorkspaceSnapshot,
} from '../records';
import { event, request } from './define';

type Snapshot = { snapshot: WorkspaceSnapshot };
type Backups = { backups: BackupRecord[] };

export const workspace = {
  portableSource: request<[], PortableExportSource>('lorewick:workspace:portable-source'),
  portableLocationProblem: request<[], PortableLocationProblem | null>(
    'lorewick:workspace:portable-location-problem',
  ),
  exportPortable: request<[input: PortableExportInput], PortableExportResult | null>(
    'lorewick:workspace:portable-export',
    'record',
  ),
  previewPortable: request<[], PortableImportPreview | null>('lorewick:workspace:portable-preview'),
  confirmPortable: request<[input: { ticket: string; name: string }], PortableImportResult>(
    'lorewick:workspace:portable-confirm',
    'record',
  ),
  cancelPortable: request<[], void>('lorewick:workspace:portable-cancel'),
  openPortableFolder: request<[], void>('lorewick:workspace:portable-open-folder'),
  createBackup: request<[], { backup: BackupRecord } & Backups>('lorewick:workspace:create-backup'),
  listBackups: request<[], Backups>('lorewick:workspace:list-backups'),
  /** If `mustBeWhole` is set, a damaged backup isn't restored: the result then lists what is missing in it. */
  restoreBackup: request<
    [input: { backupPath: string; mustBeWhole?: boolean }],
    (WorkspaceSnapshot & { preRestoreSnapshotPath: string }) | { lost: string[] }
  >('lorewick:workspace:restore-backup', 'record'),
  importBackup: request<[], { backup: BackupRecord | null; canceled?: true } & Backups>(
    'lorewick:workspace:import-backup',
  ),
  importAtticusBackup: request<
    [],
    ({ summary: AtticusImportSummary; canceled: false } & Snapshot) | { summary: null; canceled: true }
  >('lorewick:workspace:import-atticus-backup'),
  exportBackup: request<[input: { backupPath: string }], { exportedPath: string; canceled?: true }>(
    'lorewick:workspace:export-backup',
    'record',
  ),
  deleteBackup: request<[input: { backupPath: string }], Backups>(
    'lorewick:workspace:delete-backup',
    'record',
  ),
  markOnboardingComplete: request<[], WorkspaceSnapshot>('lorewick:workspace:mark-onboarding-complete'),
  completeOnboarding: request<[input: OnboardingInput], WorkspaceSnapshot>(
    'lorewick:workspace:complete-onboarding',
    'record',
  ),
  savePreferences: request<[changes: Partial<WorkspacePreferences>], { preferences: WorkspacePreferences }>(
    'lorewick:workspace:save-preferences',
    'record',
  ),
  createFirstBook: request<[input: FirstBookInput], Snapshot>(
    'lorewick:workspace:create-first-book',
    'record',
  ),
  listNotices: request<[], LibraryNotice[]>('lorewick:workspace:list-notices'),
  forgetNotice: request<[notice: LibraryNotice], void>('lorewick:workspace:forget-notice', 'record'),
  onNotice: event<null>('lorewick:workspace:notice'),
  listDirectories: request<[], WorkspaceListing>('lorewick:workspace:list-directories'),
  pickDirectory: request<[], { canceled: boolean; snapshot: WorkspaceSnapshot | null }>(
    'lorewick:workspace:pick-directory',
  ),
  create: request<[input: { name: string }], Snapshot>('lorewick:workspace:create', 'record'),
  /** Reads the version of the library that another computer has saved since, or returns null. */
  readNewerVersion: request<[], WorkspaceSnapshot | null>('lorewick:workspace:read-newer-version'),
  openNewerVersion: request<[], void>('lorewick:workspace:open-newer-version'),
  switchDirectory: request<[workspacePath: string], Snapshot>('lorewick:workspace:switch-directory', 'text'),
  renameDirectory: request<
    [input: { workspacePath: string; newName: string }],
    { snapshot: null; workspaces: WorkspaceListing }
  >('lorewick:workspace:rename-directory', 'record'),
  deleteDirectory: request<
    [input: { workspacePath: string }],
    { snapshot: WorkspaceSnapshot | null; workspaces: WorkspaceListing }
  >('lorewick:workspace:delete-directory', 'record'),
};

export const search = {
  getWorkspaceCorpus: request<[], WorkspaceSearchCorpus>('lorewick:workspace:search-corpus'),
};

export const project = {
  save: request<
    [input: { id: string; name?: string; description?: string | null; projectType?: ProjectType }],
    { project: ProjectRecord }
  >('lorewick:project:save', ['id']),
  setActive: request<[input: { projectId: string }], Snapshot>('lorewick:project:set-active', ['projectId']),
  create: request<
    [input: { name: string; description?: string | null; projectType?: ProjectType }],
    Snapshot
  >('lorewick:project:create', 'record'),
};

type Features = { enabledPluginIds: string[] };

export const plugins = {
  getEnabled: request<[], Features>('lorewick:plugins:get-enabled'),
  setEnabled: request<[input: { pluginId: string; enabled: boolean }], Features>(
    'lorewick:plugins:set-enabled',
    ['pluginId'],
  ),
  setEnabledIds: request<[input: { pluginIds: string[] }], Features>(
    'lorewick:plugins:set-enabled-ids',
    'record',
  ),
};

/** Explains how the host chose the library at startup, for debugging. `window.lorewick` has no function for it. */
export const discoveryDiagnostics = request<[], DiscoveryDiagnostics | null>(
  'lorewick:workspace:get-discovery-diagnostics',
);
