// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { MANUSCRIPT_KINDS } from '../../../shared/books/manuscriptKinds';
import { createTranslator } from '../../i18n';
import { getLocalizedManuscriptKindLabel, getLocalizedManuscriptKinds } from './kindLabels';
import * as kinds from './kindStore';

const t = createTranslator('en');
const builtIns = MANUSCRIPT_KINDS.map(({ id }) => id);
// The store keeps its data in `localStorage`, which would otherwise carry over to the next test.
beforeEach(() => localStorage.clear());

test('one kind always stays selectable', () => {
  // Hides all but the first kind, 'novel'. Each call returns the ids hidden so far.
  for (const id of builtIns.slice(1)) expect(kinds.hideBuiltInManuscriptKind('a', id)).toContain(id);
  expect(kinds.hideBuiltInManuscriptKind('a', 'novel')).toBeNull();

  kinds.upsertCustomManuscriptKind('a', { id: 'custom:saga', label: ' Saga ', description: '' });
  // With a custom kind to choose, the last built-in one may go too, which makes all six hidden.
  expect(kinds.hideBuiltInManuscriptKind('a', 'novel')).toHaveLength(6);
  expect(kinds.getDefaultSelectableBookManuscriptKind('a')).toBe('custom:saga');
  // What is hidden belongs to one workspace, so another still has its first built-in kind as the
  // default.
  expect(kinds.getDefaultSelectableBookManuscriptKind('another workspace')).toBe('novel');
});

test('a book keeps showing its kind after the author hid or deleted it', () => {
  kinds.upsertCustomManuscriptKind('a', { id: 'custom:saga', label: 'Saga', description: '' });
  kinds.hideBuiltInManuscriptKind('a', 'memoir');
  const offered = (ensureIds: string[]) =>
    getLocalizedManuscriptKinds(t, { databasePath: 'a', ensureIds }).map(({ label }) => label);
  expect(offered([])).toEqual(['Novel', 'Series', 'Kids', 'Guidebook', 'Short fiction', 'Saga']);
  // 'memoir' is still hidden, and is offered only because its id is passed in `ensureIds`.
  expect(offered(['memoir'])).toContain('Memoir');
  expect(getLocalizedManuscriptKindLabel('custom:saga', t, 'a')).toBe('Saga');
  kinds.deleteCustomManuscriptKind('a', 'custom:saga');
  expect(getLocalizedManuscriptKindLabel('custom:saga', t, 'a')).toBe('Book');
});

// Unusable data gives an empty list instead of an error, so a damaged entry can't stop the
// interface from reading the kinds.
test.each([
  ['no list', '{"id":"custom:a"}', []],
  ['no JSON', 'novel', []],
  [
    'a bare prefix, a built-in id, a blank label',
    '[{"id":"custom:","label":"A"},{"id":"novel","label":"A"},{"id":"custom:a","label":" "},null]',
    [],
  ],
  [
    'blanks and no description',
    '[{"id":"custom:a","label":" A "}]',
    [{ id: 'custom:a', label: 'A', description: '' }],
  ],
])('reads what is stored: %s', (_, stored, expected) => {
  // The key ends in 'default', which is where a blank workspace path such as ' ' leads.
  localStorage.setItem('lorewick.customManuscriptKinds.v1:default', stored);
  expect(kinds.readCustomManuscriptKinds(' ')).toEqual(expected);
});
