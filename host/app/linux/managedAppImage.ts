/*
 * Installs the running AppImage for one user: the image, its icon and a receipt go into one
 * folder, the launcher into the applications folder beside it. An inspection compares the disk
 * with the receipt and yields an action, and `install` writes only when that action isn't null.
 * Under a lock file it stages the new files, inspects again, renames them into place with the
 * receipt last, and inspects once more to confirm. The list of changes is shared by staging,
 * renaming and the rollback, so a failure midway can restore what was already replaced.
 */
import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import * as realFileSystem from 'node:fs/promises';
import { dirname, isAbsolute, join, resolve } from 'node:path';
import type { LinuxInstallStatus } from '../../../shared/records';
import { APP_ID, managedDesktop, validateManagedLauncher } from './desktopEntry';
import { LinuxInstallError, unsafe } from './installError';
import { LINUX_DESKTOP_NAME, legacyPackageVersion } from './legacyPackage';
import { type FileSystem, isSameStamp, OwnFiles, type Stamp, stampOf } from './ownFiles';
import { type ManagedInstallReceipt, readReceipt } from './receipt';
import { compareInstallVersions, requireVersion } from './versionOrder';

const IMAGE_NAME = 'The-Lorewick.AppImage';
const MARKER_NAME = 'managed-install.json';
const ICON_NAME = 'the-lorewick.png';
const LOCK_NAME = '.install-lock';
const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const OWNER_MAY_RUN = 0o100;

/** The running AppImage, and the user for whom it may install itself. */
interface AppImageContext {
  home: string;
  dataHome?: string;
  dataDirs?: string;
  /** Real path of the running AppImage. */
  source: string;
  version: string;
  uid: number;
  /** The PNG icon inside the running image. */
  icon: string;
}

interface ManagedPaths {
  dataFolder: string;
  folder: string;
  image: string;
  receipt: string;
  icon: string;
  launcher: string;
}

function managedPaths(home: string, dataHome?: string): ManagedPaths {
  // A relative or empty `dataHome` is ignored. For the home /home/ann without one, the image path
  // becomes /home/ann/.local/share/the-lorewick/The-Lorewick.AppImage.
  const dataFolder = resolve(dataHome && isAbsolute(dataHome) ? dataHome : join(home, '.local/share'));
  const folder = join(dataFolder, 'the-lorewick');
  return {
    dataFolder,
    folder,
    image: join(folder, IMAGE_NAME),
    receipt: join(folder, MARKER_NAME),
    icon: join(folder, ICON_NAME),
    launcher: join(dataFolder, 'applications', LINUX_DESKTOP_NAME),
  };
}

export interface ManagedAppImage {
  paths: ManagedPaths;
  /** Returns what `install` would do. Throws if the installed files aren't safe to replace. */
  inspect(): Promise<LinuxInstallStatus>;
  install(): Promise<LinuxInstallStatus>;
}

export function createManagedAppImage(
  context: AppImageContext,
  fileSystem: FileSystem = realFileSystem,
): ManagedAppImage {
  const installer = new Installer(context, fileSystem);
  return {
    paths: installer.paths,
    inspect: async () => (await installer.inspect()).status,
    install: () => installer.install(),
  };
}

interface Inspection {
  status: LinuxInstallStatus;
  source: { path: string; stamp: Stamp };
  receipt: ManagedInstallReceipt | null;
  launcher: string | null;
}

/** A file that the installation writes: first as `staged`, then renamed to `target`. */
interface Change {
  target: string;
  staged: string;
  /** A hard link to the file that is replaced, for a rollback; null if there was none. */
  rollback: string | null;
  isCommitted: boolean;
}

type Content = { copyOf: string; stamp: Stamp } | { data: string | Buffer };

class Installer {
  readonly paths: ManagedPaths;
  private readonly files: OwnFiles;
  /** The temporary files of this installation, which `inspect` ignores. */
  private readonly staged = new Set<string>();

