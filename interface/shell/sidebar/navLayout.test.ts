import { describe, expect, test } from 'vitest';
import {
  createDefaultNavLayout,
  DEFAULT_NAV_LAYOUT_TEMPLATE,
  getCanonicalNavKeyOrder,
  hydrateNavLayout,
  layoutStructureSignature,
  moveNavItem,
  type NavLayout,
  type NavOrderMode,
  parseLayoutNodes,
  reconcileNavLayout,
  visibleNavLayout,
} from './navLayout';

const ALL = 'home manuscripts characters items worldbuilding timeline authors writing-stats notes research';
const allKeys = `${ALL} blog-posts newsletter-issues graph library reference-library media tags settings plugins activity`;
const keys = allKeys.split(' ');
const without = (...gone: string[]) => keys.filter((key) => !gone.includes(key));

/** Reads "a[b|c]|d", the form in which layouts are compared. */
function layout(signature: string): NavLayout {
  const tokens = signature.match(/[\w-]+|[[\]|]/g) ?? [];
  const read = (): NavLayout => {
    const nodes: NavLayout = [];
    for (let token = tokens.shift(); token && token !== ']'; token = tokens.shift()) {
      if (token === '[') nodes.at(-1)?.children.push(...read());
      else if (token !== '|') nodes.push({ key: token, children: [] });
    }
    return nodes;
  };
  return read();
}

const shown = (given: NavLayout, available: string[]) =>
  layoutStructureSignature(visibleNavLayout(given, available));

describe('the default arrangement', () => {
  test('is the template when every feature is on, and gives the order of all keys', () => {
    expect(createDefaultNavLayout(keys)).toEqual(DEFAULT_NAV_LAYOUT_TEMPLATE);
    expect(getCanonicalNavKeyOrder([...keys].reverse())).toEqual(keys);
  });

  test.each([
    [
      'puts the children of a missing entry in its place',
      without('library', 'manuscripts', 'characters', 'items', 'worldbuilding', 'timeline', 'authors'),
      'home|writing-stats|notes|research|blog-posts|newsletter-issues|graph|reference-library|media|tags|settings[plugins|activity]',
    ],
    [
      'puts unknown entries before the settings, in their order',
      ['home', 'zeta', 'settings', 'alpha'],
      'home|zeta|alpha|settings',
    ],
  ])('%s', (_, available, expected) => {
    expect(shown(createDefaultNavLayout(available), available)).toBe(expected);
  });
});

test.each<[string, string, string[], NavOrderMode | null, string]>([
  ['a new entry comes last', 'home|settings', ['home', 'settings', 'media'], 'custom', 'home|settings|media'],
  [
    'new tags join the library, even a hidden one',
    'notes[library]|home',
    ['home', 'notes', 'tags'],
    null,
    'notes[library[tags]]|home',
  ],
  [
    'the default order ignores a stored layout',
    'settings|home',
    ['home', 'settings'],
    'default',
    'home|settings',
  ],
])('a stored layout: %s', (_, stored, available, mode, expected) => {
  expect(layoutStructureSignature(hydrateNavLayout(layout(stored), available, mode))).toBe(expected);
});

test('a feature that is switched off and on again keeps its position', () => {
  const custom = layout('library[notes[tags]|media]|home');
  const off = reconcileNavLayout(custom, ['home', 'library', 'media', 'tags'], 'custom');
  expect(shown(off, ['home', 'library', 'media', 'tags'])).toBe('library[tags|media]|home');
  expect(shown(off, ['home', 'library', 'media', 'tags', 'notes'])).toBe('library[notes[tags]|media]|home');
});

test.each<[string, string, string, 'before' | 'after' | 'child', string]>([
  [
    'a node takes its children along',
    'settings',
    'home',
    'before',
    'settings[plugins]|home|library[media|tags]',
  ],
  [
    'after a parent means behind all of it',
    'home',
    'library',
    'after',
    'library[media|tags]|home|settings[plugins]',
  ],
  ['a leaf gets its first child', 'tags', 'home', 'child', 'home[tags]|library[media]|settings[plugins]'],
  [
    'into its own child is refused',
    'library',
    'media',
    'child',
    'home|library[media|tags]|settings[plugins]',
  ],
  ['beside itself is refused', 'home', 'home', 'after', 'home|library[media|tags]|settings[plugins]'],
  [
    'to an unknown entry is refused',
    'home',
    'nowhere',
    'after',
    'home|library[media|tags]|settings[plugins]',
  ],
])('a move: %s', (_, dragged, target, position, expected) => {
  const before = layout('home|library[media|tags]|settings[plugins]');
  const untouched = structuredClone(before);
  expect(layoutStructureSignature(moveNavItem(before, dragged, target, position))).toBe(expected);
  expect(before).toEqual(untouched);
});

test('invalid entries of a stored layout are dropped', () => {
  const stored = ['home', { key: 'notes' }, 5, null, { children: [] }, { key: 'library', children: 'tags' }];
  expect(layoutStructureSignature(parseLayoutNodes(stored) ?? [])).toBe('home|notes|library');
  expect(parseLayoutNodes({ key: 'home' })).toBeNull();
});
