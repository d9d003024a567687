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
  /** Whether the host can download and install updates. If not, the browser downloads an installer. */
  autoUpdateSupported: boolean;
  downloadProgress: UpdateDownloadProgress;
  installOnQuit: boolean;
  checking: boolean;
  isRequestingDownload: boolean;
  /** Whether the author has closed the banner. Not stored: the next start shows it again. */
  isDismissed: boolean;
}

/** The state of updates in the interface, and the operations for them. */
export interface AppUpdater {
  store: Store<Facts>;
  /** Checks for updates, and listens to the host. Returns a function that stops listening. */
  start(): () => void;
  checkForUpdates(): Promise<UpdateCheckResult | null>;
  downloadUpdate(): Promise<void>;
  downloadAndInstallNow(): Promise<void>;
  /** Resolves to false if the update isn't installed. */
  restartToInstall(): Promise<boolean>;
  dismissPrompt(): void;
  scheduleInstallOnQuit(): Promise<void>;
}

export interface AppUpdateState
  extends Omit<AppUpdater, 'store' | 'start'>,
    Omit<Facts, 'isDismissed' | 'isRequestingDownload'> {
  updateAvailable: boolean;
  downloading: boolean;
  bannerVisible: boolean;
}

/** Whether there is an update, whether it is being downloaded, and whether the banner is visible. */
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

export function createAppUpdater(app: Lorewick['app']): AppUpdater {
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
    await setInstallOnQuit(true).catch(() => {}); // a failure is harmless: each download also sets installOnQuit
    const { state } = store.getState().downloadProgress;
    if (state !== 'ready' && state !== 'downloading') await downloadUpdate();
  }

  // A failed check is repeated when the network returns, or at the next start.
  const checkQuietly = () => void checkForUpdates().catch(() => {});

  async function readVersion() {
    const currentVersion = await app.getVersion();
    if (currentVersion) store.setState({ currentVersion });
  }

  return {
    store,
    start() {
      // The stored value was meant for the update of a previous run.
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
