// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { mayReachBrowser, swallowBrowserKeys } from '../bridge/browserKeys';
import { isFindShortcut, isSearchShortcut } from './shortcuts';

/** Parses "Ctrl+Shift+φ(KeyF)": modifiers, the typed letter, and for other layouts the physical key. */
function pressed(keys: string) {
  const [, key = '', code = `Key${key.toUpperCase()}`] = /([^+(]+)(?:\((\w+)\))?$/.exec(keys) ?? [];
  const has = (name: string) => keys.includes(`${name}+`);
  return { key, code, ctrlKey: has('Ctrl'), metaKey: has('Cmd'), shiftKey: has('Shift'), altKey: has('Alt') };
}

test.each([
  ['Ctrl+f', 'linux', true],
  ['Ctrl+F', 'win32', true],
  ['Ctrl+φ(KeyF)', 'linux', true],
  ['Cmd+f', 'darwin', true],
  ['Ctrl+f', 'darwin', false],
  ['Ctrl+Cmd+f', 'darwin', false],
  ['Cmd+f', 'linux', false],
  ['Ctrl+Shift+F', 'linux', false],
  ['Ctrl+Alt+f', 'linux', false],
  // On a Dvorak layout, the letter decides, not the physical key.
  ['Ctrl+u(KeyF)', 'linux', false],
])('%s on %s finds in the view: %s', (keys, platform, expected) =>
  expect(isFindShortcut(pressed(keys), platform)).toBe(expected),
);

test.each([
  ['Ctrl+k', true],
  ['Cmd+T', true],
  ['Ctrl+Shift+K', true],
  ['Ctrl+κ(KeyK)', true],
  ['k', false],
  ['Ctrl+j', false],
])('%s searches the workspace: %s', (keys, expected) =>
  expect(isSearchShortcut(pressed(keys))).toBe(expected),
);

test.each([
  ['Ctrl+n', 'linux', false],
  ['Ctrl+ν(KeyN)', 'linux', false],
  ['Ctrl+Shift+C', 'linux', false],
  ['Shift+F5(F5)', 'linux', false],
  ['Shift+Escape(Escape)', 'linux', false],
  ['Alt+ArrowLeft(ArrowLeft)', 'linux', false],
  ['Cmd+t', 'darwin', false],
  ['Cmd+Alt+i', 'darwin', false],
  // The browser must get shortcuts for editing and for closing the window, and plain characters.
  ['Ctrl+ψ(KeyC)', 'linux', true],
  ['Ctrl+Shift+ArrowLeft(ArrowLeft)', 'linux', true],
  ['Ctrl+w', 'linux', true],
  ['Ctrl+Alt+e', 'win32', true],
  ['Shift+N', 'linux', true],
  ['Alt+ArrowLeft(ArrowLeft)', 'darwin', true],
  ['Ctrl+n', 'darwin', true],
  ['Ctrl+Cmd+ ', 'darwin', true],
])('%s on %s may reach the browser: %s', (keys, platform, expected) =>
  expect(mayReachBrowser(pressed(keys), platform === 'darwin')).toBe(expected),
);

test('a held shortcut writes nothing once Ctrl is released, but other keys do', () => {
  swallowBrowserKeys(false);
  const writes = (key: string, init: KeyboardEventInit = {}) =>
    window.dispatchEvent(
      new KeyboardEvent('keydown', { key, code: `Key${key.toUpperCase()}`, cancelable: true, ...init }),
    );
  writes('z', { ctrlKey: true });
  writes('z', { ctrlKey: true, repeat: true });
  expect(writes('z', { repeat: true })).toBe(false);
  expect(writes('Backspace', { code: 'Backspace', ctrlKey: true })).toBe(true);
  expect(writes('Backspace', { code: 'Backspace', repeat: true })).toBe(true);
  expect(writes('z')).toBe(true);
  expect(writes('z', { repeat: true })).toBe(true);
  for (const repeat of [false, true]) expect(writes('z', { code: '', repeat })).toBe(true); // on-screen keyboards
});
