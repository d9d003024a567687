import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { APP_NAME } from '../../../shared/identity';
import { hostLocale } from '../language';
import { DevtoolsPipe, type DevtoolsSession } from './devtools';
import { findBrowsers, noBrowserText, snapFolder } from './findBrowser';
import { endOrphan } from './orphan';
import { placementArguments, savedLanguage, savedScheme } from './placement';
import { prepareProfile, profileOf, reserveRoom, takeStorageAlong } from './profile';

const flags = [
  '--remote-debugging-pipe',
  // No host name resolves, so that the browser can't send its maker anything, such as the structure of our forms. Our
  // pages need no network; the exception is for spelling dictionaries.
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE *.gvt1.com',
  '--disable-background-networking',
  '--disable-client-side-phishing-detection',
  '--disable-breakpad',
  '--disable-crash-reporter',
  '--metrics-recording-only',
  // Turns off extensions, and the browser's own dialogs, start pages and bars.
  '--no-first-run',
  '--disable-default-apps',
  '--disable-extensions',
  '--disable-component-extensions-with-background-pages',
  '--disable-infobars',
  // On Windows, a browser started by an administrator would restart itself without those rights and without our pipe.
  '--do-not-de-elevate',
  '--edge-skip-compat-layer-relaunch',
  '--test-type', // without it, a bar over the page warns of "--host-resolver-rules"
  '--disable-hang-monitor',
  '--disable-prompt-on-repost',
  '--disable-search-engine-choice-screen',
  // Without "SpareRendererForSitePerProcess" and with "NetworkServiceInProcess2", the browser starts two processes
  // fewer, so that the window opens sooner.
  '--disable-features=Translate,MediaRouter,OptimizationHints,AcceptCHFrame,SpareRendererForSitePerProcess',
  '--enable-features=NetworkServiceInProcess2',
  // Autosave needs timers that also run while another window covers ours.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-ipc-flooding-protection',
  // A container's shared memory is too small for long pages.
  '--disable-dev-shm-usage',
  // The profile holds no secrets, so the author needn't unlock the system's keyring for it.
  '--password-store=basic',
  '--use-mock-keychain',
];

// As root, browsers only start without their sandbox. Without "--test-type", a bar would warn about that.
const sandboxFlags = (noSandbox: boolean) => (noSandbox || process.getuid?.() === 0 ? ['--no-sandbox'] : []);

const ENDED_EARLY = 'The browser ended before it showed a window.';
const REFUSED = "This computer's administrator does not let other programs use the browser.";

const running = new Set<BrowserProcess>();

/** The profiles of hidden browsers, which are deleted after use. */
const temporaryProfiles = new Set<string>();

/** Call it before this process ends. Closes all browsers, which then write their profiles; deletes temporary ones. */
export async function endBrowsers(): Promise<void> {
  await Promise.all([...running].map((browser) => browser.end()));
  for (const profile of temporaryProfiles) await removeProfile(profile).catch(() => {});
}

const removeProfile = (profile: string): Promise<void> =>
  rm(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });

/** The browser can't show our window, but another one may. */
class UnusableError extends Error {}
class RefusedError extends UnusableError {}

/** A running browser that this process controls over a pipe. Normally it ends with this process. */
export class BrowserProcess {
  readonly pipe: DevtoolsPipe;
  /** The exit code (0 if the browser closed normally) or signal, or the error's name if it couldn't start. */
  readonly ended: Promise<number | string>;
  private errors = '';
  /** Called if the administrator forbids remote debugging. The browser runs then, but can't be controlled. */
  private refuse!: () => void;
  private readonly refused = new Promise<void>((resolve) => {
    this.refuse = resolve;
  });

  constructor(
    readonly program: string,
    private readonly child: ChildProcess,
  ) {
    running.add(this);
    this.pipe = new DevtoolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
    this.ended = new Promise((resolve) => {
      child.once('exit', (code, signal) => resolve(code ?? String(signal)));
      child.once('error', (error) => {
        this.errors = error.message;
        resolve(error.name);
      });
    });
    void this.ended.then(() => running.delete(this));
    child.stderr?.on('data', (text) => {
      this.errors = (this.errors + text).slice(-2000);
      if (this.errors.includes('remote debugging is disallowed')) this.refuse();
    });
  }

  static start(program: string, profile: string, args: string[], env = process.env): BrowserProcess {
    const child = spawn(program, [`--user-data-dir=${profile}`, ...flags, ...args], {
      env,
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // Ctrl+C in the terminal must not reach the browser: the host handles it, and saves the text first.
      detached: process.platform !== 'win32',
    });
    return new BrowserProcess(program, child);
  }

