import { expect, test, vi } from 'vitest';
import type { ShellWindow } from '../shell';
import { appState } from './appState';
import {
  installWaitingUpdate,
  isInstallDueOnQuit,
  isPreparingUpdate,
  requestUpdateInstall,
  setUpdateInstaller,
} from './updateInstall';

test('an update that cannot be installed on quit keeps the application once, and not the next time', async () => {
  Object.assign(appState, { workspaceManager: {} });
  const window = { send: vi.fn() } as unknown as ShellWindow;
  const prepareAndInstallUpdate = vi.fn(async () => ({ ok: false as const, error: 'The disk is full.' }));
  setUpdateInstaller({ shouldInstallUpdateOnQuit: () => true, prepareAndInstallUpdate });

  const quit = installWaitingUpdate(window);
  const asked = requestUpdateInstall(window);
  expect(isPreparingUpdate()).toBe(true);
  expect(await quit).toBe(true);
  expect(await asked).toMatchObject({ error: 'The disk is full.' });
  expect(prepareAndInstallUpdate).toHaveBeenCalledOnce();
  expect(window.send).toHaveBeenCalledWith('lorewick:app:update-install-failed', 'The disk is full.');

  expect(isInstallDueOnQuit()).toBe(false);
  expect(await installWaitingUpdate(window)).toBe(false);
});
