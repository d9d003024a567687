import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { compareVersions } from '../../../shared/versions';
import type { UpdateClient, UpdateClientReports } from './client';
import { installerName, type Release, releaseFile, requireSigned } from './release';

const FEED_LIMIT_MS = 15_000;

interface InstallerClientOptions {
  /** The address of the maker's folder of installers. */
  folder: string;
  /** The maker's public key, to check the signature of a release. */
  key: string;
  currentVersion: string;
  /** The folder for downloads. A function, because it isn't known yet when the client is created. */
  downloads(): string;
  /** Starts the installer, which waits until the application has quit, and quits the application. */
  install(path: string): Promise<void>;
}

/** Downloads and runs the maker's installer, but only if it is signed, complete and unchanged. */
export class InstallerClient implements UpdateClient {
  private reports: UpdateClientReports | null = null;
  private ready: { path: string; release: Release } | null = null;

  constructor(private readonly options: InstallerClientOptions) {}

  start(reports: UpdateClientReports): void {
    this.reports = reports;
    // Deletes the installer of an earlier update.
    rm(this.options.downloads(), { recursive: true, force: true }).catch(() => {});
  }

  async checkForUpdates(): Promise<string> {
    return (await this.newestRelease()).version;
  }

  async downloadUpdate(): Promise<void> {
    try {
      const release = await this.newestRelease();
      if (compareVersions(release.version, this.options.currentVersion) <= 0)
        throw new Error('There is no newer release.');
      const path = join(this.options.downloads(), installerName(release.version));
      await this.download(release, path);
      await requireWhole(path, release);
      this.ready = { path, release };
    } catch (cause) {
      console.error('The update could not be downloaded.', cause);
      throw new Error('Download failed.', { cause });
    }
    this.reports?.updateDownloaded();
  }

  async quitAndInstall(): Promise<void> {
    if (!this.ready) throw new Error('No update is ready to install.');
    const { path, release } = this.ready;
    await requireWhole(path, release); // the file may have been changed since the download
    await this.options.install(path);
  }

  private async newestRelease(): Promise<Release> {
    const { folder, key } = this.options;
    const response = await fetch(new URL(releaseFile, folder), {
      signal: AbortSignal.timeout(FEED_LIMIT_MS),
    });
    if (!response.ok) throw new Error(`The update server answered ${response.status}.`);
    return requireSigned(await response.json(), key);
  }

  private async download({ version, size }: Release, path: string): Promise<void> {
    const response = await fetch(new URL(installerName(version), this.options.folder));
    if (!response.ok || !response.body) throw new Error(`The update server answered ${response.status}.`);
    await mkdir(this.options.downloads(), { recursive: true });
    const { reports } = this;
    let received = 0;
    let shown = 0;
    await pipeline(
      response.body,
      async function* count(chunks: AsyncIterable<Uint8Array>) {
        for await (const chunk of chunks) {
          received += chunk.length;
          if (received > size) throw new Error('The download is longer than the maker says.');
          const percent = Math.floor((100 * received) / size);
          if (percent > shown) reports?.downloadProgress(percent);
          shown = percent;
          yield chunk;
        }
      },
      createWriteStream(path),
    );
  }
}

async function requireWhole(path: string, { sha512 }: Release): Promise<void> {
  const hash = createHash('sha512');
  await pipeline(createReadStream(path), hash);
  if (hash.digest('hex') !== sha512) throw new Error('The installer is not the one that the maker signed.');
}
