// @vitest-environment jsdom
import { afterEach, expect, test } from 'vitest';
import { registerCharacterLeaveGuard } from './navigation/leaveSlots';
import { switchWorkspace } from './switchWorkspace';
import { openTestSession } from './testSession';

const OTHER = '/sample/Short stories';
let stopAsking = () => {};
afterEach(() => {
  stopAsking();
  delete window.__lorewickHasPendingSave;
});

test.each<[string, () => void, string[], string[]]>([
  [
    'an unsaved character is asked about first',
    () => (stopAsking = registerCharacterLeaveGuard(() => false)),
    [],
    [],
  ],
  [
    'text that cannot be saved keeps its workspace open',
    () => (window.__lorewickHasPendingSave = () => true),
    [],
    ['Could not save changes. Your draft is still in the editor.'],
  ],
  [
    'a workspace that cannot be opened leaves the open one',
    () => {},
    [OTHER],
    [expect.stringMatching(/^This workspace could not be opened\./)],
  ],
])('%s', async (_, arrange, requests, told) => {
  const asked: string[] = [];
  const session = openTestSession(
    {},
    {
      workspace: {
        switchDirectory(path) {
          asked.push(path);
          return Promise.reject(new Error('damaged'));
        },
      },
    },
  );
  const before = session.state().workspacePath;
  arrange();
  await switchWorkspace(session.ctx, OTHER);
  expect(asked).toEqual(requests);
  expect(session.told).toEqual(told);
  expect(session.state().workspacePath).toBe(before);
  expect(document.body.inert).toBeFalsy();
});
