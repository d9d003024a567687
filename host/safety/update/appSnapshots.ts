import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { entriesOf } from '../signals';

/** A copy of the application from before an update, kept to go back to. */
export interface AppSnapshotManifest {
  version: string;
  createdAt: string;
  platform: string;
  bundlePath: string;
}

export const getAppSnapshotRoot = (userDataPath: string): string => join(userDataPath, 'app-snapshots');

export function readLatestAppSnapshot(userDataPath: string): AppSnapshotManifest | null {
  const root = getAppSnapshotRoot(userDataPath);
  const byNumber = new Intl.Collator('en', { numeric: true }); // 1.10.0 is newer than 1.9.0
  for (const version of entriesOf(root).sort(byNumber.compare).reverse()) {
    const manifest = readManifest(join(root, version, 'manifest.json'));
    if (manifest) return manifest;
  }
  return null;
}

/** Null also when the copy itself is gone. */
function readManifest(path: string): AppSnapshotManifest | null {
  try {
    const manifest = JSON.parse(readFileSync(path, 'utf8'));
    return existsSync(manifest.bundlePath) ? manifest : null;
  } catch {
    return null;
  }
}
