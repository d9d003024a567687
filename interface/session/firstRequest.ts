import type { WorkspaceSnapshot } from '../../shared/records';

/** The library is asked for before the rest of the interface runs: the host reads it meanwhile. */
let request: Promise<WorkspaceSnapshot> | undefined = window.lorewick?.documents.getInitialDocument();
request?.catch(() => {}); // for whoever takes it

/** Undefined once taken, and where no host was there yet. */
export function takeFirstRequest(): Promise<WorkspaceSnapshot> | undefined {
  const taken = request;
  request = undefined;
  return taken;
}
