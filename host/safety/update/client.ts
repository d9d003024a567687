/**
 * What updates a packaged Windows build from inside. An implementation checks the maker's signature of a download
 * before it reports it as complete: nobody looks at the file again before it runs.
 */
export interface UpdateClient {
  /** Begins to report. By itself it neither downloads anything nor installs anything when the application quits. */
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
