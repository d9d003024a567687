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
import { prepareProfile, profileOf } from './profile';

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

const ENDED_EARLY = 'The browser ended before it showed a window.';
const REFUSED = "This computer's administrator does not let other programs use the browser.";

const running = new Set<BrowserProcess>();

/** The folders of those without a window, which serve only once. */
const lentProfiles = new Set<string>();

/** Before this process ends: what a browser has not written by then is lost, and what it leaves stays. */
export async function endBrowsers(): Promise<void> {
  await Promise.all([...running].map((browser) => browser.end()));
  for (const profile of lentProfiles) await removeProfile(profile).catch(() => {});
}

const removeProfile = (profile: string): Promise<void> =>
  rm(profile, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });

class RefusedError extends Error {}

/** A running browser that obeys this process alone, and ends by itself when this process is gone. */
export class BrowserProcess {
  readonly pipe: DevtoolsPipe;
  /** With the code or the signal that ended it; 0 is an end in good order. */
  readonly ended: Promise<number | string>;
  private errors = '';
  /** When an administrator forbids that other programs use this browser, which stays open. */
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
      // Out of reach of Ctrl+C in the terminal: that is the host's to answer, and the text is saved first.
      detached: process.platform !== 'win32',
    });
    return new BrowserProcess(program, child);
  }

  /** The first page, once it exists. */
  async firstPage(): Promise<FirstPage> {
    const { browser } = this.pipe;
    const attached = new Promise<FirstPage>((resolve) => {
      browser.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
        if (type !== 'page') return;
        browser.send('Target.attachToTarget', { targetId, flatten: true }).then(
          ({ sessionId }) => resolve({ session: this.pipe.session(sessionId), targetId }),
          // A page that is gone was closed by its author.
          () => browser.send('Target.getTargetInfo', { targetId }).then(this.refuse, () => {}),
        );
      });
    });
    // One that forbids it may only close its pipe, unheard. So does one that fails to start, and then ends.
    browser.send('Target.setDiscoverTargets', { discover: true }).catch(async () => {
      await wait(3000, undefined, { ref: false });
      this.refuse();
    });
    const failure = await Promise.race([
      attached,
      this.ended.then(() => new Error(ENDED_EARLY)),
      this.refused.then(() => new RefusedError(REFUSED)),
    ]);
    if (!(failure instanceof Error)) return failure;
    console.error('The browser wrote:', this.errors);
    this.child.kill();
    throw failure;
  }

  /** In good order: its profile is written until the process has gone. One that hangs would keep us running too. */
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

/** The window's own, once there is one: whoever needs another browser takes the same program. */
let obedient = '';

export interface OpenedWindow {
  browser: BrowserProcess;
  page: FirstPage;
  profile: string;
}

/**
 * The browser with the application's one window, still empty. Where an administrator forbids the use of one browser, the
 * next may be allowed.
 */
export async function launchWindow(options: LaunchOptions): Promise<OpenedWindow> {
  let failure = new Error(noBrowserText);
  // Or each start would show the window of the forbidden one, and two browsers would write the same profile.
  const allowedFile = join(options.dataFolder, 'allowed-browser.txt');
  const allowed = existsSync(allowedFile) ? readFileSync(allowedFile, 'utf8') : '';
  const isOther = (program: string) => Number(program !== allowed);
  for (const program of findBrowsers().sort((one, next) => isOther(one) - isOther(next))) {
    const profile = profileOf(options.dataFolder, program);
    await endOrphan(profile);
    prepareProfile(profile);
    // The browser's menus speak as the interface does. Linux passes over the switch, and the others over the variable.
    const language = savedLanguage(profile) ?? hostLocale();
    const args = [...windowArguments(profile, options), `--lang=${language}`];
    const browser = BrowserProcess.start(program, profile, args, { ...process.env, LANGUAGE: language });
    try {
      const page = await browser.firstPage();
      obedient = program;
      if (failure instanceof RefusedError) writeFileSync(allowedFile, program);
      return { browser, page, profile };
    } catch (error) {
      if (!(error instanceof RefusedError)) throw error;
      failure = error;
      await browser.end();
    }
  }
  throw failure;
}

function windowArguments(profile: string, options: LaunchOptions): string[] {
  const { devtoolsPort } = options;
  return [
    // "about:blank" would get an address bar. Wayland names the window after what stands before the question mark.
    `--app=data:${APP_NAME}?,`,
    `--class=${APP_NAME}`, // the Linux launcher names it, so that the desktop files our window under it
    ...placementArguments(profile, options),
    ...(savedScheme(profile) ? ['--force-dark-mode'] : []), // its menus and its first moment, beside a dark page
    ...(options.headless ? ['--headless=new', '--mute-audio'] : []),
    ...(devtoolsPort ? [`--remote-debugging-port=${devtoolsPort}`] : []),
    ...sandboxFlags(options.noSandbox),
  ];
}

/** Lends a browser without a window: a second page beside the author's would flash up. */
export async function withHiddenBrowser<T>(
  noSandbox: boolean,
  work: (page: DevtoolsSession) => Promise<T>,
): Promise<T> {
  const profile = mkdtempSync(join(snapFolder(obedient) ?? tmpdir(), 'lorewick-print-'));
  lentProfiles.add(profile);
  try {
    const browser = BrowserProcess.start(obedient, profile, [
      '--headless=new',
      ...sandboxFlags(noSandbox),
      'about:blank',
    ]);
    try {
      return await work((await browser.firstPage()).session);
    } finally {
      await browser.end();
    }
  } finally {
    await removeProfile(profile);
    lentProfiles.delete(profile);
  }
}
