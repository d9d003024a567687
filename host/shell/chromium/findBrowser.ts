import { accessSync, constants, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, delimiter, join } from 'node:path';

export const noBrowserText =
  'The Lorewick needs Chrome, Edge, Chromium or Brave, and found none. ' +
  'Install one of them, or name its program in LOREWICK_BROWSER.';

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

function usualPlaces(env: NodeJS.ProcessEnv): string[] {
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

/** The author's browser: the one named in LOREWICK_BROWSER and no other, else the first in the usual places. */
export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | null {
  const places = env.LOREWICK_BROWSER ? [env.LOREWICK_BROWSER] : usualPlaces(env);
  return places.find(isProgram) ?? null;
}

/**
 * Where a browser that came as a Snap may write, Ubuntu's own among them; null for any other. Hidden folders are closed
 * to it, and its temporary folder is not ours.
 */
export function snapFolder(): string | null {
  const browser = findBrowser();
  return browser?.startsWith('/snap/') ? join(homedir(), 'snap', basename(browser), 'common') : null;
}
