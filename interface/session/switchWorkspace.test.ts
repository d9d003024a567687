// @vitest-environment jsdom
import { afterEach, expect, test } from 'vitest';
import { tellNotSaved } from './navigation/notSaved';
import { switchWorkspace } from './switchWorkspace';
import { holdText, openTestSession } from './testSession';
import { onNotSaved, registerForm } from './unsavedWork';

const OTHER = '/sample/Short stories';
let stopAsking = () => {};
afterEach(() => {
  stopAsking();
});

test.each<[string, () => void, string[], string[]]>([
  [
    'an unsaved character is asked about first',
    () => (stopAsking = registerForm({ isUnsaved: () => true, mayLeave: () => false })),
    [],
    [],
  ],
  [
    'text that cannot be saved keeps its workspace open',
    () => (stopAsking = holdText('Tides')),
    [],
    ['“Tides” could not be saved.'],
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
  onNotSaved((texts) => tellNotSaved(session.ctx, texts));
  const before = session.state().workspacePath;
  arrange();
  await switchWorkspace(session.ctx, OTHER);
  expect(asked).toEqual(requests);
  expect(session.told).toEqual(told);
  expect(session.state().workspacePath).toBe(before);
  expect(document.body.inert).toBeFalsy();
});

test('while a text is still being saved, the author can go on writing', async () => {
  stopAsking = holdText('Tides', () => new Promise(() => {}));
  void switchWorkspace(openTestSession().ctx, OTHER);
  await new Promise((resolve) => setTimeout(resolve));
  expect(document.body.inert).toBeFalsy();
});
