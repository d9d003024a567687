import { APP_DOWNLOAD_URL, APP_VERSION_CHECK_URL } from '../../../shared/identity';
import type { ActionResult } from '../../../shared/records';

export const MANUAL_UPDATE_ERROR = 'Could not open update download.';

/** The address of the folder from which the maker's installers are downloaded. */
export const INSTALLER_FOLDER = new URL('/the-lorewick/updates/', APP_VERSION_CHECK_URL).href;

interface Installer {
  /** The installer's key in the "downloads" of the maker's version document. */
  entry: string;
  architecture: string;
  fileName(version: string): string;
}

const installers: Record<string, Installer> = {
  'darwin arm64': {
    entry: 'mac',
    architecture: 'arm64',
    fileName: (version) => `The Lorewick-${version}-mac-arm64.dmg`,
  },
  'darwin x64': {
    entry: 'macIntel',
    architecture: 'x64',
    fileName: (version) => `The Lorewick-${version}-mac-x64.dmg`,
  },
  'linux x64': {
    entry: 'linux',
    architecture: 'x86_64',
    fileName: (version) => `The-Lorewick-${version}-linux-x86_64.AppImage`,
  },
};

export const isReleaseVersion = (version: unknown): version is string =>
  typeof version === 'string' && /^\d+\.\d+\.\d+$/.test(version);

const fieldsOf = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};

/**
 * The address of the newest installer for this computer, from the maker's version document. Null unless it is the exact
 * address expected for this version: somebody who tampers with the document can't send an author to another server.
 */
export function resolveInstaller(document: unknown, platform: string, arch: string): string | null {
  const installer = installers[`${platform} ${arch}`];
  const { version, downloads } = fieldsOf(document);
  if (!installer || !isReleaseVersion(version)) return null;
  const { current, architecture } = fieldsOf(fieldsOf(downloads)[installer.entry]);
  if (typeof current !== 'string' || architecture !== installer.architecture) return null;
  try {
    const { href, pathname } = new URL(current);
    const isInPlace = decodeURIComponent(href) === `${INSTALLER_FOLDER}${installer.fileName(version)}`;
    // A slash written as "%2F" passes the comparison above, but leads to another file.
    return isInPlace && pathname.split('/').length === 4 ? href : null;
  } catch {
    return null;
  }
}

/** Opens the installer's address in the author's browser, or the download page if that isn't possible. */
export async function openManualUpdate(
  platform: string,
  arch: string,
  fetchMetadata: () => Promise<unknown>,
  open: (address: string) => Promise<boolean>,
): Promise<ActionResult> {
  const installer = resolveInstaller(await fetchMetadata().catch(() => null), platform, arch);
  const isOpen = (installer !== null && (await open(installer))) || (await open(APP_DOWNLOAD_URL));
  return isOpen ? { ok: true, error: null } : { ok: false, error: MANUAL_UPDATE_ERROR };
}
