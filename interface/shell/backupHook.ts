/**
 * The host asks before every backup: text still unsaved is written first, and nothing changes until the copy is made.
 * It reads the reason of a refusal from the error's text.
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
  /** The key need not be the open workspace's: an update backs up every library in turn. */
  capture(requestId: string, databasePath: string, projectIds: string[]): NativeAuthorState;
  confirm(requestId: string): boolean;
  release(requestId: string): void;
}

declare global {
  interface Window {
    __lorewickNativeBackup?: NativeBackupHook;
  }
}

/** Each workspace gets a hook of its own: a request to the one before ends with it. Answers how to remove the hook. */
export function installBackupHook(ctx: SessionContext): () => void {
  const page = createPageHold();
  let installed: { databasePath: string | null; workspaceReady: boolean; remove(): void } | null = null;
  const follow = () => {
    const { databasePath, workspaceReady } = ctx.store.getState();
    if (installed?.databasePath === databasePath && installed.workspaceReady === workspaceReady) return;
    installed?.remove();
    installed = { databasePath, workspaceReady, remove: install(ctx, page) };
  };
  follow();
  const unsubscribe = ctx.store.subscribe(follow);
  return () => {
    unsubscribe();
    installed?.remove();
    page.end();
  };
}

function install({ store, work }: SessionContext, page: PageHold): () => void {
  const isHeld = (requestId: string) => work.nativeBackupRequestId === requestId;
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
      const isLeft = await mayLeaveNow();
      if (!isHeld(requestId)) throw new Error('Backup preparation expired.');
      if (!isLeft) {
        work.nativeBackupRequestId = null;
        throw notReady();
      }
      page.hold();
      await work.refreshChain;
      if (!isHeld(requestId)) throw new Error('Backup preparation expired.');
      const isSaved = await saveEverything();
      if (!isHeld(requestId) || !isSaved) throw new Error('Writing is still waiting to be saved.');
      return { ok: true, requestId, databasePath };
    },
    capture(requestId, databasePath, projectIds) {
      if (!isHeld(requestId)) throw new Error('Backup preparation expired.');
      return captureNativeAuthorState(databasePath, projectIds);
    },
    confirm: (requestId) => isHeld(requestId) && !hasUnsavedText(),
    release(requestId) {
      if (!isHeld(requestId)) return;
      work.nativeBackupRequestId = null;
      withdrawQuestion(); // the host has waited long enough: what is given up now would be lost for nothing
      page.release();
    },
  };
  window.__lorewickNativeBackup = hook;
  return () => {
    if (work.nativeBackupRequestId !== null) hook.release(work.nativeBackupRequestId);
    if (window.__lorewickNativeBackup === hook) delete window.__lorewickNativeBackup;
  };
}

type PageHold = ReturnType<typeof createPageHold>;

/** Keeps every input from the page: popups stand beside the root element, and shortcuts listen on the window. */
function createPageHold() {
  let isHolding = false;
  let wasInert = false;
  let focused: Element | null = null;
  const swallow = (event: Event) => {
    if (!isHolding) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  // Listening from the start puts it before the shortcuts of the views.
  window.addEventListener('keydown', swallow, true);
  return {
    hold() {
      isHolding = true;
      wasInert = document.body.inert;
      focused = document.activeElement;
      document.body.inert = true;
    },
    release() {
      if (!isHolding) return;
      isHolding = false;
      document.body.inert = wasInert;
      giveFocus(focused);
    },
    end: () => window.removeEventListener('keydown', swallow, true),
  };
}
