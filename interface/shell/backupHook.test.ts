// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WorkspaceSnapshot } from '../../shared/records';
import { askToDiscard } from '../session/questions';
import { refreshWorkspaceData } from '../session/refresh';
import { holdText, later, openTestSession } from '../session/testSession';
import { registerAutosave, registerForm } from '../session/unsavedWork';
import { installBackupHook, type NativeBackupHook } from './backupHook';

let session: ReturnType<typeof openTestSession>;
let remove: () => void;
let endText = () => {};
const hook = () => window.__lorewickNativeBackup as NativeBackupHook;
const key = () => session.state().databasePath as string;
const NOT_READY = 'Save open edits before preparing a backup.';

beforeEach(() => {
  document.body.innerHTML = '<input>';
  document.body.inert = false;
  session = openTestSession();
  remove = installBackupHook(session.ctx);
});
afterEach(() => {
  remove();
  endText();
});

test('before a backup everything is saved, and input is blocked until it is made', async () => {
  const steps: string[] = [];
  let isUnsaved = true;
  endText = registerAutosave({
    isUnsaved: () => isUnsaved,
    async autosave() {
      steps.push(`saved, inert ${document.body.inert}`);
      isUnsaved = false;
    },
  });
  expect(await hook().prepare('a', key())).toEqual({ ok: true, requestId: 'a', databasePath: key() });
  expect(steps).toEqual(['saved, inert true']);

  await expect(hook().prepare('b', key())).rejects.toThrow(NOT_READY);
  hook().release('b');
  expect(hook().capture('a', '/another/lorewick.db', []).journey).toBeNull();
  expect(hook().confirm('a')).toBe(true);
  hook().release('a');
  expect(document.body.inert).toBe(false);
  expect(() => hook().capture('a', key(), [])).toThrow('Backup preparation expired.');
});

test.each<[string, () => unknown]>([
  ['a dialog is open', () => document.body.insertAdjacentHTML('beforeend', '<div role="dialog">')],
  ['a character is unsaved', () => registerForm({ isUnsaved: () => true, mayLeave: () => false })],
  ['the first load has not ended', () => session.ctx.store.setState({ workspaceReady: false })],
])('a backup is refused and changes nothing while %s', async (_, arrange) => {
  const undo = arrange();
  await expect(hook().prepare('a', key())).rejects.toThrow(NOT_READY);
  expect(document.body.inert).toBe(false);
  if (typeof undo === 'function') undo();
});

test('the question about unsaved changes closes when the host no longer waits for the backup', async () => {
  const discard = vi.fn();
  const leave = registerForm({
    isUnsaved: () => true,
    mayLeave: (resume) => askToDiscard('Discard?', discard, resume),
  });
  const prepared = hook().prepare('a', key());
  hook().release('a');
  await expect(prepared).rejects.toThrow('Backup preparation expired.');
  leave();
  expect([discard.mock.calls.length, document.body.inert]).toEqual([0, false]);
  await hook().prepare('b', key());
});

test('text that cannot be saved stops the backup', async () => {
  endText = holdText('Tides');
  await expect(hook().prepare('a', key())).rejects.toThrow('Writing is still waiting to be saved.');
  expect(document.body.inert).toBe(true);
  hook().release('a');
  expect(document.body.inert).toBe(false);
});

test('a backup waits for a running refresh, and opening another workspace cancels it', async () => {
  remove();
  const answer = later<WorkspaceSnapshot>();
  session = openTestSession({}, { documents: { getInitialDocument: () => answer.promise } });
  remove = installBackupHook(session.ctx);
  void refreshWorkspaceData(session.ctx);
  const prepared = hook().prepare('a', key());
  session.ctx.store.setState({ databasePath: '/another/lorewick.db' });
  answer.answer(session.host.snapshot);
  await expect(prepared).rejects.toThrow('Backup preparation expired.');
  expect(document.body.inert).toBe(false);
  expect(hook().confirm('a')).toBe(false);
});
