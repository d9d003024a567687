import { createTranslator } from '../i18n';
import { createStandIn, createStandInState, type StandInOperations } from '../standIn/standIn';
import { createSessionContext, type SessionContext } from './context';
import { applyWorkspaceSnapshot } from './snapshot';
import type { SessionState } from './store';
import { enterUnsavedWork } from './unsavedWork';

/** A session on the sample workspace, without React. `told` collects what the author was shown or asked. */
export function openTestSession(
  state: Partial<SessionState> = {},
  operations: StandInOperations = {},
  changes: Partial<SessionContext> = {},
) {
  const host = createStandInState();
  const told: string[] = [];
  const ctx = createSessionContext(
    createStandIn(host, operations),
    {
      t: createTranslator('en'),
      showToast: (message) => told.push(message),
      setLocale: () => {},
      setMode: () => {},
    },
    {
      async ask(question) {
        told.push(question);
        return true;
      },
      releaseNotesSince: () => [],
      restoreAuthorState: () => undefined,
      ...changes,
    },
  );
  applyWorkspaceSnapshot(ctx, host.snapshot, { workspaceReady: true, ...state });
  return { ctx, host, told, state: () => ctx.store.getState() };
}

/** An answer that the test gives when it is time. */
export function later<Answer>() {
  let answer: (value: Answer) => void = () => {};
  const promise = new Promise<Answer>((resolve) => {
    answer = resolve;
  });
  return { promise, answer };
}

/** The text of a document that stays unsaved whatever `autosave` does. Answers how to end it. */
export const holdText = (documentId: string, autosave: () => Promise<unknown> = async () => {}) =>
  enterUnsavedWork({
    hasOwnPace: true,
    isUnsaved: () => true,
    autosave,
    texts: () => [{ type: 'document', id: documentId, label: documentId }],
  });
