// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { readPinnedEntities, togglePinnedCharacter } from './pins';

/**
 * Written out instead of imported, so that changing the key in `pins.ts`, which would lose stored
 * pins, fails these tests.
 */
const KEY = 'lorewick-story-bible-pins';

test.each([
  ['nothing', null, []],
  ['a broken text', '{', []],
  ['a list', '[]', []],
  ['what does not belong there', '{"p":{"characters":["a","a","",1],"locations":"x"}}', ['a']],
])('Pins are read from %s', (_, stored, characters) => {
  localStorage.clear();
  if (stored) localStorage.setItem(KEY, stored);
  expect(readPinnedEntities('p')).toEqual({ characters, locations: [] });
});

test('A pin goes to the end of its project’s list, and leaves other projects as they are', () => {
  localStorage.setItem(KEY, '{"other":{"kept":1},"p":{"characters":["a","b"],"locations":["l"]}}');
  // The first call unpins `a`, which leaves `b`; the second pins it again, now behind `b`.
  togglePinnedCharacter('p', 'a');
  expect(togglePinnedCharacter('p', 'a').characters).toEqual(['b', 'a']);
  // The other project's entry isn't valid pins, yet it must survive the write unchanged.
  expect(JSON.parse(localStorage.getItem(KEY) ?? '')).toEqual({
    other: { kept: 1 },
    p: { characters: ['b', 'a'], locations: ['l'] },
  });
});
