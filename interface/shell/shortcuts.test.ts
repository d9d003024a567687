import { expect, test } from 'vitest';
import { isFindShortcut, isSearchShortcut } from './shortcuts';

/** "Ctrl+Shift+φ(KeyF)": modifiers, the letter typed, and the key's place where the layout is another one. */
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
  ['Cmd+f', 'linux', false],
  ['Ctrl+Shift+F', 'linux', false],
  ['Ctrl+Alt+f', 'linux', false],
  // On a Dvorak layout the letter counts, not the place.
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