  constructor(
    private readonly context: AppImageContext,
    private readonly fs: FileSystem,
  ) {
    this.paths = managedPaths(context.home, context.dataHome);
    this.files = new OwnFiles(fs, context.uid, context.home);
  }

  /**
   * Reads without writing, so it can run before, during and after an installation. Throws when
   * files on disk don't fit the receipt; a missing launcher or icon is tolerated and can lead to a
   * repair.
   */
  async inspect(): Promise<Inspection> {
    const source = await this.identifySource();
    const { paths, files } = this;
    const receipt = readReceipt(await files.readSmallText(paths.receipt));
    const launcher = await files.readSmallText(paths.launcher);
    const image = await files.checkFile(paths.image);
    const icon = await files.checkFile(paths.icon);
    if (!receipt) {
      // Without a receipt nothing shows that these files came from an installation, so they aren't
      // overwritten.
      if (launcher !== null || image || icon) throw unsafe('UNRECEIPTED_INSTALLATION');
      return { source, receipt, launcher, status: await this.inspectFresh() };
    }
    if (!image) throw unsafe('MANAGED_IMAGE_MISSING');
    if (!(image.mode & OWNER_MAY_RUN)) throw unsafe('MANAGED_IMAGE_NOT_EXECUTABLE');
    if (!isSameStamp(await files.fingerprint(paths.image), receipt.image))
      throw unsafe('MANAGED_IMAGE_HASH_MISMATCH');
    // Compares the receipt with the launcher that the code generates now, not with the one on
    // disk, which the author may have edited. If `managedDesktop` gives other text for the same
    // paths, existing receipts fail here.
    if (!isSameStamp(stampOf(managedDesktop(paths.image, paths.icon)), receipt.desktop))
      throw unsafe('RECEIPT_DESKTOP_TEMPLATE_MISMATCH');
    if (launcher !== null) {
      const verdict = validateManagedLauncher(launcher, paths.image, APP_ID);
      if (!verdict.valid) throw unsafe(verdict.reason);
    }
    if (icon && !isSameStamp(await files.fingerprint(paths.icon), receipt.icon))
      throw unsafe('MANAGED_ICON_HASH_MISMATCH');
    // Positive if the running version is newer: 1.3.0 over an installed 1.2.0 gives 'update'.
    // Equal versions give 'repair' if the launcher or icon is missing, and an older running
    // version gives null even then.
    const age = compareInstallVersions(this.context.version, receipt.version);
    const isWhole = launcher !== null && icon !== null;
    const status: LinuxInstallStatus = {
      supported: true,
      runningManaged: source.path === (await this.fs.realpath(paths.image)),
      installedVersion: receipt.version,
      action: age > 0 ? 'update' : age === 0 && !isWhole ? 'repair' : null,
      error: false,
    };
    return { source, receipt, launcher, status };
  }

  private async identifySource(): Promise<Inspection['source']> {
    const { home, source, uid, version } = this.context;
    requireVersion(version);
    if (uid === 0 || !isAbsolute(source) || !isAbsolute(home)) throw unsafe('SOURCE_CONTEXT_UNSAFE');
    const { dataFolder, folder, launcher } = this.paths;
    // Matches whole folder names: /usr/local/share is refused, /usrdata isn't.
    if (/^\/(usr|opt|etc)(\/|$)/.test(dataFolder)) throw unsafe('SYSTEM_TARGET_UNSAFE');
    for (const path of [dataFolder, folder, dirname(launcher)]) await this.files.checkFolder(path);
    const path = await this.fs.realpath(source);
    const status = await this.files.checkFile(path);
    if (!status || !(status.mode & OWNER_MAY_RUN)) throw unsafe('SOURCE_IMAGE_INVALID');
    if (!isAppImageHeader(await this.files.readStart(path, 64))) throw unsafe('APPIMAGE_HEADER_INVALID');
    // `stage` later compares the copy with this stamp, so a source that changes in between is
    // noticed.
    return { path, stamp: await this.files.fingerprint(path) };
  }

