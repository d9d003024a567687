import { APP_NAME } from '../../shared/identity';
import { say, sayFailure } from '../shell/language';
import { keepErrors } from './errorLog';
import { APP_VERSION, chosenDataFolder, session } from './session';
import { openMainWindow } from './window';

const { shell } = session;

/** Nothing works without a window or a data folder: the author is told why, and the process ends. */
async function fail(error: unknown): Promise<never> {
  const message = error instanceof Error ? error.message : String(error);
  console.error(shell.packaged ? error : message); // in a terminal the reason is enough
  await shell.messageBox({
    kind: 'error',
    title: APP_NAME,
    message: say('The Lorewick could not start.'),
    detail: sayFailure(message),
    buttons: ['OK'],
    defaultButton: 0,
    cancelButton: 0,
  });
  return shell.exit(1);
}

const report = (error: unknown) => console.error(error);

/** Ending leads to the whole library's code: imported above, it would be loaded before the browser starts. */
async function end(how: 'flushAndQuitApp' | 'finish'): Promise<void> {
  const quit = await import('./quit');
  await quit[how]();
}

async function run(): Promise<void> {
  // The desktop entry that the Linux installation writes: the desktop files our window under it.
  if (shell.platform === 'linux') process.env.CHROME_DESKTOP = 'the-lorewick.desktop';
  session.dataFolder = chosenDataFolder(shell);
  if (!(await shell.claimDataFolder(session.dataFolder, APP_VERSION))) return shell.exit(0);
  if (shell.packaged) keepErrors(session.dataFolder, APP_VERSION);
  shell.onQuitRequest(() => end('flushAndQuitApp').catch(report));
  shell.onAllWindowsClosed(() => {
    if (shell.platform !== 'darwin') end('finish').catch(report);
  });
  const window = openMainWindow();
  window.catch(() => {}); // told by `start`, which waits for it
  // What saves, ends and shows pictures comes along: a new version put in the place of this one takes its files away.
  const [{ createWindow, start }] = await Promise.all([
    import('./startup'),
    import('./quit'),
    import('./mediaFiles'),
  ]);
  await start(window);
  shell.onActivate(() => void createWindow().catch(report));
}

run().catch(fail).catch(report);
