// @vitest-environment jsdom
import { act } from 'react';
import { expect, test } from 'vitest';
import type { LibraryNotice } from '../../../shared/records';
import { drawPage } from '../../standIn/testPage';
import { useLibraryNotices } from './useLibraryNotices';

test('what happened to the file is told until the author closes it, also what was before there was a page', async () => {
  let waiting: LibraryNotice[] = [{ kind: 'not-writable', path: '/books/lorewick.db' }];
  let tell = () => {};
  const workspace = {
    listNotices: async () => waiting,
    forgetNotice: async (closed: LibraryNotice) => {
      waiting = waiting.filter((notice) => notice !== closed);
    },
    onNotice: (callback: () => void) => {
      tell = callback;
      return () => {};
    },
  };
  Object.assign(window, { lorewick: { workspace } });
  function View() {
    useLibraryNotices();
    return null;
  }
  await drawPage(<View />);
  waiting = [...waiting, { kind: 'changed-elsewhere', path: '/books/backups/changed-elsewhere-1.db' }];
  await act(async () => tell());
  const shown = [...document.querySelectorAll('[role="status"]')].map(({ textContent }) => textContent);
  expect(shown).toEqual([
    expect.stringContaining('full or write-protected'),
    expect.stringContaining('/books/backups/changed-elsewhere-1.db'),
  ]);
  await act(async () => document.querySelector<HTMLButtonElement>('[aria-label="Close"]')?.click());
  expect(waiting).toEqual([expect.objectContaining({ kind: 'changed-elsewhere' })]);
});
