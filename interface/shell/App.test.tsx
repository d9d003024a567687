// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStandIn, createStandInState, type StandInOperations } from '../standIn/standIn';
import { button, click, drawPage } from '../standIn/testPage';
import { App } from './App';

beforeEach(() => localStorage.clear());
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const shown = () => document.body.textContent ?? '';
async function start(state = createStandInState(), operations: StandInOperations = {}) {
  Object.assign(window, { lorewick: createStandIn(state, operations) });
  await drawPage(<App />);
}

test('a library that cannot be opened shows the recovery page, and then the workspace', async () => {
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

test('the sidebar opens a section, and Back returns to the previous one', async () => {
  await start();
  const current = () => document.querySelector('nav [aria-current]')?.textContent;
  await click(button('Notes'));
  expect(current()).toBe('Notes');
  await click(button('Go back'));
  expect(current()).toBe('Home');
  await click(button('Go forward'));
  expect(current()).toBe('Notes');
});

test('a toast announces a theme as soon as it is unlocked', async () => {
  const places: unknown[] = [];
  const one = async () => [{ id: 'one' }] as never;
  await start(createStandInState(), {
    characters: { list: one },
    timeline: { list: one },
    locations: { list: async () => places as never },
  });
  vi.useFakeTimers();
  /** Waits for a toast. Achievements are shown one at a time, so others may come before it. */
  const hears = async (text: string) => {
    for (let turn = 0; turn < 20 && !shown().includes(text); turn++)
      await act(() => vi.advanceTimersByTimeAsync(2000));
    return shown().includes(text);
  };
  expect(await hears('theme unlocked')).toBe(false);
  places.push({ id: 'harbour' });
  window.dispatchEvent(new Event('focus'));
  expect(await hears('Ravudedu theme unlocked!')).toBe(true);
});
