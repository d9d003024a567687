import type { SessionContext } from './context';
import { keepUnchangedRecords, refreshCanonicalDocumentTags } from './documentList';
import type { SessionState } from './store';

/**
 * Reloads the workspace when the window gets the focus. The response doesn't overwrite documents or features that have
 * changed since the request, and is ignored if another workspace or project is open by then.
 */
export function refreshWorkspaceData(ctx: SessionContext): Promise<void> {
  const { work, store } = ctx;
  const isOpen = store.getState().workspacePath !== null;
  // The window's `focus` and `visibilitychange` events come together; one request is enough.
  if (!isOpen || work.nativeBackupRequestId !== null || work.refreshesInFlight > 0) return Promise.resolve();
  work.refreshesInFlight += 1;
  store.setState({ workspaceRefreshing: true });
  const refresh = takeRefresh(ctx)
    .catch(() => {
      // A failed refresh is repeated the next time the window gets the focus.
    })
    .finally(() => {
      work.refreshesInFlight -= 1;
      store.setState({ workspaceRefreshing: work.refreshesInFlight > 0 });
    });
  work.refreshChain = Promise.all([work.refreshChain, refresh]);
  return refresh;
}

async function takeRefresh({ store, work, bridge }: SessionContext): Promise<void> {
  const asked = store.getState();
  const revision = work.pluginRevision;
  const snapshot = await bridge.documents.getInitialDocument();
  store.setState((state): Partial<SessionState> => {
    const belongsHere =
      state.workspacePath === asked.workspacePath &&
      state.continuations === asked.continuations &&
      snapshot.workspacePath === state.workspacePath &&
      snapshot.project?.id === state.project?.id;
    if (!belongsHere) return {};
    return {
      project: keepEqual(state.project, snapshot.project),
      projects: keepEqual(state.projects, snapshot.projects ?? []),
      documents:
        state.documents === asked.documents
          ? keepUnchangedRecords(state.documents, snapshot.documents)
          : state.documents,
      styleProfile: keepEqual(state.styleProfile, snapshot.styleProfile),
      ...(work.pluginRevision === revision
        ? { enabledPluginIds: keepEqual(state.enabledPluginIds, snapshot.enabledPluginIds) }
        : {}),
      databasePath: snapshot.databasePath,
      workspaceError: null,
    };
  });
}

/** The old object if the new value is equal, so that no view rerenders. */
const keepEqual = <Value>(held: Value, fresh: Value): Value =>
  JSON.stringify(held) === JSON.stringify(fresh) ? held : fresh;

/** Reloads the tags of all documents. Of several requests, only the latest counts. */
export function createTagRefresh({ store, bridge }: SessionContext) {
  let requests = 0;
  return async (workspacePath: unknown): Promise<void> => {
    if (!workspacePath || workspacePath !== store.getState().workspacePath) return;
    requests += 1;
    const request = requests;
    const snapshot = await bridge.documents.getInitialDocument().catch(() => null);
    store.setState((state) => {
      const belongsHere =
        request === requests &&
        snapshot?.workspacePath === workspacePath &&
        state.workspacePath === workspacePath &&
        snapshot.project?.id === state.project?.id;
      return belongsHere
        ? { documents: refreshCanonicalDocumentTags(state.documents, snapshot.documents) }
        : {};
    });
  };
}
