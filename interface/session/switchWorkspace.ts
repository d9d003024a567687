import { holdInput } from '../ui/holdInput';
import type { SessionContext } from './context';
import { restoreWorkspace } from './snapshot';
import { mayLeave, saveEverything } from './unsavedWork';

/** Leaves only with everything saved: a late save would go to the workspace that is opened. */
export async function switchWorkspace(ctx: SessionContext, path: string): Promise<void> {
  if (!path || path === ctx.store.getState().workspacePath) return;
  if (!mayLeave(() => void switchWorkspace(ctx, path).catch(console.error))) return;
  const snapshot = await withoutInput(async () => {
    if (await saveEverything()) return openWorkspace(ctx, path);
  });
  if (snapshot) restoreWorkspace(ctx, snapshot);
}

async function openWorkspace({ bridge, t, showToast }: SessionContext, path: string) {
  try {
    return (await bridge.workspace.switchDirectory(path)).snapshot;
  } catch {
    showToast(t('appInfo.openWorkspaceFailed'), 'error');
  }
}

/** What is typed while the host changes workspaces would belong to neither. */
export async function withoutInput<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  const release = holdInput();
  try {
    return await work();
  } finally {
    release();
  }
}
