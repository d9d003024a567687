import * as realFileSystem from 'node:fs/promises';
import { isAbsolute, relative } from 'node:path';
import { OwnFiles } from './ownFiles';

interface AppImageRuntime {
  platform: string;
  arch: string;
  packaged: boolean;
  packageName: string;
  appImage?: string;
  appDir?: string;
  programPath: string;
  uid: number;
}

/**
 * The real path of the running AppImage. Null if it isn't ours, or if other users could change it, as one that an
 * administrator has installed.
 */
export async function trustedAppImageSource(runtime: AppImageRuntime): Promise<string | null> {
  const { appImage, appDir } = runtime;
  const isOurs =
    runtime.platform === 'linux' &&
    runtime.arch === 'x64' &&
    runtime.packaged &&
    runtime.packageName === 'the-lorewick';
  if (!isOurs || !appImage || !appDir || !isAbsolute(appImage) || !isAbsolute(appDir)) return null;
  const { realpath } = realFileSystem;
  try {
    const program = await realpath(runtime.programPath);
    const isInside = relative(await realpath(appDir), program) === 'the-lorewick';
    if (!isInside) return null;
    const source = await realpath(appImage);
    await new OwnFiles(realFileSystem, runtime.uid).checkFile(source);
    return source;
  } catch {
    return null;
  }
}
