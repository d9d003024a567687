// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { sampleDocuments } from '../standIn/sample';
import { readWritingDestination, rememberWritingDestination } from './writingDestination';

beforeEach(() => localStorage.clear());

const documents = sampleDocuments();
const read = (held = documents) => readWritingDestination(localStorage, '/w', 'varnmoor', held);

test.each([
  ['a chapter', 'low-water-2', { bookId: 'low-water', documentId: 'low-water-2' }],
  ["a book's note", 'tides', { bookId: 'low-water', documentId: 'tides' }],
  ['a post, which is in no book', 'ferries', null],
  ['a chapter of another project', 'clock-1', null],
])('the way back to %s', (_, id, expected) => {
  rememberWritingDestination(localStorage, '/w', 'varnmoor', documents, id);
  expect(read()).toEqual(expected);
});

test('the way back to a deleted chapter leads to the first one, and to a deleted book nowhere', () => {
  rememberWritingDestination(localStorage, '/w', 'varnmoor', documents, 'low-water-2');
  const without = (gone: string) => documents.filter(({ id }) => id !== gone);
  expect(read(without('low-water-2'))?.documentId).toBe('low-water-1');
  expect(read(without('low-water'))).toBeNull();
});
