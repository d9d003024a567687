// @vitest-environment jsdom
import { act } from 'react';
import { expect, test } from 'vitest';
import type { LibraryNotice } from '../../../shared/records';
import { drawPage } from '../../standIn/testPage';
import { useLibraryNotices } from './useLibraryNotices';

test('what happened to the file is told, also what happened before there was a page', async () => {
  let waiting: LibraryNotice[] = [{ kind: 'not-writable', path: '/books/lorewick.db' }];
  let tell = () => {};
  const workspace = {
    takeNotices: async () => waiting.splice(0),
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
  waiting = [{ kind: 'changed-elsewhere', path: '/books/backups/changed-elsewhere-1.db' }];
  await act(async () => tell());
  const shown = [...document.querySelectorAll('[role="status"]')].map(({ textContent }) => textContent);
  expect(shown).toEqual([
    expect.stringContaining('full or write-protected'),
    expect.stringContaining('/books/backups/changed-elsewhere-1.db'),
  ]);
});
