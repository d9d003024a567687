import { expect, test } from 'vitest';
import { defaultBookLayoutSettings, parseBookLayoutSettings } from './layoutSettings';

test.each([
  [null, {}],
  ['', {}],
  ['not JSON', {}],
  ['null', {}],
  ['[]', {}],
  ['7', {}],
  ['{"fontFamily":"Garamond","dropCap":"false","fullBleed":1}', { dropCap: true, fullBleed: true }],
  ['{"fontFamily":"literata","backgroundStyle":"classic","bookCovers":{}}', { fontFamily: 'literata' }],
])('a stored design reads as a whole one: %s', (stored, chosen) => {
  expect(parseBookLayoutSettings(stored)).toEqual({ ...defaultBookLayoutSettings, ...chosen });
});
