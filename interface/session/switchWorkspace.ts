import { blockInput } from '../ui/blockInput';
import type { SessionContext } from './context';
import { choose } from './navigation/lastChoice';
import { restoreWorkspace } from './snapshot';
import { mayLeave, saveEverything } from './unsavedWork';

/** Opens another workspace, once everything is saved: a later save would go to the new workspace. */
export async function switchWorkspace(ctx: SessionContext, path: string): Promise<void> {
  if (!path || path === ctx.store.getState().workspacePath) return;
  if (!mayLeave(() => void switchWorkspace(ctx, path).catch(console.error))) return;
  const choice = choose();
  // Input isn't blocked yet: saving may take for ever, as on a network drive that is off.
  if (!(await saveEverything()) || !choice.isLast()) return;
  const snapshot = await withoutInput(() => openWorkspace(ctx, path));
  if (snapshot) restoreWorkspace(ctx, snapshot);
}

async function openWorkspace({ bridge, t, showToast }: SessionContext, path: string) {
  try {
    return (await bridge.workspace.switchDirectory(path)).snapshot;
  } catch {
    showToast(t('appInfo.openWorkspaceFailed'), 'error');
  }
}

/** Blocks input while the host switches workspaces: what is typed then could be saved in neither. */
export async function withoutInput<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  const release = blockInput();
  try {
    return await work();
  } finally {
    release();
  }
}
