import { execFile } from 'node:child_process';
import { isAbsolute } from 'node:path';
import { promisify } from 'node:util';

type Environment = Record<string, string | undefined>;

const TIME_LIMIT_MS = 5000;

/** The texts that the start of an AppImage adds before and after the values of the user's environment variables. */
const additions = (appDir: string): Record<string, [before: string, after: string]> => ({
  XDG_DATA_DIRS: [
    `${appDir}/usr/share/:./share/:/usr/share/gnome:/usr/local/share/:/usr/share/:`,
    ':/usr/share/gnome/:/usr/local/share/:/usr/share/',
  ],
  PATH: [`${appDir}:${appDir}/usr/sbin:`, ''],
  LD_LIBRARY_PATH: [`${appDir}/usr/lib:`, ''],
  GSETTINGS_SCHEMA_DIR: [`${appDir}/usr/share/glib-2.0/schemas:`, ''],
});

/** The environment from before the AppImage started: the desktop's programs must not load our libraries. */
export function desktopCacheEnvironment(environment: Environment): Environment {
  const { APPDIR: appDir, APPIMAGE: _, ...rest } = environment;
  if (!appDir || !isAbsolute(appDir)) return { ...environment };
  for (const [name, [before, after]] of Object.entries(additions(appDir))) {
    const value = rest[name];
    const isOurs =
      value !== undefined &&
      value.length >= before.length + after.length &&
      value.startsWith(before) &&
      value.endsWith(after);
    if (!isOurs) continue;
    const own = value.slice(before.length, value.length - after.length);
    if (own === '') delete rest[name];
    else rest[name] = own;
  }
  return rest;
}

const run = promisify(execFile);

/** Makes the desktop read a changed launcher for its menu. Does nothing where the desktop has no program for that. */
export async function refreshDesktopCaches(
  launcherFolder: string,
  environment: Environment,
  command: (file: string, args: string[], options: object) => Promise<unknown> = run,
): Promise<void> {
  const options = { timeout: TIME_LIMIT_MS, env: desktopCacheEnvironment(environment) };
  const succeeds = (file: string, argument: string) =>
    command(file, [argument], options).then(
      () => true,
      () => false,
    );
  await succeeds('/usr/bin/update-desktop-database', launcherFolder);
  if (!(await succeeds('/usr/bin/kbuildsycoca6', '--noincremental')))
    await succeeds('/usr/bin/kbuildsycoca5', '--noincremental');
}
