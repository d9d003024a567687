/*
 * Checks what happens when the system can show no dialog: questions go to the window's page, and a
 * message without a page goes to `showAsPage`. The system's dialogs are mocked, and plain objects
 * play the page.
 */
import { expect, test, vi } from 'vitest';
import type { HostDialog } from '../../interface/bridge/shell';
import { chooseSavePath, type DialogPage, nativeDialogs } from './dialogs';

const { showAsPage } = vi.hoisted(() => ({ showAsPage: vi.fn() }));
vi.mock('./messagePage', () => ({ showAsPage }));
// Here `undefined` means that the system has no dialog, while null from `askPath` would mean that
// the author cancelled.
vi.mock('./systemDialogs', () => ({ askPath: async () => undefined, askMessage: async () => undefined }));

test('where the page itself asks for a path, no file is replaced unasked either', async () => {
  const taken = import.meta.filename;
  const typed = [taken, taken];
  const replace = [0, 1];
  // Only the question for a path carries a `path`; the other one asks whether to replace the file,
  // and gets Cancel first, then Replace.
  const ask = vi.fn(async ({ path }: HostDialog) =>
    path === undefined ? { button: replace.shift(), path: '' } : { button: 1, path: typed.shift() },
  );
  const page = { call: async () => true, showDialog: ask } as unknown as DialogPage;
  const options = { title: 'Save exported book', defaultPath: '/book.ts' };
  expect(
    await chooseSavePath(
      nativeDialogs(async () => page),
      options,
    ),
  ).toBe(taken);
  // Refusing leads back to the path question, and agreeing isn't followed by a second warning from
  // `chooseSavePath`.
  expect(ask.mock.calls.map(([{ path }]) => path !== undefined)).toEqual([true, false, true, false]);
});

test('a message without a window is shown elsewhere, but not while the application ends', async () => {
  const box = { title: 'The Lorewick', message: 'It is ready.', buttons: ['OK', 'Cancel'] };
  const print = vi.spyOn(console, 'error').mockImplementation(() => {});
  const closing = {
    alive: false,
    call: () => Promise.reject(new Error('It is gone.')),
  } as unknown as DialogPage;
  // The calls add up over the rows, so the one that shows a page comes last.
  for (const [isEnding, page, pages] of [
    [true, null, 0],
    [false, closing, 0],
    [false, null, 1],
  ] as const) {
    const dialogs = nativeDialogs(
      async () => page,
      () => isEnding,
    );
    expect(await dialogs.message({ ...box, kind: 'info', defaultButton: 0, cancelButton: 1 })).toBe(1);
    expect(showAsPage).toHaveBeenCalledTimes(pages);
  }
  print.mockRestore();
});
