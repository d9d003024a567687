// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { applyNativeAuthorState, captureNativeAuthorState } from './nativeAuthorState';
import { restorePortablePreferences } from './portable/preferences';

const KEY = '/library/lorewick.db';
const FIELDS = 'lorewick-story-bible-custom-field-defs';
const KINDS = `lorewick.customManuscriptKinds.v1:${KEY}`;
const JOURNEY = `lorewick.author-journey:${KEY}`;

const field = (id: string) => [{ id, label: id, appliesTo: 'both' }];
const saga = { id: 'custom:saga', label: 'Saga', description: '' };
const read = (key: string) => JSON.parse(localStorage.getItem(key) ?? 'null');
const store = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value));

beforeEach(() => {
  localStorage.clear();
  store(FIELDS, { mine: field('eyes'), elsewhere: field('voice') });
  store(KINDS, [saga]);
  store(JOURNEY, { xp: 40 });
});

test('a restore applies the settings of its backup, and leaves other workspaces alone', () => {
  const state = captureNativeAuthorState(KEY, ['mine', 'new']);
  expect(Object.keys(state.preferences.fields)).toEqual(['mine']);

  store(FIELDS, { mine: field('hair'), new: field('hat'), elsewhere: field('song') });
  store(KINDS, []);
  store(JOURNEY, { xp: 99 });
  const changed = vi.fn();
  window.addEventListener('lorewick:author-journey-changed', changed);
  applyNativeAuthorState(KEY, { restoreId: 'first', state }, ['mine', 'new']);
  expect(read(FIELDS)).toEqual({ mine: field('eyes'), elsewhere: field('song') });
  expect(read(KINDS)).toEqual([saga]);
  expect(read(JOURNEY)).toEqual({ xp: 40 });

  // The host sends restored settings again and again: they must not overwrite what the author has changed since.
  store(JOURNEY, { xp: 50 });
  applyNativeAuthorState(KEY, { restoreId: 'first', state }, ['mine', 'new']);
  expect(read(JOURNEY)).toEqual({ xp: 50 });
  expect(changed).toHaveBeenCalledTimes(1);
  applyNativeAuthorState(KEY, { restoreId: 'second', state: { ...state, journey: null } }, ['mine', 'new']);
  expect(read(JOURNEY)).toBeNull();
});

test('a library that was moved keeps settings that were changed since its last restore', () => {
  const state = captureNativeAuthorState(KEY, ['mine']);
  applyNativeAuthorState(KEY, { restoreId: 'last year', state }, ['mine']);
  store(FIELDS, { mine: field('hair') });
  applyNativeAuthorState('/moved/lorewick.db', { restoreId: 'last year', state }, null);
  expect(read(FIELDS)).toEqual({ mine: field('hair') });
});

test('a damaged writing history does not prevent a backup, nor do damaged preferences prevent a restore', () => {
  localStorage.setItem(JOURNEY, '{"xp":');
  const state = captureNativeAuthorState(KEY, ['mine']);
  expect(state.journey).toBeNull();
  localStorage.setItem(FIELDS, '{"mine":');
  applyNativeAuthorState(KEY, { restoreId: 'first', state }, ['mine']);
  expect(read(FIELDS)).toEqual({ mine: field('eyes') });
});

test('damaged preferences make a backup fail, instead of being left out', () => {
  localStorage.setItem(FIELDS, '{"mine":');
  expect(() => captureNativeAuthorState(KEY, ['mine'])).toThrow('Author preferences could not be read.');
});

test('a portable copy only sets preferences that are not set yet', () => {
  const preferences = {
    fields: { mine: field('hair'), new: field('hat') },
    pins: {},
    kinds: [],
    hiddenKinds: ['poetry'],
  };
  restorePortablePreferences(KEY, preferences as never);
  expect(read(FIELDS)).toEqual({ mine: field('eyes'), new: field('hat'), elsewhere: field('voice') });
  expect(read(KINDS)).toEqual([saga]);
  expect(read(`lorewick.hiddenBuiltInManuscriptKinds.v1:${KEY}`)).toEqual(['poetry']);
});
