import { accessSync, constants, realpathSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, delimiter, join } from 'node:path';

export const noBrowserText =
  'The Lorewick needs Chrome, Edge, Chromium or Brave, and found none. Install one of them and open it again.';

const linuxNames = [
  'google-chrome-stable',
  'google-chrome',
  'chromium',
  'chromium-browser',
  'microsoft-edge-stable',
  'microsoft-edge',
  'brave-browser',
];
const macNames = ['Google Chrome', 'Microsoft Edge', 'Chromium', 'Brave Browser'];
const windowsPaths = [
  'Google/Chrome/Application/chrome.exe',
  'Microsoft/Edge/Application/msedge.exe',
  'Chromium/Application/chrome.exe',
  'BraveSoftware/Brave-Browser/Application/brave.exe',
];

function installPaths(env: NodeJS.ProcessEnv): string[] {
  if (process.platform === 'win32') {
    const roots = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA].filter((root) => !!root);
    return windowsPaths.flatMap((path) => roots.map((root) => join(root as string, path)));
  }
  if (process.platform === 'darwin') {
    const roots = ['/Applications', join(env.HOME ?? '/', 'Applications')];
    return macNames.flatMap((name) => roots.map((root) => `${root}/${name}.app/Contents/MacOS/${name}`));
  }
  const roots = (env.PATH ?? '').split(delimiter).filter((root) => root !== '');
  return linuxNames.flatMap((name) => roots.map((root) => join(root, name)));
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** The installed browsers, the preferred one first. If LOREWICK_BROWSER names one, only that. */
export function findBrowsers(env: NodeJS.ProcessEnv = process.env): string[] {
  const paths = env.LOREWICK_BROWSER ? [env.LOREWICK_BROWSER] : installPaths(env);
  const found = new Map<string, string>();
  for (const path of paths.filter(isProgram)) {
    // Lists a program with several names once. Snaps are all links to the same program, but different browsers.
    const program = isSnap(path) ? path : realpathSync(path);
    if (!found.has(program)) found.set(program, path);
  }
  return [...found.values()];
}

export const findBrowser = (env?: NodeJS.ProcessEnv): string | null => findBrowsers(env)[0] ?? null;

const isSnap = (browser: string): boolean => browser.startsWith('/snap/');

/**
 * For a browser that is installed as a Snap, as on Ubuntu: a folder to which it can write. Null for others. Snaps can't
 * open hidden folders, and have a temporary folder of their own.
 */
export const snapFolder = (browser: string): string | null =>
  isSnap(browser) ? join(homedir(), 'snap', basename(browser), 'common') : null;
