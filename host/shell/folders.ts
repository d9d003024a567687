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

/** On Linux the folder has a name in the author's language. */
export function documentsFolder(): string {
  if (process.platform === 'linux')
    try {
      const folder = execFileSync('xdg-user-dir', ['DOCUMENTS'], { encoding: 'utf8' }).trim();
      if (folder !== '' && folder !== homedir()) return folder;
    } catch {
      // No such program: the usual name.
    }
  return join(homedir(), 'Documents');
}

export function systemLocale(): string {
  const named = process.env.LC_ALL || process.env.LC_MESSAGES || process.env.LANG;
  if (process.platform === 'linux' && named) return named.split('.')[0]?.replace('_', '-') ?? 'en';
  return Intl.DateTimeFormat().resolvedOptions().locale;
}
