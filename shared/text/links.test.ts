/*
 * Checks which typed link addresses are completed, rewritten or refused with null.
 */
import { expect, test } from 'vitest';
import { normalizeEditorLinkHref } from './links';

test.each([
  ['lorewick.example', 'https://lorewick.example/'],
  ['  HTTP://Lorewick.Example/Map  ', 'http://lorewick.example/Map'],
  ['mailto:anna@example.com', 'mailto:anna@example.com'],
  ['anna@example.com', 'https://anna@example.com/'],
  ['mailto:anna', null],
  ['javascript:alert(1)', null],
  ['ftp://example.com', null],
  ['localhost:8080', null], // "localhost:" counts as a URL scheme
  ['https://', null],
  [' \n ', null],
])('the link address %j is stored as %j', (typed, stored) => {
  expect(normalizeEditorLinkHref(typed)).toBe(stored);
});
