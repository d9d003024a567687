import { existsSync, readFileSync } from 'node:fs';
import { cp, mkdir, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { entriesOf } from '../signals';

/** Describes a copy of the application from before an update, which Recovery can return to. */
interface AppSnapshotManifest {
  version: string;
  createdAt: string;
  platform: string;
  bundlePath: string;
}

const getAppSnapshotRoot = (userDataPath: string): string => join(userDataPath, 'app-snapshots');

export function readLatestAppSnapshot(userDataPath: string): AppSnapshotManifest | null {
  const root = getAppSnapshotRoot(userDataPath);
  const byNumber = new Intl.Collator('en', { numeric: true }); // 1.10.0 is newer than 1.9.0
  for (const version of entriesOf(root).sort(byNumber.compare).reverse()) {
    const manifest = readManifest(join(root, version, 'manifest.json'));
    if (manifest) return manifest;
  }
  return null;
}

/** Returns null if the manifest is damaged or the copy is gone. */
function readManifest(path: string): AppSnapshotManifest | null {
  try {
    const manifest = JSON.parse(readFileSync(path, 'utf8'));
    return existsSync(manifest.bundlePath) ? manifest : null;
  } catch {
    return null;
  }
}

function resolveMacAppBundlePath({ platform, programPath }: RunningApp): string | null {
  if (platform !== 'darwin') return null;
  let folder = dirname(programPath);
  while (!folder.endsWith('.app')) {
    if (dirname(folder) === folder) return null;
    folder = dirname(folder);
  }
  return folder;
}

export interface RunningApp {
  platform: string;
  packaged: boolean;
  version: string;
  programPath: string;
}

/** Copies the running application. Returns the copy's path, or null except for a packaged application on macOS. */
export async function snapshotCurrentApp(userDataPath: string, app: RunningApp): Promise<string | null> {
  const source = app.packaged ? resolveMacAppBundlePath(app) : null;
  if (!source) return null;
  const folder = join(getAppSnapshotRoot(userDataPath), app.version);
  const bundlePath = join(folder, basename(source));
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  await cp(source, bundlePath, { recursive: true, verbatimSymlinks: true });
  const { version, platform } = app;
  const manifest: AppSnapshotManifest = {
    version,
    createdAt: new Date().toISOString(),
    platform,
    bundlePath,
  };
  await writeFile(join(folder, 'manifest.json'), `${JSON.stringify(manifest, null, 2)}\n`);
  return bundlePath;
}
