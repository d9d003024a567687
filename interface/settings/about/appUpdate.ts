import type { Lorewick } from '../../../shared/bridge';
import type {
  UpdateAvailableEvent,
  UpdateCheckResult,
  UpdateDownloadProgress,
} from '../../../shared/records';
import { compareVersions } from '../../../shared/versions';
import { createStore, type Store } from '../../session/observable';
import { saveEverything } from '../../session/unsavedWork';
import { MANUAL_UPDATE_ERROR } from './updateErrors';
import {
  loadAppUpdatePreferences,
  saveAppUpdatePreferences,
  shouldShowUpdatePrompt,
} from './updatePreferences';

interface Facts {
  /** The running version. */
  currentVersion: string;
  latestVersion: string | null;
  /** The host downloads and installs by itself; elsewhere the browser downloads an installer. */
  autoUpdateSupported: boolean;
  downloadProgress: UpdateDownloadProgress;
  installOnQuit: boolean;
  checking: boolean;
  isRequestingDownload: boolean;
  /** For the rest of this run. */
  isDismissed: boolean;
}

/** What the interface knows of updates, and what can be done about them. */
export interface AppUpdate {
  store: Store<Facts>;
  /** Answers how to stop listening. */
  start(): () => void;
  checkForUpdates(): Promise<UpdateCheckResult | null>;
  downloadUpdate(): Promise<void>;
  downloadAndInstallNow(): Promise<void>;
  /** False when the application stays as it is. */
  restartToInstall(): Promise<boolean>;
  dismissPrompt(): void;
  scheduleInstallOnQuit(): Promise<void>;
}

export interface AppUpdateState
  extends Omit<AppUpdate, 'store' | 'start'>,
    Omit<Facts, 'isDismissed' | 'isRequestingDownload'> {
  updateAvailable: boolean;
  downloading: boolean;
  bannerVisible: boolean;
}

/** What follows from the facts. */
export function describeUpdate(facts: Facts) {
  const { currentVersion, latestVersion, downloadProgress, isDismissed, installOnQuit } = facts;
  const { state } = downloadProgress;
  const updateAvailable = latestVersion !== null && compareVersions(latestVersion, currentVersion) > 0;
  const isOffered =
    updateAvailable &&
    !isDismissed &&
    shouldShowUpdatePrompt(latestVersion, { dismissedVersion: null, installOnQuit });
  return {
    updateAvailable,
    downloading: facts.isRequestingDownload || state === 'downloading',
    bannerVisible: state === 'downloading' || state === 'ready' || isOffered,
  };
}

export function createAppUpdate(app: Lorewick['app']): AppUpdate {
  const store = createStore<Facts>({
    currentVersion: '0.1.0',
    latestVersion: null,
    autoUpdateSupported: false,
    downloadProgress: { state: 'idle', percent: 0, error: null },
    installOnQuit: loadAppUpdatePreferences().installOnQuit,
    checking: false,
    isRequestingDownload: false,
    isDismissed: false,
  });

  const apply = ({ currentVersion, latestVersion, ...news }: UpdateAvailableEvent | UpdateCheckResult) =>
    store.setState({
      currentVersion,
      latestVersion,
      autoUpdateSupported: news.autoUpdateSupported,
      ...('downloadProgress' in news && news.downloadProgress
        ? { downloadProgress: news.downloadProgress }
        : {}),
    });

  const setInstallOnQuit = (installOnQuit: boolean) => {
    saveAppUpdatePreferences({ installOnQuit, dismissedVersion: null });
    store.setState({ installOnQuit });
    return app.setInstallOnQuit(installOnQuit);
  };

  async function checkForUpdates() {
    store.setState({ checking: true });
    try {
      const result = await app.checkForUpdates();
      if (result) apply(result);
      return result ?? null;
    } finally {
      store.setState({ checking: false });
    }
  }

  async function downloadUpdate() {
    store.setState({ isRequestingDownload: true, isDismissed: false });
    const answer = await app.downloadUpdate().catch(() => null);
    if (!answer?.ok) {
      const error = answer?.error || MANUAL_UPDATE_ERROR;
      store.setState({ downloadProgress: { state: 'error', percent: 0, error } });
    } else if (!store.getState().autoUpdateSupported) store.setState({ isDismissed: true });
    store.setState({ isRequestingDownload: false });
  }

  async function scheduleInstallOnQuit() {
    store.setState({ isDismissed: false });
    await setInstallOnQuit(true).catch(() => {}); // the download asks the host for it, too
    const { state } = store.getState().downloadProgress;
    if (state !== 'ready' && state !== 'downloading') await downloadUpdate();
  }

  // What cannot be asked now is asked again when the network returns, or at the next start.
  const checkQuietly = () => void checkForUpdates().catch(() => {});

  async function readVersion() {
    const currentVersion = await app.getVersion();
    if (currentVersion) store.setState({ currentVersion });
  }

  return {
    store,
    start() {
      // The choice was made for an update of the run before.
      if (store.getState().installOnQuit) setInstallOnQuit(false).catch(() => {});
      readVersion()
        .catch(() => {})
        .finally(checkQuietly);
      window.addEventListener('online', checkQuietly);
      const stops = [
        app.onUpdateDownloadProgress((downloadProgress) => store.setState({ downloadProgress })),
        app.onUpdateAvailable(apply),
        () => window.removeEventListener('online', checkQuietly),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
    checkForUpdates,
    downloadUpdate,
    scheduleInstallOnQuit,
    downloadAndInstallNow: () =>
      store.getState().autoUpdateSupported ? scheduleInstallOnQuit() : downloadUpdate(),
    async restartToInstall() {
      try {
        return (await saveEverything()) && (await app.quitAndInstall()).ok === true;
      } catch {
        return false;
      }
    },
    dismissPrompt: () => store.setState({ isDismissed: true }),
  };
}
