import { LEAVE_ORDER, mayLeave } from '../../session/navigation/guards';
import { confirmLocationLeave } from '../../session/navigation/leaveSlots';
import { navigationOrigin } from '../../session/store';
import { selectDocumentFromShell } from '../frame/documentSelection';
import { openReference } from '../frame/railRouting';
import type { Session } from '../useSession';
import type { WorkspaceSearchResult } from './searchWorkspace';

/** `opened` is called once the result is on its way; the author may first be asked about unsaved work. */
export async function openSearchResult(
  session: Session,
  result: WorkspaceSearchResult,
  opened: () => void,
): Promise<void> {
  const { project } = session.ctx.store.getState();
  const isElsewhere = result.projectId !== undefined && result.projectId !== project?.id;
  const again = () => void openSearchResult(session, result, opened);
  // Inside the project the navigation itself asks about the rest; a project is left before it is reached.
  const mayGo = isElsewhere ? mayLeave(LEAVE_ORDER.everything, again) : confirmLocationLeave(again);
  if (!mayGo) return;
  if (isElsewhere && !(await switchProject(session, result.projectId as string))) return;
  navigate(session, result);
  opened();
}

/** Answers false when the host refused, or when the author has gone elsewhere meanwhile. */
async function switchProject({ ctx, callbacks }: Session, projectId: string): Promise<boolean> {
  const { store, bridge } = ctx;
  const origin = navigationOrigin(store.getState());
  try {
    const answer = await bridge.project.setActive({ projectId });
    const now = store.getState();
    if (navigationOrigin(now) !== origin) {
      if (now.project && now.project.id !== projectId)
        await bridge.project.setActive({ projectId: now.project.id });
      return false;
    }
    if (answer?.snapshot) callbacks.onWorkspaceRestored(answer.snapshot);
  } catch {
    return false;
  }
  // The page that was left takes its guards with it: they have been asked.
  await new Promise((resolve) => setTimeout(resolve));
  return true;
}

function navigate(session: Session, { kind, id, projectId }: WorkspaceSearchResult): void {
  if (kind === 'reference') openReference(session, id);
  else if (kind === 'document') void selectDocumentFromShell(session, id);
  else void session.callbacks.onLinkNavigate(kind, id, kind === 'item' ? projectId : undefined);
}
