import { type ChildProcess, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { APP_NAME } from '../../../shared/identity';
import { DevtoolsPipe, type DevtoolsSession } from './devtools';
import { findBrowser, noBrowserText, snapFolder } from './findBrowser';
import { endOrphan } from './orphan';
import { placementArguments, savedBackground } from './placement';

const flags = [
  '--remote-debugging-pipe',
  // The browser's own calls home fail, among them one that tells the shape of the page's forms. Our pages need no
  // name at all; the exception serves the spelling dictionaries.
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE *.gvt1.com',
  '--disable-background-networking',
  '--disable-client-side-phishing-detection',
  '--disable-breakpad',
  '--disable-crash-reporter',
  '--metrics-recording-only',
  // None of the browser's own questions, pages and bars.
  '--no-first-run',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-component-extensions-with-background-pages',
  '--disable-infobars',
  // Started by an administrator on Windows, it would start itself anew without the rights, and without our pipe.
  '--do-not-de-elevate',
  '--edge-skip-compat-layer-relaunch',
  '--test-type', // or a bar over the author's page warns of the resolver rules above
  '--disable-hang-monitor',
  '--disable-prompt-on-repost',
  '--disable-search-engine-choice-screen',
  // The last one keeps a process ready for a second page, and the next line saves one for the network. Each of them
  // would make the window wait, and we need neither.
  '--disable-features=Translate,MediaRouter,OptimizationHints,AcceptCHFrame,SpareRendererForSitePerProcess',
  '--enable-features=NetworkServiceInProcess2',
  // Text is saved by timers that must also run behind another window.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-ipc-flooding-protection',
  // A container's shared memory is too small for long pages.
  '--disable-dev-shm-usage',
  // The profile keeps no secrets: the system's keyring need not be unlocked for it.
  '--password-store=basic',
  '--use-mock-keychain',
];

// As root a sandboxed browser does not start, and without "--test-type" it shows a warning bar about that.
const sandboxFlags = (noSandbox: boolean) => (noSandbox || process.getuid?.() === 0 ? ['--no-sandbox'] : []);

const preferences = {
  spellcheck: { dictionaries: ['en-US', 'el'] },
  browser: { enable_spellchecking: true },
  credentials_enable_service: false,
};

/** Each data folder has a profile of its own. */
export function profileOf(dataFolder: string): string {
  const folder = snapFolder();
  if (folder === null) return join(dataFolder, 'browser');
  return join(folder, `lorewick-${createHash('sha256').update(dataFolder).digest('hex').slice(0, 16)}`);
}

/** Only before the first start: afterwards the file is the browser's own. */
function prepareProfile(profile: string): void {
  mkdirSync(join(profile, 'Default'), { recursive: true });
  try {
    writeFileSync(join(profile, 'Default/Preferences'), JSON.stringify(preferences), { flag: 'wx' });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
}

/** A running browser that obeys this process alone, and ends by itself when this process is gone. */
export class BrowserProcess {
  readonly pipe: DevtoolsPipe;
  readonly ended: Promise<void>;
  private errors = '';

  private constructor(private readonly child: ChildProcess) {
    this.pipe = new DevtoolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
    this.ended = new Promise((resolve) => {
      child.once('exit', () => resolve());
      child.once('error', (error) => {
        this.errors = error.message;
        resolve();
      });
    });
    child.stderr?.on('data', (text) => {
      this.errors = (this.errors + text).slice(-2000);
    });
  }

  static start(profile: string, args: string[]): BrowserProcess {
    const program = findBrowser();
    if (program === null) throw new Error(noBrowserText);
    const child = spawn(program, [`--user-data-dir=${profile}`, ...flags, ...args], {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // Out of reach of Ctrl+C in the terminal: that is the host's to answer, and the text is saved first.
      detached: process.platform !== 'win32',
    });
    return new BrowserProcess(child);
  }

  /** The first page, once it exists. */
  async firstPage(): Promise<{ session: DevtoolsSession; targetId: string }> {
    const { browser } = this.pipe;
    const attached = new Promise<{ session: DevtoolsSession; targetId: string }>((resolve) => {
      browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type, targetId } }) => {
        if (type === 'page') resolve({ session: this.pipe.session(sessionId), targetId });
      });
    });
    const failure = this.ended.then(() => {
      throw new Error(`The browser ended before it showed a window.\n${this.errors}`);
    });
    const asked = Promise.all([
      browser.send('Target.setDiscoverTargets', { discover: true }),
      browser.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
      }),
    ]);
    return Promise.race([
      asked.then(
        () => attached,
        () => failure, // which says more than that the pipe is closed
      ),
      failure,
    ]);
  }

  /** In good order: its profile is written until the process has gone. One that hangs would keep us running too. */
  async end(): Promise<void> {
    const timer = setTimeout(() => this.child.kill('SIGKILL'), 10_000);
    this.pipe.browser.send('Browser.close').catch(() => {});
    await this.ended;
    clearTimeout(timer);
  }
}

interface LaunchOptions {
  profile: string;
  headless: boolean;
  devtoolsPort: string | null;
  noSandbox: boolean;
  background: string;
  width: number;
  height: number;
}

/** The browser with the application's one window, which shows an empty page in the theme's colour. */
export async function launchWindow(options: LaunchOptions): Promise<BrowserProcess> {
  const { profile, devtoolsPort } = options;
  prepareProfile(profile);
  await endOrphan(profile);
  const background = savedBackground(profile) ?? options.background.replace('#', '%23');
  const splash = `data:text/html,<title>The Lorewick</title><body style="background:${background}">`;
  return BrowserProcess.start(profile, [
    `--app=${splash}`, // "about:blank" would get an address bar
    `--class=${APP_NAME}`, // the Linux launcher names it, so that the desktop files our window under it
    ...placementArguments(profile, options),
    ...(options.headless ? ['--headless=new', '--mute-audio'] : []),
    ...(devtoolsPort ? [`--remote-debugging-port=${devtoolsPort}`] : []),
    ...sandboxFlags(options.noSandbox),
  ]);
}

/** The browsers without a window that are lent out, each with its folder. */
const hidden = new Map<BrowserProcess, string>();

const removeProfile = (profile: string): Promise<void> =>
  rm(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });

/** Lends a browser without a window: a second page beside the author's would flash up. */
export async function withHiddenBrowser<T>(
  noSandbox: boolean,
  work: (page: DevtoolsSession) => Promise<T>,
): Promise<T> {
  const profile = mkdtempSync(join(snapFolder() ?? tmpdir(), 'lorewick-print-'));
  try {
    const browser = BrowserProcess.start(profile, [
      '--headless=new',
      ...sandboxFlags(noSandbox),
      'about:blank',
    ]);
    hidden.set(browser, profile);
    try {
      return await work((await browser.firstPage()).session);
    } finally {
      await browser.end();
      hidden.delete(browser);
    }
  } finally {
    await removeProfile(profile);
  }
}

/** The host ends before the work is done: nothing of the browsers stays behind. */
export async function endHiddenBrowsers(): Promise<void> {
  for (const [browser, profile] of [...hidden]) {
    await browser.end();
    await removeProfile(profile).catch(() => {});
  }
}
