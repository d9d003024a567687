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

/** The desktop as a window of the author's own Chromium-family browser. */
export function chromiumShell(): Shell {
  const standIn = new StandInFile(switches.standIn);
  let window: ChromiumWindow | null = null;
  /** Settled when the window shows the interface, and at once when there is none to wait for. */
  let settled: Promise<void> = Promise.resolve();
  let isEnding = false;
  let dataFolder = '';
  const allClosed: ((isLost: boolean) => void)[] = [];
  const activated: (() => void)[] = [];

  // A packaged Snap cannot use the browser's sandbox, and neither can most machines that only test.
  const noSandbox = Boolean(process.env.CI) || (packaged && Boolean(process.env.SNAP));
  const isScripted = switches.headless || switches.standIn !== null;
  const dialogs = isScripted
    ? scriptedDialogs(standIn)
    : nativeDialogs(
        async (parent) => {
          if (parent instanceof ChromiumWindow && parent.alive) return parent;
          await settled;
          return window;
        },
        () => isEnding,
      );

  let ownVersion = '';
  let quit = async () => {};
  let isClosing = () => false;
  let isMakingRoom = false;
  /** Whether a start beside this one waits for what comes of that. */
  let isAwaited = false;

  /** False while the application, or its window, ends. A newer version, started beside this one, asks for its place. */
  const comeForward = (version: string) => {
    if (isEnding || window?.alive === false) return false;
    if (!isAwaited && !isClosing() && compareVersions(version, ownVersion) > 0) {
      isMakingRoom = true;
      quit().finally(() => {
        isMakingRoom = false; // a form wants to be finished first
      });
    }
    const mayEnd = isMakingRoom || isClosing();
    // The page may be asking something; once is enough for a start that waits.
    if (!mayEnd || !isAwaited) window?.focus();
    if (!mayEnd && !window) for (const listener of activated) listener();
    isAwaited = mayEnd;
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
      return claimFolder(folder, version, comeForward);
    },
    openWindow(options) {
      const opening = openWindow(options);
      settled = opening.then(
        (opened) => opened.whenSettled(),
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
      await endBrowsers(); // one may have been started for a window that never opened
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
