import { bookTabKey, type SessionState, type SessionStore } from '../store';
import { currentEntityOrigin, getCurrentNavFrame, type NavFrame } from './frames';

/** Adds the current page to the history. Call it before the navigation changes the state. */
export function pushNavFrame(store: SessionStore, also: Partial<NavFrame> = {}): void {
  store.setState((state) => ({
    navStack: [...state.navStack, { ...getCurrentNavFrame(state), ...also }],
    forwardNavStack: [],
  }));
}

export const canNavigateBack = (state: SessionState) => state.navStack.length > 0;
export const canNavigateForward = (state: SessionState) => state.forwardNavStack.length > 0;

/** Goes back or forward: pops the frame to show from one stack and pushes the current page on the other. */
export function stepThroughHistory(store: SessionStore, direction: 'back' | 'forward'): void {
  const state = store.getState();
  const [from, to] =
    direction === 'back'
      ? (['navStack', 'forwardNavStack'] as const)
      : (['forwardNavStack', 'navStack'] as const);
  const frame = state[from].at(-1);
  if (!frame) return;
  store.setState({
    [from]: state[from].slice(0, -1),
    [to]: [...state[to], getCurrentNavFrame(state)],
    ...restoreNavFrame(state, frame),
  });
}

/** Opens the frame's section, without those records that aren't loaded, e.g. because another project is open. */
function restoreNavFrame(state: SessionState, frame: NavFrame): Partial<SessionState> {
  const { workspacePath, project, databasePath, documents } = state;
  const origin = currentEntityOrigin(frame.entityOrigin, workspacePath, project?.id ?? null);
  const isStale = frame.entityOrigin !== undefined && origin === null;
  const keepKnown = (id: string | null) =>
    !isStale && documents.some((document) => document.id === id) ? id : null;
  const bookId = keepKnown(frame.activeBookId);
  return {
    selectedTagId:
      frame.tagOrigin && frame.tagOrigin.workspacePath === workspacePath ? frame.tagOrigin.id : null,
    entityFocus: origin && { type: origin.type, id: origin.id, characterTab: origin.characterTab },
    activeSection: frame.section,
    selectedDocumentId: keepKnown(frame.selectedDocumentId),
    activeBookId: bookId,
    ...(frame.projectTab && bookId
      ? { bookTabs: { ...state.bookTabs, [bookTabKey(databasePath, bookId)]: frame.projectTab } }
      : {}),
  };
}
