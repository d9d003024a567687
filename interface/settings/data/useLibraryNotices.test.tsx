// @vitest-environment jsdom
import { act } from 'react';
import { expect, test } from 'vitest';
import type { LibraryNotice } from '../../../shared/records';
import { drawPage } from '../../standIn/testPage';
import { useLibraryNotices } from './useLibraryNotices';

function View() {
  useLibraryNotices();
  return null;
}

test.each<[lost: Partial<LibraryNotice>, told: string]>([
  [{ missing: ['Ann'], untitled: 3 }, 'parts of them: “Ann” and 3 more.'],
  [{ missing: ['Ann'], untitled: null }, 'parts of them: “Ann”, and perhaps others.'],
  [{ missing: [], untitled: 2 }, 'parts of them: 2 without a known title.'],
  [{ missing: [], untitled: null }, 'something that you wrote may be gone'],
  [{ missing: Array(20).fill('Ann'), untitled: 1, list: '/books/a.txt' }, '“Ann” and 9 more ('],
  [{ missing: Array(20).fill('Ann'), list: '/books/a.txt' }, 'among your backups, in a.txt)'],
  [{ missing: ['Ann'], list: '/books/with-more.txt' }, 'parts of them: “Ann”.'],
])('the notice names all losses: %o', async (lost, told) => {
  const listNotices = async () => [{ kind: 'texts-lost', path: '/books/damaged.db', ...lost }];
  Object.assign(window, { lorewick: { workspace: { listNotices, onNotice: () => () => {} } } });
  await drawPage(<View />);
  expect(document.querySelector('[role="status"]')?.textContent).toContain(told);
});

test('notices are shown until the author closes them, also those from before the page was loaded', async () => {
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
  await drawPage(<View />);
  waiting = [...waiting, { kind: 'changed-elsewhere', path: '/books/backups/changed-elsewhere-1.db' }];
  await act(async () => tell());
  const shown = [...document.querySelectorAll('[role="status"]')].map(({ textContent }) => textContent);
  expect(shown).toEqual([
    expect.stringContaining('full, write-protected or failing'),
    expect.stringContaining('/books/backups/changed-elsewhere-1.db'),
  ]);
  await act(async () => document.querySelector<HTMLButtonElement>('[aria-label="Close"]')?.click());
  expect(waiting).toEqual([expect.objectContaining({ kind: 'changed-elsewhere' })]);
});
