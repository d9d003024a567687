import type { WorkspaceDataEvaluation } from './signals';

type Environment = Record<string, string | undefined>;

/** A Snap package has its own data folder, so it can't discover a library that another installation has made. */
export const isSnapPackage = (platform: string, env: Environment): boolean =>
  platform === 'linux' && Boolean(env.SNAP);

export interface FirstRunChoice {
  platform: string;
  env: Environment;
  firstInstallAllowed: boolean;
  defaultPath: string;
  chooseAction(): Promise<'reconnect' | 'fresh' | 'cancel'>;
  chooseDirectory(): Promise<string | null | undefined>;
  evaluatePath(path: string): Promise<Pick<WorkspaceDataEvaluation, 'state'>>;
  showInvalidLibrary(): Promise<unknown>;
}

/** Returns the folder of the first library: the default one, or under Snap one that the author may choose. */
export async function chooseSnapFirstRunWorkspace(
  input: FirstRunChoice,
): Promise<{ path: string; create: boolean }> {
  if (!input.firstInstallAllowed) throw new Error('First-install library safety gate blocked.');
  const fresh = { path: input.defaultPath, create: true };
  if (!isSnapPackage(input.platform, input.env)) return fresh;
  for (;;) {
    const action = await input.chooseAction();
    if (action === 'cancel') throw new Error('Library selection cancelled. Choose a library in Recovery.');
    if (action === 'fresh') return fresh;
    const path = await input.chooseDirectory();
    if (!path) continue;
    const { state } = await input.evaluatePath(path);
    if (state === 'nonempty' || state === 'empty') return { path, create: false };
    await input.showInvalidLibrary();
  }
}
