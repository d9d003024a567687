import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import puppeteer, { type Browser } from 'puppeteer-core';
import { findBrowser, noBrowserText } from './findBrowser';
import { endOrphan } from './orphan';
import { placementArguments } from './placement';

// As root a sandboxed browser does not start, and without "--test-type" it shows a warning bar about that.
const rootArguments = () => (process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []);

const launchOptions = (executablePath: string) => ({
  executablePath,
  pipe: true,
  defaultViewport: null,
  // A signal is the host's to answer: the text is saved first.
  handleSIGINT: false,
  handleSIGTERM: false,
  handleSIGHUP: false,
  // "--disable-sync" also stops the download of spelling dictionaries.
  ignoreDefaultArgs: ['--enable-automation', '--disable-sync', '--force-color-profile=srgb'],
});

// The browser's own calls home fail, among them one that tells the shape of the page's forms. Our pages need no
// name at all; the exception serves the spelling dictionaries.
const resolverRules = '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE *.gvt1.com';

const preferences = {
  spellcheck: { dictionaries: ['en-US', 'el'] },
  browser: { enable_spellchecking: true },
  credentials_enable_service: false,
};

/** Only before the first start: afterwards the file is the browser's own. */
function prepareProfile(profile: string): void {
  mkdirSync(join(profile, 'Default'), { recursive: true });
  try {
    writeFileSync(join(profile, 'Default/Preferences'), JSON.stringify(preferences), { flag: 'wx' });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
}

export interface LaunchOptions {
  profile: string;
  headless: boolean;
  devtoolsPort: string | null;
  /** A packaged Snap cannot use the browser's sandbox. */
  noSandbox: boolean;
  background: string;
  width: number;
  height: number;
}

function requireBrowser(): string {
  const path = findBrowser();
  if (path === null) throw new Error(noBrowserText);
  return path;
}

/** The browser with the application's one window, which shows an empty page in the theme's colour. */
export async function launchWindow(options: LaunchOptions): Promise<Browser> {
  const executablePath = requireBrowser();
  prepareProfile(options.profile);
  await endOrphan(options.profile);
  const splash = `data:text/html,<title>The Lorewick</title><body style="background:${options.background.replace('#', '%23')}">`;
  return puppeteer.launch({
    ...launchOptions(executablePath),
    headless: options.headless,
    userDataDir: options.profile,
    args: [
      `--app=${splash}`, // "about:blank" would get an address bar
      '--class=lorewick',
      resolverRules,
      ...placementArguments(options.profile, options),
      ...(options.devtoolsPort ? [`--remote-debugging-port=${options.devtoolsPort}`] : []),
      ...(options.noSandbox ? ['--no-sandbox', '--test-type'] : rootArguments()),
    ],
  });
}

/** A browser without a window, for one print: a second page beside the author's would flash up. */
export async function launchPrinter(): Promise<Browser> {
  return puppeteer.launch({
    ...launchOptions(requireBrowser()),
    headless: true,
    args: [resolverRules, ...rootArguments()],
  });
}

/** Ends the browser in good order: its profile is written until the process has gone. */
export async function endBrowser(browser: Browser): Promise<void> {
  const running = browser.process();
  const ended = new Promise<void>((resolve) => {
    if (!running || running.exitCode !== null || running.signalCode !== null) resolve();
    else running.once('exit', () => resolve());
  });
  await browser.close().catch(() => {});
  await ended;
}
