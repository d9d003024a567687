import type { WorkspaceSnapshot } from '../../../shared/records';
import type { SessionContext } from '../context';
import type { Choice } from './lastChoice';

/**
 * Makes the host's active project another one and answers its snapshot, or null when the author has moved on. Rejects
 * with "Unavailable" when the snapshot is not as expected. In both cases the host goes back to the project shown.
 */
export async function switchProject(
  { store, bridge, work }: SessionContext,
  projectId: string,
  choice: Choice,
  accepts: (snapshot: WorkspaceSnapshot) => boolean = () => true,
): Promise<WorkspaceSnapshot | null> {
  const { workspacePath } = store.getState();
  work.projectSwitches += 1;
  const newest = work.projectSwitches;
  const snapshot = await bridge.project.setActive({ projectId }).then(
    (answer) => answer?.snapshot,
    () => undefined,
  );
  const isExpected =
    snapshot?.workspacePath === workspacePath && snapshot.project?.id === projectId && accepts(snapshot);
  if (snapshot && isExpected && choice.isLast()) return snapshot;
  const now = store.getState();
  const shownId = now.project?.id ?? projectId;
  // In another workspace the host's choice is its own.
  if (shownId !== projectId && now.workspacePath === workspacePath && work.projectSwitches === newest)
    await bridge.project.setActive({ projectId: shownId }).catch(() => {});
  if (choice.isLast()) throw new Error('Unavailable');
  return null;
}
