import { choose } from '../../session/navigation/lastChoice';
import { switchProject } from '../../session/navigation/switchProject';
import { mayLeave } from '../../session/unsavedWork';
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
  const { ctx, callbacks } = session;
  const { project } = ctx.store.getState();
  const isElsewhere = result.projectId !== undefined && result.projectId !== project?.id;
  // Inside the project the navigation itself asks; a project is left before it is reached.
  if (isElsewhere) {
    if (!mayLeave(() => void openSearchResult(session, result, opened))) return;
    const snapshot = await switchProject(ctx, result.projectId as string, choose()).catch(() => null);
    if (!snapshot) return;
    callbacks.onWorkspaceRestored(snapshot);
    // The page that was left takes its unsaved work with it: the author was asked about it.
    await new Promise((resolve) => setTimeout(resolve));
  }
  navigate(session, result);
  opened();
}

function navigate(session: Session, { kind, id, projectId }: WorkspaceSearchResult): void {
  if (kind === 'reference') openReference(session, id);
  else if (kind === 'document') selectDocumentFromShell(session, id);
  else void session.callbacks.onLinkNavigate(kind, id, kind === 'item' ? projectId : undefined);
}
