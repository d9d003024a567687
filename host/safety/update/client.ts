/**
 * Updates a packaged Windows build. An implementation has to check the maker's signature before it reports a download
 * as complete, because the updater itself checks nothing before it has the installer run.
 */
export interface UpdateClient {
  /** Begins to report events. Without further calls, the client neither downloads nor installs anything. */
  start(reports: UpdateClientReports): void;
  /** Asks the maker's feed for the newest version. */
  checkForUpdates(): Promise<string | null>;
  downloadUpdate(): Promise<void>;
  /** Quits the application and runs the downloaded installer. */
  quitAndInstall(): Promise<void> | void;
}

export interface UpdateClientReports {
  updateAvailable(version: string): void;
  downloadProgress(percent: number): void;
  updateDownloaded(): void;
  error(message: string): void;
}
