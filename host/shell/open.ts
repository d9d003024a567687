import { type SpawnOptions, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';

/** Starts a program and doesn't wait for its end. Rejects if it can't be started, or fails within three seconds. */
export function start(command: string, args: string[], options: SpawnOptions = {}): Promise<void> {
  return new Promise((resolve, reject) => {
    // Without "windowsHide", which also hides the windows that the program opens.
    const child = spawn(command, args, { stdio: 'ignore', detached: true, ...options });
    // Some programs run for as long as the file is open, so one that still runs counts as started.
    const timer = setTimeout(resolve, 3000);
    const settle = (then: () => void) => () => {
      clearTimeout(timer);
      then();
    };
    child.once('error', (error) => settle(() => reject(error))());
    child.once('exit', (code) =>
      settle(code === 0 ? resolve : () => reject(new Error(`${command} ended with code ${code}.`)))(),
    );
    child.unref();
  });
}

/** Explorer accepts quotes only around the path itself, and exits with code 1 even if it succeeds. */
const startExplorer = (option: string, path: string): Promise<void> =>
  start('explorer.exe', [`${option}"${path}"`], { windowsVerbatimArguments: true }).catch(() => {});

/** Opens a file or address with the system's default program. No shell is involved, so nothing needs to be escaped. */
export function openWithSystem(target: string): Promise<void> {
  if (process.platform === 'darwin') return start('open', [target]);
  if (process.platform === 'win32') return start('rundll32.exe', ['url.dll,FileProtocolHandler', target]);
  return start('xdg-open', [target]);
}

/** Returns "" if the path was opened, else the error message. */
export async function openPath(path: string): Promise<string> {
  if (!existsSync(path)) return `"${path}" does not exist.`;
  // On Windows, `openWithSystem` loses some characters of a path.
  const opening = process.platform === 'win32' ? startExplorer('', path) : openWithSystem(path);
  return opening.then(
    () => '',
    (error) => (error instanceof Error ? error.message : String(error)),
  );
}

/** Shows the file selected in the file manager, or at least its folder. */
export function revealFile(path: string): void {
  const reveal = {
    darwin: () => start('open', ['-R', path]),
    win32: () => startExplorer('/select,', path),
    linux: () =>
      start('dbus-send', [
        '--session',
        '--print-reply',
        '--dest=org.freedesktop.FileManager1',
        '/org/freedesktop/FileManager1',
        'org.freedesktop.FileManager1.ShowItems',
        `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`,
        'string:',
      ]).catch(() => openWithSystem(dirname(path))),
  };
  const run = reveal[process.platform as keyof typeof reveal] ?? reveal.linux;
  run().catch(() => {});
}
