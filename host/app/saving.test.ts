import { expect, test } from 'vitest';
import type { ShellWindow } from '../shell';
import { saveTypedText } from './saving';

test.each<[string, boolean, (() => unknown) | 'no response']>([
  ['is saved', true, () => false],
  ['could not be saved', false, () => true],
  ['may be unsaved, as the page no longer responds', false, 'no response'],
])('text that %s', async (_, isSaved, hasPendingSave) => {
  const call = async (hook: string) => {
    if (hook !== '__lorewickHasPendingSave') return; // `__lorewickFlushPendingSave` resolves even if saving fails
    if (hasPendingSave === 'no response') throw new Error('The page did not answer.');
    return hasPendingSave();
  };
  expect(await saveTypedText({ alive: true, call } as unknown as ShellWindow)).toBe(isSaved);
});
