/*
 * Checks that stored kinds and locales are accepted only when they match exactly, and that unknown
 * values read as null.
 */
import { expect, test } from 'vitest';
import { isAppLocale } from '../locales';
import { isBuiltInBookManuscriptKind, parseArticleKind, parseManuscriptKind } from './manuscriptKinds';

// "custom:" fails because nothing follows the prefix; a leading space or a capital letter is
// enough to fail as well.
test.each([
  ['novel', 'novel'],
  ['newsletter', 'newsletter'],
  ['custom:x', 'custom:x'],
  ['custom:', null],
  [' novel', null],
  ['Novel', null],
  ['', null],
  [undefined, null],
])('a stored book kind %j reads as %j', (stored, kind) => expect(parseManuscriptKind(stored)).toBe(kind));

test('a newsletter is no kind of book, and articles have kinds of their own', () => {
  expect(isBuiltInBookManuscriptKind('newsletter')).toBe(false);
  expect(['blog', 'newsletter', 'Blog', null].map(parseArticleKind)).toEqual([
    'blog',
    'newsletter',
    null,
    null,
  ]);
  expect(['en', 'el', 'EN', 'el-GR'].map(isAppLocale)).toEqual([true, true, false, false]);
});
