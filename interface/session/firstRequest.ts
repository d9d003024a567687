import type { WorkspaceSnapshot } from '../../shared/records';

/**
 * The first snapshot of the workspace, which the bridge script has requested before the interface's code was loaded.
 * Undefined at the second call, and without the bridge script, as in a plain browser.
 */
export function takeFirstRequest(): Promise<WorkspaceSnapshot> | undefined {
  const taken = globalThis.__lorewickLibrary;
  globalThis.__lorewickLibrary = undefined;
  return taken;
}
