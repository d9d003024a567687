import type { Translator } from '../../i18n';

/** The translation keys for the host's error messages about updates. */
const UPDATE_ERROR_MESSAGE_KEYS: Record<string, string> = {
  'Could not reach update server.': 'settings.updateCouldNotReachServer',
  'Could not check for updates.': 'settings.updateCheckFailed',
  'In-app updates install only in the packaged app.': 'settings.updatePackagedOnly',
  'Download failed.': 'settings.updateDownloadFailed',
  'No update is ready to install.': 'settings.updateInstallNotReady',
  'Could not verify workspace backups before installing the update.': 'settings.updateBackupVerifyFailed',
  'Could not back up workspaces before installing the update.': 'settings.updateBackupFailed',
  'Your writing could not be safely prepared for backup. Save any open edits and try again. Your current version is unchanged.':
    'settings.updateBackupFailed',
};

/** Returns an unknown message unchanged. */
export function translateUpdateErrorMessage(t: Translator, message: string): string {
  const key = Object.hasOwn(UPDATE_ERROR_MESSAGE_KEYS, message) && UPDATE_ERROR_MESSAGE_KEYS[message];
  return key ? t(key) : message;
}

export const MANUAL_UPDATE_ERROR = 'Could not open update download.';

/** Explains how to install a downloaded update, where the application can't do it itself. */
export const browserUpdateHint = (t: Translator): string =>
  t(window.lorewick.platform === 'linux' ? 'about.browserUpdateLinux' : 'about.browserUpdate');
