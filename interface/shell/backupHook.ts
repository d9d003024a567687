/**
 * The host calls this hook before a backup: it saves everything unsaved, and blocks input until the host calls
 * `release`, also after an error. The host knows the errors by their messages (`host/safety/handshake.ts`).
 */
import type { NativeAuthorState } from '../../shared/records';
import type { SessionContext } from '../session/context';
import { mayLeaveNow, withdrawQuestion } from '../session/questions';
import { hasUnsavedText, saveEverything } from '../session/unsavedWork';
import { captureNativeAuthorState } from '../settings/nativeAuthorState';
import { giveFocus } from '../ui/giveFocus';

export interface NativeBackupHook {
  prepare(
    requestId: string,
    databasePath: string,
  ): Promise<{ ok: true; requestId: string; databasePath: string }>;
  /** The author's settings for a library. It needn't be the open one: before an update, all libraries are backed up. */
  capture(requestId: string, databasePath: string, projectIds: string[]): NativeAuthorState;
  confirm(requestId: string): boolean;
  release(requestId: string): void;
}

declare global {
  interface Window {
    __lorewickNativeBackup?: NativeBackupHook;
  }
}

/** Installs a new hook for each workspace, and ends requests to the previous one. Returns a function to remove it. */
export function installBackupHook(ctx: SessionContext): () => void {
  const input = createInputBlocker();
  let installed: { databasePath: string | null; workspaceReady: boolean; remove(): void } | null = null;
  const follow = () => {
    const { databasePath, workspaceReady } = ctx.store.getState();
    if (installed?.databasePath === databasePath && installed.workspaceReady === workspaceReady) return;
    installed?.remove();
    installed = { databasePath, workspaceReady, remove: install(ctx, input) };
  };
  follow();
  const unsubscribe = ctx.store.subscribe(follow);
  return () => {
    unsubscribe();
    installed?.remove();
    input.remove();
  };
}

function install({ store, work }: SessionContext, input: InputBlocker): () => void {
  const isCurrent = (requestId: string) => work.nativeBackupRequestId === requestId;
  const isReady = (databasePath: string) => {
    const open = store.getState();
    return (
      work.nativeBackupRequestId === null &&
      open.workspaceReady &&
      databasePath === open.databasePath &&
      !document.querySelector('[role="dialog"]')
    );
  };
  const notReady = () => new Error('Save open edits before preparing a backup.');

  const hook: NativeBackupHook = {
    async prepare(requestId, databasePath) {
      if (!isReady(databasePath)) throw notReady();
      work.nativeBackupRequestId = requestId;
      const mayContinue = await mayLeaveNow();
      if (!isCurrent(requestId)) throw new Error('Backup preparation expired.');
      if (!mayContinue) {
        work.nativeBackupRequestId = null;
        throw notReady();
      }
      input.block();
      await work.refreshChain;
      if (!isCurrent(requestId)) throw new Error('Backup preparation expired.');
      const isSaved = await saveEverything();
      if (!isCurrent(requestId) || !isSaved) throw new Error('Writing is still waiting to be saved.');
      return { ok: true, requestId, databasePath };
    },
    capture(requestId, databasePath, projectIds) {
      if (!isCurrent(requestId)) throw new Error('Backup preparation expired.');
      return captureNativeAuthorState(databasePath, projectIds);
    },
    confirm: (requestId) => isCurrent(requestId) && !hasUnsavedText(),
    release(requestId) {
      if (!isCurrent(requestId)) return;
      work.nativeBackupRequestId = null;
      withdrawQuestion(); // closes the question whether to discard unsaved changes: the backup no longer needs it
      input.unblock();
    },
  };
  window.__lorewickNativeBackup = hook;
  return () => {
    if (work.nativeBackupRequestId !== null) hook.release(work.nativeBackupRequestId);
    if (window.__lorewickNativeBackup === hook) delete window.__lorewickNativeBackup;
  };
}

type InputBlocker = ReturnType<typeof createInputBlocker>;

/** Blocks the whole body, because popups are outside the root element, and keys, because shortcuts need no focus. */
function createInputBlocker() {
  let isBlocked = false;
  let wasInert = false;
  let focused: Element | null = null;
  const swallow = (event: Event) => {
    if (!isBlocked) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  // Registered before the listeners of shortcuts, because it can only stop events from reaching later listeners.
  window.addEventListener('keydown', swallow, true);
  return {
    block() {
      isBlocked = true;
      wasInert = document.body.inert;
      focused = document.activeElement;
      document.body.inert = true;
    },
    unblock() {
      if (!isBlocked) return;
      isBlocked = false;
      document.body.inert = wasInert;
      giveFocus(focused);
    },
    remove: () => window.removeEventListener('keydown', swallow, true),
  };
}
