import { APP_DOWNLOAD_URL, APP_VERSION_CHECK_URL } from '../../../shared/identity';
import type {
  ActionResult,
  UpdateAvailableEvent,
  UpdateCheckResult,
  UpdateDownloadProgress,
} from '../../../shared/records';
import { compareVersions } from '../../../shared/versions';
import type { UpdateClient } from './client';
import { isReleaseVersion, openManualUpdate, resolveInstaller } from './installerAddress';
import { fetchVersionManifest } from './versionManifest';

const INITIAL_UPDATE_CHECK_DELAY_MS = 15_000;
const UPDATE_CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000;
const FEED_LIMIT_MS = 15_000;

/** What the updater needs of the running application and the desktop. */
export interface UpdateDesktop {
  readonly platform: string;
  readonly arch: string;
  readonly packaged: boolean;
  readonly version: string;
  /** Installs updates, but only in packaged Windows builds. Otherwise, the author's browser downloads the installer. */
  readonly client: UpdateClient | null;
  /** For tests: an address to use instead of `APP_VERSION_CHECK_URL`. */
  versionFeed(): string | null;
  openExternal(address: string): Promise<boolean>;
  mainWindow(): { readonly alive: boolean; send(event: string, payload: unknown): void } | null;
}

/** Finds newer releases, downloads and installs them. */
export class Updater {
  private progress: UpdateDownloadProgress = { state: 'idle', percent: 0, error: null };
  private pendingInstallOnQuit = false;
  private checks: NodeJS.Timeout[] = [];
  private readonly client: UpdateClient | null;

  constructor(private readonly desktop: UpdateDesktop) {
    this.client = desktop.packaged && desktop.platform === 'win32' ? desktop.client : null;
  }

  initAutoUpdater(): void {
    this.client?.start({
      updateAvailable: (latestVersion) => this.sendUpdateAvailable(latestVersion, true),
      downloadProgress: (percent) => this.report({ state: 'downloading', percent, error: null }),
      updateDownloaded: () => this.report({ state: 'ready', percent: 100, error: null }),
      error: (error) => this.report({ state: 'error', percent: this.progress.percent, error }),
    });
  }

  /** Does nothing on Linux, where only the interface checks for updates. */
  scheduleBackgroundUpdateChecks(): void {
    if (this.desktop.platform === 'linux') return;
    const check = () => {
      this.runBackgroundUpdateCheck().catch((error) => console.error(error));
    };
    if (!this.desktop.packaged) {
      check();
      return;
    }
    for (const timer of this.checks) clearTimeout(timer);
    this.checks = [
      setTimeout(check, INITIAL_UPDATE_CHECK_DELAY_MS).unref(),
      setInterval(check, UPDATE_CHECK_INTERVAL_MS).unref(),
    ];
  }

  async runBackgroundUpdateCheck(): Promise<void> {
    const result = await this.checkForAppUpdates(this.desktop.version);
    if (result.updateAvailable && result.latestVersion)
      this.sendUpdateAvailable(result.latestVersion, result.autoUpdateSupported);
  }

  async checkForAppUpdates(currentVersion: string): Promise<UpdateCheckResult> {
    if (!this.client) return this.checkVersionJson(currentVersion);
    try {
      const latestVersion = await this.client.checkForUpdates();
      const updateAvailable = latestVersion !== null && compareVersions(latestVersion, currentVersion) > 0;
      if (updateAvailable) this.sendUpdateAvailable(latestVersion, true);
      return {
        currentVersion,
        latestVersion,
        updateAvailable,
        downloadUrl: updateAvailable ? APP_DOWNLOAD_URL : null,
        error: null,
        autoUpdateSupported: true,
        downloadProgress: this.getUpdateDownloadProgress(),
      };
    } catch (error) {
      console.error('The update client could not check.', error);
      const result = await this.checkVersionJson(currentVersion);
      if (result.updateAvailable && result.latestVersion)
        this.sendUpdateAvailable(result.latestVersion, false);
      return { ...result, autoUpdateSupported: true };
    }
  }

  /** Reads the maker's version document. */
  async checkVersionJson(currentVersion: string): Promise<UpdateCheckResult> {
    const resultWith = (found: Partial<UpdateCheckResult>): UpdateCheckResult => ({
      currentVersion,
      latestVersion: null,
      updateAvailable: false,
      downloadUrl: null,
      error: null,
      autoUpdateSupported: false,
      downloadProgress: this.getUpdateDownloadProgress(),
      ...found,
    });
    try {
      const response = await fetch(this.feedAddress(), { signal: AbortSignal.timeout(FEED_LIMIT_MS) });
      if (!response.ok) return resultWith({ error: 'Could not reach update server.' });
      const document = await response.json();
      const latestVersion = document?.version;
      if (!isReleaseVersion(latestVersion)) return resultWith({ error: 'Could not check for updates.' });
      return resultWith({
        latestVersion,
        updateAvailable: compareVersions(latestVersion, currentVersion) > 0,
        downloadUrl: resolveInstaller(document, this.desktop.platform, this.desktop.arch) ?? APP_DOWNLOAD_URL,
      });
    } catch {
      return resultWith({ error: 'Could not check for updates.' });
    }
  }

  async downloadAppUpdate(): Promise<ActionResult> {
    const { platform, arch, packaged, openExternal } = this.desktop;
    if (platform === 'win32' && !packaged)
      return { ok: false, error: 'In-app updates install only in the packaged app.' };
    if (!this.client) {
      const fetchMetadata = () => fetchVersionManifest(this.feedAddress(), FEED_LIMIT_MS);
      return openManualUpdate(platform, arch, fetchMetadata, openExternal);
    }
    this.setInstallOnQuit(true);
    this.report({ state: 'downloading', percent: 0, error: null });
    try {
      await this.client.downloadUpdate();
      return { ok: true, error: null };
    } catch (reason) {
      const error = (reason instanceof Error && reason.message) || 'Download failed.';
      this.report({ state: 'error', percent: this.progress.percent, error });
      return { ok: false, error };
    }
  }

  getUpdateDownloadProgress(): UpdateDownloadProgress {
    return { ...this.progress };
  }

  isUpdateReadyToInstall(): boolean {
    return this.progress.state === 'ready';
  }

  setInstallOnQuit(enabled: boolean): void {
    this.pendingInstallOnQuit = this.desktop.platform === 'win32' && enabled;
  }

  shouldInstallUpdateOnQuit(): boolean {
    return this.pendingInstallOnQuit && this.isUpdateReadyToInstall();
  }

  async quitAndInstallUpdate(): Promise<void> {
    await this.client?.quitAndInstall();
  }

  private feedAddress(): string {
    return this.desktop.versionFeed() ?? APP_VERSION_CHECK_URL;
  }

  private report(progress: UpdateDownloadProgress): void {
    this.progress = progress;
    this.send('lorewick:app:update-download-progress', this.getUpdateDownloadProgress());
  }

  private sendUpdateAvailable(latestVersion: string, autoUpdateSupported: boolean): void {
    const currentVersion = this.desktop.version;
    const notice: UpdateAvailableEvent = { currentVersion, latestVersion, autoUpdateSupported };
    this.send('lorewick:app:update-available', notice);
  }

  private send(event: string, payload: unknown): void {
    const window = this.desktop.mainWindow();
    if (window?.alive) window.send(event, payload);
  }
}
