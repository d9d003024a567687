import { expect, test } from 'vitest';
import { captureRewriteSelection, validateRewriteReplacement } from './rewrite';

const asked = {
  activeDocumentId: 'a',
  originDocumentId: 'a',
  selection: { from: 3, to: 7 },
  originalText: 'tide',
  currentText: 'tide',
  documentSize: 20,
};

test.each([
  ['an untouched passage', {}, 'ok'],
  ['another document', { activeDocumentId: 'b', documentSize: 5 }, 'different-document'],
  ['a shortened document', { documentSize: 6, currentText: '' }, 'invalid-range'],
  ['an empty passage', { selection: { from: 3, to: 3 } }, 'invalid-range'],
  ['a fraction', { selection: { from: 3, to: 6.5 } }, 'invalid-range'],
  ['other words in its place', { currentText: 'ebb ' }, 'text-changed'],
])('a rewrite for %s', (_, change, outcome) => {
  const answer = validateRewriteReplacement({ ...asked, ...change });
  expect(answer.ok ? 'ok' : answer.reason).toBe(outcome);
});

test('only a selection with words in it is rewritten', () => {
  expect(captureRewriteSelection({ from: 1, to: 4, text: ' \n ' })).toBeNull();
  expect(captureRewriteSelection({ from: 1, to: 4, text: ' a ' })).toEqual({
    text: ' a ',
    selection: { from: 1, to: 4 },
  });
});