  private async inspectFresh(): Promise<LinuxInstallStatus> {
    const entries = await this.fs.readdir(this.paths.folder).catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return [];
      throw error;
    });
    // The inspections under the lock see the lock file and the staged files of this same
    // installer; any other entry stops a fresh installation.
    if (entries.some((name) => name !== LOCK_NAME && !this.staged.has(join(this.paths.folder, name))))
      throw unsafe('UNEXPECTED_INSTALL_DIRECTORY_CONTENT');
    const legacy = await legacyPackageVersion(this.fs, this.context.dataDirs);
    // A newer legacy package wins: with 1.3.0 there, a running 1.2.0 gets no action.
    const isOlder = legacy !== null && compareInstallVersions(this.context.version, legacy) < 0;
    return {
      supported: true,
      runningManaged: false,
      installedVersion: null,
      action: isOlder ? null : 'install',
      error: false,
    };
  }

  async install(): Promise<LinuxInstallStatus> {
    const { status } = await this.inspect();
    if (!status.action) return status;
    const { folder, launcher } = this.paths;
    for (const path of [folder, dirname(launcher)]) await this.files.checkFolder(path, { create: true });
    const lockPath = join(folder, LOCK_NAME);
    // The flag 'wx' fails if the lock exists. This stands before the `try`, so an installer that
    // loses here doesn't delete the lock of the one that holds it.
    const lock = await this.fs.open(lockPath, 'wx', 0o600);
    const changes: Change[] = [];
    let needsRecovery = false;
    try {
      return await this.replaceFiles(changes);
    } catch (error) {
      // Must run before the cleanup below, which deletes the hard links it restores from.
      needsRecovery = !(await this.rollBack(changes));
      const known = error instanceof LinuxInstallError ? error : null;
      const code = needsRecovery ? 'RECOVERY_REQUIRED' : (known?.code ?? 'INSTALL_FAILED');
      throw new LinuxInstallError(code, known?.reason ?? 'INSTALL_FAILED', { cause: error });
    } finally {
      // After an incomplete rollback the links stay, because they may be the last names of the old
      // files.
      const rollbacks = needsRecovery ? [] : changes.map(({ rollback }) => rollback);
      // Errors are ignored: files that have been renamed are no longer there.
      for (const path of [...this.staged, ...rollbacks]) if (path) await this.fs.unlink(path).catch(() => {});
      this.staged.clear();
      // The lock goes last, so that another installer can't start while temporary files are being
      // removed.
      await lock.close().catch(() => {});
      await this.fs.unlink(lockPath).catch(() => {});
    }
  }

  /** First writes and checks temporary files beside the old ones, then renames each over its old one. */
  private async replaceFiles(changes: Change[]): Promise<LinuxInstallStatus> {
    // Another installer may have finished between the first inspection and the lock, so the
    // decision is made anew.
    const before = await this.inspect();
    if (!before.status.action) return before.status;
    // Nothing is renamed until the last file is staged; a failure up to there leaves the installed
    // files untouched.
    for (const [target, content] of await this.contents(before)) await this.stage(target, content, changes);

    // Copying and hashing the image takes time, in which the author may have edited the launcher;
    // renaming would lose that edit.
    const now = await this.inspect();
    const isUnchanged =
      now.receipt?.image.sha256 === before.receipt?.image.sha256 &&
      now.status.action === before.status.action &&
      now.launcher === before.launcher;
    if (!isUnchanged) throw unsafe('INSTALLATION_CHANGED_DURING_UPDATE');

    for (const change of changes) {
      await this.fs.rename(change.staged, change.target);
      // Set before the folder is synced, so that a failed sync still rolls this file back.
      change.isCommitted = true;
      await this.files.syncFolder(dirname(change.target));
    }
    const { status } = await this.inspect();
    if (status.action !== null || status.installedVersion !== this.context.version)
      throw unsafe('POST_INSTALL_VALIDATION_FAILED');
    return status;
  }

  private async contents({ status, source, receipt, launcher }: Inspection): Promise<[string, Content][]> {
    const { paths } = this;
    // The receipt stamps this text even when an edited launcher is written back, as `inspect`
    // checks the stamp against the template.
    const canonical = managedDesktop(paths.image, paths.icon);
    const icon = await this.fs.readFile(this.context.icon);
    if (!icon.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE)) throw unsafe('SOURCE_ICON_INVALID');
    // A repair keeps the installed image and its stamp: the running AppImage has the same version
    // but may differ in its bytes, and the receipt must describe the file that stays.
    const keptImage = status.action === 'repair' ? receipt?.image : undefined;
    const newReceipt: ManagedInstallReceipt = {
      schema: 1,
      appId: APP_ID,
      version: this.context.version,
      image: keptImage ?? source.stamp,
      desktop: stampOf(canonical),
      icon: stampOf(icon),
    };
    const image: [string, Content] = [paths.image, { copyOf: source.path, stamp: source.stamp }];
    return [
      ...(keptImage ? [] : [image]),
      [paths.icon, { data: icon }],
      [paths.launcher, { data: launcher ?? canonical }],
      [paths.receipt, { data: `${JSON.stringify(newReceipt, null, 2)}\n` }],
    ];
  }

  private async stage(target: string, content: Content, changes: Change[]): Promise<void> {
    // In the target's own folder, since neither a rename nor a hard link can cross file systems.
    const beside = (ending: string) => join(dirname(target), `.the-lorewick-${randomUUID()}.${ending}`);
    const staged = beside('tmp');
    // Registered before the file exists, so that the cleanup also removes a half-written copy.
    this.staged.add(staged);
    const isImage = 'copyOf' in content;
    if (isImage) {
      await this.fs.copyFile(content.copyOf, staged, constants.COPYFILE_EXCL);
      for (const path of [staged, content.copyOf])
        if (!isSameStamp(await this.files.fingerprint(path), content.stamp))
          throw unsafe('STAGED_IMAGE_CHANGED');
    } else {
      await this.fs.writeFile(staged, content.data, { flag: 'wx', mode: 0o600 });
      if (!isSameStamp(await this.files.fingerprint(staged), stampOf(content.data)))
        throw unsafe('STAGED_FILE_CHANGED');
    }
    // Uses a handle that refuses symbolic links, and syncs the content before the rename;
    // otherwise a power failure could leave the new name on incomplete data.
    const file = await this.fs.open(staged, constants.O_RDONLY | constants.O_NOFOLLOW);
    try {
      await file.chmod(isImage ? 0o700 : 0o600);
      await file.sync();
    } finally {
      await file.close();
    }
    const change: Change = { target, staged, rollback: null, isCommitted: false };
    changes.push(change);
    if (await this.files.checkFile(target)) {
      const rollback = beside('rollback');
      // The rename replaces only the target's name; this second name keeps the old content
      // reachable without copying it.
      await this.fs.link(target, rollback);
      change.rollback = rollback;
    }
  }

  /** The rollback: restores the replaced files, the last one first. Returns false if one can't be restored. */
  private async rollBack(changes: Change[]): Promise<boolean> {
    let isWhole = true;
    // If a fresh installation fails while renaming the launcher, the icon is deleted first, then
    // the image, as neither had a predecessor.
    for (const { target, rollback } of changes.filter((change) => change.isCommitted).reverse()) {
      try {
        await (rollback ? this.fs.rename(rollback, target) : this.fs.unlink(target));
        await this.files.syncFolder(dirname(target));
      } catch {
        isWhole = false;
      }
    }
    return isWhole;
  }
}

/** Whether a file begins like an x86-64 program that is an AppImage of type 2. */
const isAppImageHeader = (header: Buffer): boolean =>
  header.length === 64 &&
  header.subarray(0, 6).equals(Buffer.from([0x7f, 0x45, 0x4c, 0x46, 2, 1])) &&
  header.subarray(8, 11).equals(Buffer.from([0x41, 0x49, 2])) &&
  header.readUInt16LE(18) === 62;