  /** Waits for the first page and attaches to it. */
  async firstPage(): Promise<FirstPage> {
    const { browser } = this.pipe;
    let hasOpened = false;
    const attached = new Promise<FirstPage>((resolve) => {
      browser.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
        if (type !== 'page') return;
        hasOpened = true;
        browser.send('Target.attachToTarget', { targetId, flatten: true }).then(
          ({ sessionId }) => resolve({ session: this.pipe.session(sessionId), targetId }),
          // Attaching failed. If the page still exists, remote debugging is forbidden; else the author has closed it.
          () => browser.send('Target.getTargetInfo', { targetId }).then(this.refuse, () => {}),
        );
      });
    });
    // A closed pipe means that remote debugging is forbidden, unless the browser soon ends: then it failed to start.
    browser.send('Target.setDiscoverTargets', { discover: true }).catch(async () => {
      await wait(3000, undefined, { ref: false });
      this.refuse();
    });
    const failure = await Promise.race([
      attached,
      // A normal end means that the author has closed the window at once, if there was one.
      this.ended.then((end) => new (end === 0 && hasOpened ? Error : UnusableError)(ENDED_EARLY)),
      this.refused.then(() => new RefusedError(REFUSED)),
    ]);
    if (!(failure instanceof Error)) return failure;
    console.error('The browser wrote:', this.errors);
    this.child.kill();
    throw failure;
  }

  /** Closes the browser and waits until it has written its profile. One that hangs is killed after ten seconds. */
  async end(): Promise<void> {
    const timer = setTimeout(() => this.child.kill('SIGKILL'), 10_000);
    this.pipe.browser.send('Browser.close').catch(() => {});
    await this.ended;
    clearTimeout(timer);
  }
}

interface FirstPage {
  session: DevtoolsSession;
  targetId: string;
}

interface LaunchOptions {
  dataFolder: string;
  headless: boolean;
  devtoolsPort: string | null;
  noSandbox: boolean;
  width: number;
  height: number;
}

/** The browser that the window uses, once it has opened. Hidden browsers use the same program. */
let windowProgram = '';

export interface OpenedWindow {
  browser: BrowserProcess;
  page: FirstPage;
  profile: string;
}

/**
 * Starts a browser with the application's window, still empty. If one browser can't start, or an administrator forbids
 * remote debugging in it, the next one is tried.
 */
export async function launchWindow(options: LaunchOptions, triesLeft = 3): Promise<OpenedWindow> {
  let failure = new Error(noBrowserText);
  // Stores which browser works: otherwise every start would first open a window of one that can't be controlled.
  const allowedFile = join(options.dataFolder, 'allowed-browser.txt');
  const allowed = existsSync(allowedFile) ? readFileSync(allowedFile, 'utf8') : '';
  const isUntried = (program: string) => Number(program !== allowed);
  const programs = findBrowsers().sort((one, next) => isUntried(one) - isUntried(next));
  // The first one belongs to all browsers that aren't Snaps, also to one that has been removed.
  const profiles = ['', ...programs].map((program) => profileOf(options.dataFolder, program));
  for (const program of programs) {
    const profile = profileOf(options.dataFolder, program);
    await endOrphan(profile);
    takeStorageAlong(profile, profiles);
    prepareProfile(profile);
    reserveRoom(profile);
    // The browser's menus get the interface's language: on Linux through LANGUAGE, on Windows through "--lang".
    const language = savedLanguage(profile) ?? hostLocale();
    const args = [...windowArguments(profile, options), `--lang=${language}`];
    const browser = BrowserProcess.start(program, profile, args, { ...process.env, LANGUAGE: language });
    try {
      const page = await browser.firstPage();
      windowProgram = program;
      if (failure instanceof RefusedError) writeFileSync(allowedFile, program);
      return { browser, page, profile };
    } catch (error) {
      if (!(error instanceof UnusableError)) throw error;
      failure = error;
      await browser.end();
      if (error instanceof RefusedError || (await browser.ended) !== 0 || triesLeft === 0) continue;
      // On Windows, a browser that was updated while it ran may only put its new version in place, and end. It starts that
      // version itself, but without our pipe, so that this one soon ends too. Until then the profile is in use.
      await wait(1000);
      return launchWindow(options, triesLeft - 1);
    }
  }
  throw failure;
}

function windowArguments(profile: string, options: LaunchOptions): string[] {
  const { devtoolsPort } = options;
  return [
    // "about:blank" would get an address bar. On Wayland the part before the question mark becomes the window's app ID.
    `--app=data:${APP_NAME}?,`,
    `--class=${APP_NAME}`, // also named in the .desktop file, so that Linux desktops match our window with it
    ...placementArguments(profile, options),
    ...(savedScheme(profile) ? ['--force-dark-mode'] : []), // dark menus, and a dark window while it is still empty
    ...(options.headless ? ['--headless=new', '--mute-audio'] : []),
    ...(devtoolsPort ? [`--remote-debugging-port=${devtoolsPort}`] : []),
    ...sandboxFlags(options.noSandbox),
  ];
}

/** Runs a task in a hidden browser: a second page in the window's browser would show for a moment. */
export async function withHiddenBrowser<T>(
  noSandbox: boolean,
  task: (page: DevtoolsSession) => Promise<T>,
): Promise<T> {
  const profile = mkdtempSync(join(snapFolder(windowProgram) ?? tmpdir(), 'lorewick-print-'));
  temporaryProfiles.add(profile);
  try {
    const browser = BrowserProcess.start(windowProgram, profile, [
      '--headless=new',
      ...sandboxFlags(noSandbox),
      'about:blank',
    ]);
    try {
      return await task((await browser.firstPage()).session);
    } finally {
      await browser.end();
    }
  } finally {
    // On Windows, the files of a browser that has just ended may still be in use. `endBrowsers` tries again.
    await removeProfile(profile).catch(() => {});
  }
}
