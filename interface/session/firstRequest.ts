import type { WorkspaceSnapshot } from '../../shared/records';

/** The library, which the bridge has already asked for. Undefined once taken, and where no host was there yet. */
export function takeFirstRequest(): Promise<WorkspaceSnapshot> | undefined {
  const taken = globalThis.__lorewickLibrary;
  globalThis.__lorewickLibrary = undefined;
  return taken;
}
