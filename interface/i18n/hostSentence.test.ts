// @vitest-environment jsdom
import { afterEach, expect, test } from 'vitest';
import { hostSentence } from './hostSentence';
import { storeLocale } from './locale';

afterEach(() => localStorage.clear());

test("the host's English message is shown only if the interface is English", () => {
  const failure = new Error("Error invoking remote method 'a': Error: The disk is full.");
  expect(hostSentence(failure, 'Could not save.')).toBe('The disk is full.');
  expect(hostSentence(new Error(), 'Could not save.')).toBe('Could not save.');
  storeLocale('el');
  expect(hostSentence(failure, 'Δεν αποθηκεύτηκε.')).toBe('Δεν αποθηκεύτηκε.');
});
