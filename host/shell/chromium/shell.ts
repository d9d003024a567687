import { compareVersions } from '../../../shared/versions';
import { chooseSavePath, nativeDialogs } from '../dialogs';
import { defaultDataFolder, documentsFolder } from '../folders';
import { claimFolder } from '../instance';
import { openPath, openWithSystem, revealFile, start } from '../open';
import { printToPdf } from '../pdf';
import type { Shell, WindowOptions } from '../port';
import { StandInFile, scriptedDialogs } from '../scripted';
import { keyringSecrets } from '../secrets';
import { packaged, switches } from '../switches';
import { closeDialogs } from '../systemDialogs';
import { endBrowsers, launchWindow } from './process';
import { ChromiumWindow } from './window';

/** A shell that shows the application in the author's own Chromium-family browser. */
export function chromiumShell(): Shell {
  const standIn = new StandInFile(switches.standIn);
  let window: ChromiumWindow | null = null;
  /** Resolves when the window that is being opened shows the interface, or fails to. */
  let windowReady: Promise<void> = Promise.resolve();
  let isEnding = false;
  let dataFolder = '';
  const allClosed: ((isLost: boolean) => void)[] = [];
  const activated: (() => void)[] = [];

  // The browser's sandbox doesn't work within a packaged Snap, nor on most CI machines.
  const noSandbox = Boolean(process.env.CI) || (packaged && Boolean(process.env.SNAP));
  const isScripted = switches.headless || switches.standIn !== null;
  const dialogs = isScripted
    ? scriptedDialogs(standIn)
    : nativeDialogs(
        async (parent) => {
          if (parent instanceof ChromiumWindow && parent.alive) return parent;
          await windowReady;
          return window;
        },
        () => isEnding,
      );

  let ownVersion = '';
  let quit = async () => {};
  let isClosing = () => false;
  let isQuittingForNewer = false;
  /** A second start of the application is waiting to see whether this one ends. */
  let isSecondStartWaiting = false;

  /**
   * Called when the application is started a second time. Shows the window and returns true, and the second start ends.
   * Returns false while this one is ending, and the second start waits. If the second one is newer, this one quits.
   */
  const handleSecondStart = (version: string) => {
    if (isEnding || window?.alive === false) return false;
    if (!isSecondStartWaiting && !isClosing() && compareVersions(version, ownVersion) > 0) {
      isQuittingForNewer = true;
      quit().finally(() => {
        isQuittingForNewer = false; // only reached if the application didn't quit, as with an unsaved form
      });
    }
    const mayEnd = isQuittingForNewer || isClosing();
    // A second start that waits calls this again and again, but the window should come to the front only once.
    if (!mayEnd || !isSecondStartWaiting) window?.focus();
    if (!mayEnd && !window) for (const listener of activated) listener();
    isSecondStartWaiting = mayEnd;
    return !mayEnd;
  };

  async function openWindow(options: WindowOptions): Promise<ChromiumWindow> {
    if (window) throw new Error('The application has one window, and it is open.');
    const { headless, devtoolsPort } = switches;
    const opened = new ChromiumWindow(
      await launchWindow({ ...options, dataFolder, headless, devtoolsPort, noSandbox }),
    );
    window = opened;
    opened.load({ ...options, developmentUrl: switches.developmentUrl }).catch((error) => {
      if (opened.alive) console.error('The interface could not be loaded.', error);
    });
    opened.onClosed(() => {
      window = null;
      closeDialogs();
      for (const listener of allClosed) listener(opened.isLost);
    });
    return opened;
  }

  return {
    platform: process.platform === 'darwin' || process.platform === 'win32' ? process.platform : 'linux',
    packaged,
    defaultDataFolder,
    documentsFolder,
    async claimDataFolder(folder, version) {
      dataFolder = folder;
      ownVersion = version;
      return claimFolder(folder, version, handleSecondStart);
    },
    openWindow(options) {
      const opening = openWindow(options);
      windowReady = opening.then(
        (opened) => opened.whenReady(),
        () => {},
      );
      return opening;
    },
    windows: () => (window?.alive ? [window] : []),
    onAllWindowsClosed: (listener) => void allClosed.push(listener),
    onQuitRequest(listener) {
      quit = listener;
      for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, listener);
    },
    holdStartsWhile(ask) {
      isClosing = ask;
    },
    onActivate: (listener) => void activated.push(listener),
    async exit(code, lastWork) {
      isEnding = true;
      await lastWork?.();
      window?.close();
      await window?.ended;
      await endBrowsers(); // a browser may be running whose window never opened
      process.exit(code);
    },
    openDialog: (options, parent) => dialogs.open(options, parent),
    saveDialog: (options, parent) => chooseSavePath(dialogs, options, parent),
    messageBox: (options, parent) => dialogs.message(options, parent),
    openPath,
    openExternal: openWithSystem,
    revealFile,
    runInstaller: (path) => start(path, ['/S', '/open']),
    secrets: keyringSecrets(),
    printToPdf: (html, options) => printToPdf(html, options, noSandbox),
    versionFeed: () => standIn.versionFeed(),
  };
}
