import { bookTabKey, type SessionState, type SessionStore } from '../store';
import { currentEntityOrigin, getCurrentNavFrame, type NavFrame } from './frames';

/** Called before a move changes anything: the frame is the place being left. */
export function pushNavFrame(store: SessionStore, also: Partial<NavFrame> = {}): void {
  store.setState((state) => ({
    navStack: [...state.navStack, { ...getCurrentNavFrame(state), ...also }],
    forwardNavStack: [],
  }));
}

export const canNavigateBack = (state: SessionState) => state.navStack.length > 0;
export const canNavigateForward = (state: SessionState) => state.forwardNavStack.length > 0;

/** Takes the newest frame of one stack and leaves the present place on the other. */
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

/** A frame of another workspace or project restores its section only: its records are not there. */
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
