import { choose } from '../../session/navigation/lastChoice';
import { switchProject } from '../../session/navigation/switchProject';
import { mayLeave } from '../../session/unsavedWork';
import { selectDocumentFromShell } from '../frame/documentSelection';
import { openReference } from '../frame/railRouting';
import type { Session } from '../useSession';
import type { WorkspaceSearchResult } from './searchWorkspace';

/** Calls `close` to close the search, then opens a result. If there are unsaved changes, the author is asked first. */
export async function openSearchResult(
  session: Session,
  result: WorkspaceSearchResult,
  close: () => void,
): Promise<void> {
  const { ctx, callbacks } = session;
  const { project } = ctx.store.getState();
  const isElsewhere = result.projectId !== undefined && result.projectId !== project?.id;
  // Asks about unsaved changes before it opens another project. Within the project, `navigate` asks.
  if (isElsewhere) {
    if (!mayLeave(() => void openSearchResult(session, result, close))) return;
    const snapshot = await switchProject(ctx, result.projectId as string, choose()).catch(() => null);
    if (!snapshot) return;
    callbacks.onWorkspaceRestored(snapshot);
    // Waits until the old page is unmounted: otherwise the navigation would ask about its unsaved changes again.
    await new Promise((resolve) => setTimeout(resolve));
  }
  close();
  navigate(session, result); // may focus the text
}

function navigate(session: Session, { kind, id, projectId }: WorkspaceSearchResult): void {
  if (kind === 'reference') openReference(session, id);
  else if (kind === 'document') selectDocumentFromShell(session, id);
  else void session.callbacks.onLinkNavigate(kind, id, kind === 'item' ? projectId : undefined);
}
