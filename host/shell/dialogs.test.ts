import { expect, test, vi } from 'vitest';
import type { PageQuestion } from '../../interface/bridge/shell';
import { chooseSavePath, type DialogPage, nativeDialogs } from './dialogs';

vi.mock('./systemDialogs', () => ({ askPath: async () => undefined, askMessage: async () => undefined }));

test('where the page itself asks for a path, no file is replaced unasked either', async () => {
  const taken = import.meta.filename;
  const typed = [taken, taken];
  const replace = [0, 1];
  const ask = vi.fn(async ({ path }: PageQuestion) =>
    path === undefined ? { button: replace.shift(), path: '' } : { button: 1, path: typed.shift() },
  );
  const page = { call: async () => true, ask } as unknown as DialogPage;
  const options = { title: 'Save exported book', defaultPath: '/book.ts' };
  expect(
    await chooseSavePath(
      nativeDialogs(async () => page),
      options,
    ),
  ).toBe(taken);
  expect(ask.mock.calls.map(([{ path }]) => path !== undefined)).toEqual([true, false, true, false]);
});
