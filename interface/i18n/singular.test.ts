/*
 * Checks that a noun becomes singular exactly when its number is 1, both within whole translated
 * texts and for nouns drawn apart from their number.
 */
import { expect, test } from 'vitest';
import { nounFor, takeSingulars } from './singular';
import { translate } from './translate';

// The text "1" counts like the number 1, while 21 keeps the plural although it ends in 1.
test.each([
  [0, '0 words'],
  [1, '1 word'],
  ['1', '1 word'],
  [21, '21 words'],
])('%j is shown as "%s"', (count, shown) => {
  expect(translate('en', 'editor.panel.words', { count })).toBe(shown);
});

test('only the noun after the number 1 changes', () => {
  // Only `count` is 1 here, so "words" after `{total}` stays plural, and "is" stays because it is
  // not a known noun.
  const isOne = (name: string) => name === 'count';
  expect(takeSingulars('{count} λέξεις, {total} words, {count} is', isOne)).toBe(
    '{count} λέξη, {total} words, {count} is',
  );
  expect([nounFor(1, 'days'), nounFor(2, 'days')]).toEqual(['day', 'days']);
  expect([nounFor(1, 'Characters'), nounFor(1, 'Τοποθεσίες')]).toEqual(['Character', 'Τοποθεσία']);
});
