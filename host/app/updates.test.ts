import { expect, test, vi } from 'vitest';
import type { ShellWindow } from '../shell';
import { appState } from './appState';
import { finish } from './quit';
import { install } from './updates';

vi.mock('./quit', () => ({ finish: vi.fn(async () => {}) }));

test('an installer starts when nothing more can be typed and all is saved; one that cannot start gives the text back', async () => {
  const steps: unknown[] = [];
  const call = async (hook: string, args: unknown[]) => void steps.push([hook, ...args]);
  const refusesClose = vi.fn(async () => false);
  const window = { alive: true, call, refusesClose } as unknown as ShellWindow;
  vi.spyOn(appState.shell, 'windows').mockReturnValue([window]);
  const runInstaller = vi.spyOn(appState.shell, 'runInstaller');
  const before = [
    ['__lorewickTakeInput', false],
    ['__lorewickFlushPendingSave'],
    ['__lorewickHasPendingSave'],
    'setup.exe',
  ];

  runInstaller.mockImplementationOnce(async (path) => {
    steps.push(path);
    throw new Error('The virus scanner refuses it.');
  });
  await expect(install('setup.exe')).rejects.toThrow('virus scanner');
  expect(steps.splice(0)).toEqual([...before, ['__lorewickTakeInput', true]]);
  refusesClose.mockResolvedValueOnce(true); // as if a form were unsaved
  await expect(install('setup.exe')).rejects.toThrow('Writing is still waiting to be saved.');
  expect(runInstaller).toHaveBeenCalledOnce();
  expect(finish).not.toHaveBeenCalled();

  steps.length = 0;
  runInstaller.mockImplementationOnce(async (path) => void steps.push(path));
  await install('setup.exe');
  expect(steps).toEqual(before);
  expect(finish).toHaveBeenCalledOnce();
});
