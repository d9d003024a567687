import type { Translator } from '../../i18n';

/** What the host says about updates, and the text that the author reads. */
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

/** A message without a text of its own is shown as it came. */
export function translateUpdateErrorMessage(t: Translator, message: string): string {
  const key = Object.hasOwn(UPDATE_ERROR_MESSAGE_KEYS, message) && UPDATE_ERROR_MESSAGE_KEYS[message];
  return key ? t(key) : message;
}

export const MANUAL_UPDATE_ERROR = 'Could not open update download.';

/** What is left to the author where the application cannot update itself. */
export const browserUpdateHint = (t: Translator): string =>
  t(window.lorewick.platform === 'linux' ? 'about.browserUpdateLinux' : 'about.browserUpdate');
