import { createTranslator } from '../i18n';
import { createStandIn, createStandInState, type StandInOperations } from '../standIn/standIn';
import { createSessionContext, type SessionContext } from './context';
import { applyWorkspaceSnapshot } from './snapshot';
import type { SessionState } from './store';
import { registerAutosave } from './unsavedWork';

/** A session on the sample workspace, without React. `told` collects the texts of all toasts and questions. */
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

/** A promise that the test resolves with `answer`. */
export function later<Answer>() {
  let answer: (value: Answer) => void = () => {};
  const promise = new Promise<Answer>((resolve) => {
    answer = resolve;
  });
  return { promise, answer };
}

/** Registers a document text that stays unsaved whatever `autosave` does. Returns how to unregister it. */
export const holdText = (documentId: string, autosave: () => Promise<unknown> = async () => {}) =>
  registerAutosave({
    hasOwnDebounce: true,
    isUnsaved: () => true,
    autosave,
    texts: () => [{ type: 'document', id: documentId, label: documentId }],
  });
