/*
 * Checks how texts are found and filled: the lookup of dotted keys, the fallback from a language
 * to English and then to the key itself, and the replacement of placeholders.
 */
import { expect, test } from 'vitest';
import type { AppLocale } from '../../shared/locales';
import { interpolate, loadLocale, translate } from './translate';

// Must end before the tests run: without the Greek catalogue, 'el' would fall back to English and
// "Αποθήκευση" would not be found.
await loadLocale('el');

// Each row must give the same result in every language. The row with "constructor" would show a
// property inherited from Object if the lookup didn't insist on own properties.
test.each([
  ['a name', 'common.appName', 'The Lorewick'],
  ['a key without a text', 'common.nothing', 'common.nothing'],
  ['a group of texts', 'common', 'common'],
  ['a key that goes on after a text', 'common.save.more', 'common.save.more'],
  ['a relationship the author named herself', 'labels.constructor.name', 'labels.constructor.name'],
  ['nothing', '', ''],
])('%s', (_, key, shown) => {
  expect(translate('en', key)).toBe(shown);
  expect(translate('el', key)).toBe(shown);
  expect(translate('fr' as AppLocale, key)).toBe(shown);
});

test("a text is in the interface's language, or else in English", () => {
  // 'fr' has no catalogue, so the cast lets the test reach the fallback to English.
  const save = (locale: string) => translate(locale as AppLocale, 'common.save');
  expect([save('en'), save('el'), save('fr')]).toEqual(['Save', 'Αποθήκευση', 'Save']);
});

// Zero must be inserted although it is falsy, whereas null leaves the placeholder. Filling happens
// in a single pass, so a title that itself contains "{count}" is left alone.
test.each([
  ['zero is a number', '{days}d ago', { days: 0 }, '0d ago'],
  ['null fills nothing', 'Search {items}…', { items: null }, 'Search {items}…'],
  ['capitals count', '{Title}', { title: 'Ink' }, '{Title}'],
  ['a title is not filled again', '{title} {count}', { title: '{count}', count: 2 }, '{count} 2'],
  ['a title may hold "$&"', '“{title}”', { title: 'Cash $& Carry' }, '“Cash $& Carry”'],
  ['inherited names fill nothing', '{constructor}', {}, '{constructor}'],
])('%s', (_, template, params, filled) => {
  expect(interpolate(template, params)).toBe(filled);
});
