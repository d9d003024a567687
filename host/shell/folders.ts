import { execFileSync } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';

const name = 'The Lorewick';

export function defaultDataFolder(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support', name);
  if (process.platform === 'win32')
    return join(process.env.APPDATA ?? join(homedir(), 'AppData/Roaming'), name);
  return join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), name);
}

/** On Linux the folder's name may be in the author's language. */
export function documentsFolder(): string {
  if (process.platform === 'linux')
    try {
      const folder = execFileSync('xdg-user-dir', ['DOCUMENTS'], { encoding: 'utf8' }).trim();
      if (folder !== '' && folder !== homedir()) return folder;
    } catch {
      // Without `xdg-user-dir`, the folder is assumed to have its English name.
    }
  return join(homedir(), 'Documents');
}

/** The system's locales, the preferred one first. Linux can have several: "de_DE:en". */
export function systemLocales(): string[] {
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env;
  const named = `${LANGUAGE ?? ''}:${LC_ALL || LC_MESSAGES || LANG || ''}`.split(':').filter(Boolean);
  if (process.platform === 'linux' && named.length > 0)
    return named.map((name) => name.replace(/[.@].*/, '').replace('_', '-'));
  return [Intl.DateTimeFormat().resolvedOptions().locale];
}

export const systemLocale = (): string => systemLocales()[0] ?? 'en';
