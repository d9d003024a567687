import { expect, test } from 'vitest';
import { decode, encode, failureText, sentenceOfFailure } from './wire';

test('what JSON has no word for crosses unchanged', () => {
  const args = ['id', undefined, Number.NaN, null, { limit: Number.POSITIVE_INFINITY, absent: undefined }];
  expect(decode(encode([1, 'lorewick:activity:list', args]))).toStrictEqual([
    1,
    'lorewick:activity:list',
    ['id', undefined, Number.NaN, null, { limit: Number.POSITIVE_INFINITY }],
  ]);
  expect(() => encode([1, 'lorewick:activity:list', [() => 1]])).toThrow('Only plain data');
});

test("a failure keeps the platform's form and gives back the host's sentence", () => {
  const text = failureText('lorewick:media:rename', new Error('The image workspace has changed.'));
  expect(text).toBe(
    "Error invoking remote method 'lorewick:media:rename': Error: The image workspace has changed.",
  );
  expect(sentenceOfFailure(text)).toBe('The image workspace has changed.');
  expect(sentenceOfFailure("error invoking remote method 'a':  ERROR: ")).toBe('');
  expect(sentenceOfFailure("Error: EISDIR: illegal operation on a directory, rename '/a' -> '/b'")).toBe('');
  expect(sentenceOfFailure(failureText('lorewick:media:rename', new TypeError('x is not a function')))).toBe(
    '',
  );
  expect(sentenceOfFailure('Error: LOCATION_SCOPE_INVALID')).toBe('');
  expect(sentenceOfFailure('Error: Error: twice')).toBe('Error: twice');
});
