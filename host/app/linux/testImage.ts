import { chmodSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import * as fs from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { createManagedAppImage } from './managedAppImage';
import type { FileSystem } from './ownFiles';

const AUTHOR = 1000;
const CHANGING = ['writeFile', 'copyFile', 'link', 'rename', 'unlink', 'mkdir'] as const;

/** The real file system, but all files below `home` seem to belong to a normal user, even if the tests run as root. */
function fileSystemOf(home: string, beforeChange: () => void): FileSystem {
  const real: Record<string, (...args: never[]) => unknown> = { ...fs } as never;
  const changing = CHANGING.map((name) => [
    name,
    async (...args: never[]) => {
      beforeChange();
      return real[name]?.(...args);
    },
  ]);
  return {
    ...fs,
    ...Object.fromEntries(changing),
    async lstat(path: string) {
      const status = await fs.lstat(path);
      status.uid = status.gid = path.startsWith(home) ? AUTHOR : 0;
      return status;
    },
    async open(...args: Parameters<typeof fs.open>) {
      // Skips `sync`, which is slow.
      return Object.assign(await fs.open(...args), { sync: async () => {} });
    },
  };
}

/** A fake AppImage: the header of a real one, then the version. */
function imageBytes(version: string): Buffer {
  const header = Buffer.alloc(64);
  header.set([0x7f, 0x45, 0x4c, 0x46, 2, 1, 0, 0, 0x41, 0x49, 2]);
  header.writeUInt16LE(62, 18);
  return Buffer.concat([header, Buffer.from(`The Lorewick ${version}`)]);
}

/** An author's home folder with downloaded AppImages in it. */
export function createHome() {
  const home = mkdtempSync(join(tmpdir(), 'lorewick-home-'));
  onTestFinished(() => rmSync(home, { recursive: true, force: true }));
  chmodSync(home, 0o775); // writable for the user's own group, as new folders are on Ubuntu
  mkdirSync(join(home, 'Downloads'));
  const icon = join(home, 'Downloads/icon.png');
  writeFileSync(icon, Buffer.from('89504e470d0a1a0a00', 'hex'));
  const at = (path: string) => join(home, path);
  return {
    home,
    at,
    read: (path: string) => readFileSync(at(path), 'latin1'),
    /** All files that were installed below the home folder. */
    installed: () =>
      (readdirSync(home, { recursive: true }) as string[])
        .filter((path) => !path.startsWith('Downloads') && /\.[^/]*$/.test(path.replace('.local', '')))
        .sort(),
    /** The installer of a downloaded AppImage of this version. */
    run(version: string, { beforeChange = () => {}, ...changes }: Partial<Changes> = {}) {
      const source = at(`Downloads/${version}.AppImage`);
      writeFileSync(source, imageBytes(version), { mode: 0o755 });
      const context = { home, dataDirs: at('share'), source, version, uid: AUTHOR, icon, ...changes };
      return createManagedAppImage(context, fileSystemOf(home, beforeChange));
    },
  };
}

interface Changes {
  /** Called before each change on disk; what it throws is what the change fails with. */
  beforeChange(): void;
  uid: number;
  home: string;
  dataHome: string;
}
