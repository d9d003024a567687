// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStandIn, createStandInState, type StandInOperations } from '../standIn/standIn';
import { button, click, drawPage } from '../standIn/testPage';
import { App } from './App';

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

const shown = () => document.body.textContent ?? '';
async function start(state = createStandInState(), operations: StandInOperations = {}) {
  Object.assign(window, { lorewick: createStandIn(state, operations) });
  await drawPage(<App />);
}

test('a library that cannot be opened leads to recovery, and from there back to the frame', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { snapshot } = createStandInState();
  const candidate = { path: '/found', label: 'Found library', state: 'nonempty', backups: [] };
  await start(createStandInState(), {
    documents: { getInitialDocument: () => Promise.reject(new Error('damaged')) },
    recovery: {
      getStatus: async () => ({ candidates: [candidate], backupCount: 0 }) as never,
      openWorkspace: async () => ({ ok: true, snapshot }),
    },
  });
  expect(shown()).toContain('The Lorewick could not start');
  await click(button('Found libraryReady to open'));
  expect(shown()).not.toContain('could not start');
  expect(shown()).toContain('Characters');
});

test('the sidebar leads to a section, and Back to where one was', async () => {
  await start();
  const current = () => document.querySelector('nav [aria-current]')?.textContent;
  await click(button('Notes'));
  expect(current()).toBe('Notes');
  await click(button('Go back'));
  expect(current()).toBe('Home');
});
