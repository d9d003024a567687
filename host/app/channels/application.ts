import type { Handlers } from '../../../shared/bridge';
import { getAnalyticsConsentState, setAnalyticsConsent, trackAnonymousEvent } from '../analytics/consent';
import { APP_VERSION, appState, firstWindow } from '../appState';
import { openExternalLink } from '../externalLinks';
import { findControllers } from '../find';
import { getLinuxInstallStatus, offerLinuxInstall } from '../linux';
import { requestUpdateInstall } from '../updateInstall';
import { updater } from '../updates';
import { isMainWindow, type Sender } from './sender';

export const find: Handlers<Sender>['find'] = {
  start(input) {
    const controller = findControllers.get(this.window.id);
    if (!controller) throw new Error('Find unavailable');
    controller.start(input);
  },
  stop() {
    findControllers.get(this.window.id)?.stop();
  },
};

export const analytics: Handlers<Sender>['analytics'] = {
  getConsent: getAnalyticsConsentState,
  setConsent(enabled) {
    if (typeof enabled !== 'boolean') throw new Error('Invalid analytics choice.');
    return setAnalyticsConsent(enabled);
  },
  track: trackAnonymousEvent,
};

export const app: Handlers<Sender>['app'] = {
  getVersion: () => APP_VERSION,
  getLinuxInstallStatus,
  installLinux(locale) {
    if (!isMainWindow(this)) throw new Error('Installation is available only in the main application.');
    return offerLinuxInstall(locale);
  },
  openExternal: (href) => openExternalLink(href, appState.shell.openExternal),
  checkForUpdates: () => updater.checkForAppUpdates(APP_VERSION),
  downloadUpdate: () => updater.downloadAppUpdate(),
  setInstallOnQuit: (enabled) => updater.setInstallOnQuit(Boolean(enabled)),
  quitAndInstall() {
    return requestUpdateInstall(this.window.alive ? this.window : firstWindow());
  },
};
