import { dirname } from 'node:path';
import { linuxInstallCopy } from '../../../shared/linuxInstallCopy';
import { type AppLocale, isAppLocale } from '../../../shared/locales';
import type { LinuxInstallStatus } from '../../../shared/records';
import type { MessageBox } from '../../shell';
import { LinuxInstallError } from './installError';
import type { ManagedAppImage } from './managedAppImage';

interface OfferDesktop {
  readonly version: string;
  /** Returns a new installer for each call; null if the running AppImage can't install itself. */
  manager(): Promise<ManagedAppImage | null>;
  /** The language for requests that don't name one. */
  locale(): AppLocale;
  messageBox(box: MessageBox): Promise<number>;
  refreshCaches(launcherFolder: string): Promise<void>;
}

const unsupported: LinuxInstallStatus = {
  supported: false,
  runningManaged: false,
  installedVersion: null,
  action: null,
  error: false,
};
const failed: LinuxInstallStatus = { ...unsupported, supported: true, error: true };

function log(stage: 'inspect' | 'install' | 'status', error: unknown): void {
  // Logs only the error code, because the message may contain the names of the author's folders.
  const reason = error instanceof LinuxInstallError ? error.reason : 'UNEXPECTED_IO_FAILURE';
  console.warn('[linux-managed-install]', stage, reason);
}

/** Asks the author whether to install or update the running AppImage for this user, does it and shows the result. */
export class LinuxInstallOffer {
  private running: Promise<LinuxInstallStatus> | null = null;
  private installing: Promise<unknown> = Promise.resolve();

  constructor(private readonly desktop: OfferDesktop) {}

  async getLinuxInstallStatus(): Promise<LinuxInstallStatus> {
    try {
      return (await (await this.desktop.manager())?.inspect()) ?? unsupported;
    } catch (error) {
      log('status', error);
      return failed;
    }
  }

  /** Shows the offer to install. Further calls while it is open return the same promise. */
  offerLinuxInstall(locale?: unknown): Promise<LinuxInstallStatus> {
    this.running ??= this.offer(isAppLocale(locale) ? locale : this.desktop.locale()).finally(() => {
      this.running = null;
    });
    return this.running;
  }

  /** Waits for a running installation. Call this before the process ends: a lock file left behind blocks others. */
  async whenInstalled(): Promise<void> {
    await this.installing.catch(() => {});
  }

  private async offer(locale: AppLocale): Promise<LinuxInstallStatus> {
    const manager = await this.desktop.manager();
    if (!manager) return unsupported;
    const copy = linuxInstallCopy[locale];
    const showMessage = (kind: 'info' | 'error', title: string, message: string, detail: string) =>
      this.desktop.messageBox({
        kind,
        title,
        message,
        detail,
        buttons: [copy.ok],
        defaultButton: 0,
        cancelButton: 0,
      });

    let status: LinuxInstallStatus;
    try {
      status = await manager.inspect();
    } catch (error) {
      log('inspect', error);
      await showMessage('error', copy.install, copy.failed, copy.recoveryDetail);
      return failed;
    }
    if (!status.action) return status;
    const isUpdate = status.action === 'update';
    const title = isUpdate ? copy.update : copy.install;
    const answer = await this.desktop.messageBox({
      kind: 'question',
      title,
      message: title,
      detail: isUpdate ? copy.updateDetail(this.desktop.version) : copy.installDetail,
      buttons: isUpdate ? [copy.updateButton, copy.skipUpdate] : [copy.installButton, copy.skipInstall],
      defaultButton: 0,
      cancelButton: 1,
    });
    if (answer !== 0) return status;

    try {
      const installing = manager.install();
      this.installing = installing;
      status = await installing;
    } catch (error) {
      log('install', error);
      const isBroken = error instanceof LinuxInstallError && error.code === 'RECOVERY_REQUIRED';
      await showMessage('error', title, copy.failed, isBroken ? copy.recoveryDetail : copy.failedDetail);
      return this.getLinuxInstallStatus();
    }
    await this.desktop.refreshCaches(dirname(manager.paths.launcher));
    const version = status.installedVersion ?? this.desktop.version;
    await showMessage('info', title, isUpdate ? copy.updated : copy.success, copy.successDetail(version));
    return status;
  }
}
