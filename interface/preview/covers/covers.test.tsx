// @vitest-environment jsdom

import { act } from 'react';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { OpenWorkspaceContext } from '../../session/openWorkspace';
import { button, click, drawPage, redraw } from '../../standIn/testPage';
import { BookCover, type BookCoverProps } from './BookCover';
import { bookCoverFrame } from './coverFrame';
import { getBookInitials, getBookPlaceholderGradient } from './placeholder';

// In the first row, 160 less a spine of 16 leaves 144 px, and 144 / 1000 is less than 220 / 1500,
// so the width sets the scale and the height becomes 1500 × 0.144 = 216. In the second, 58 / 50 =
// 1.16 enlarges the image to 58 px, and the spine brings the width to 68.
test.each([
  [
    'fills the height of its box',
    [1000, 1500, 160, 220, 16],
    { width: 160, height: expect.closeTo(216), spinePercent: 10 },
  ],
  ['is scaled up', [50, 50, 68, 92, 10], { width: 68, height: expect.closeTo(58) }],
  ['needs a size', [0, 50, 68, 92, 10], null],
  ['needs a number', [Number.NaN, 50, 68, 92, 10], null],
] as const)('a cover %s', (_, [width, height, boxWidth, boxHeight, spine], expected) => {
  const frame = bookCoverFrame(width, height, boxWidth, boxHeight, spine);
  // `toMatchObject` checks only the listed fields, so a row may leave out `spinePercent`.
  if (expected) expect(frame).toMatchObject(expected);
  else expect(frame).toBeNull();
});

// A blank title gets fixed letters, a single word its first two, and several words the first
// letter of the first two. The Greek row also shows that a capital loses its accent.
test.each([
  ['  ', 'BK'],
  ['neap', 'NE'],
  ['Σειρά άρθρων', 'ΣΑ'],
  ['the lantern tithe', 'TL'],
])('the initials of "%s"', (title, initials) => expect(getBookInitials(title)).toBe(initials));

// The colours are written out, so a change to how they are derived from a title fails here. The
// last line shows that the same title gets other colours in the light theme.
test('one title always gets the same hue', () => {
  expect(getBookPlaceholderGradient('')).toContain('#6b4a1ecc');
  expect(getBookPlaceholderGradient('abc')).toContain('#45386bcc');
  expect(getBookPlaceholderGradient('abc', 'light')).toContain('#f4f1fb');
});

describe('a thumbnail', () => {
  const readBookCardCover = vi.fn();
  // Set by the observer below when a cover creates one, so a test draws the page first and then
  // calls it.
  let comeNear: () => Promise<void>;

  beforeEach(() => {
    // Returns the path as the source of the image, so that `shown` tells which file was read.
    readBookCardCover
      .mockReset()
      .mockImplementation((path) => Promise.resolve({ src: path, width: 2, height: 3 }));
    Object.assign(window, { lorewick: { media: { readBookCardCover } } });
    // jsdom has no `IntersectionObserver`. This one reports nothing by itself, so a cover stays
    // far away until `comeNear` is called.
    Object.assign(globalThis, {
      IntersectionObserver: class {
        constructor(tell: (entries: { isIntersecting: boolean }[]) => void) {
          // The async `act` also waits for the resolved read, so the image is drawn when this
          // returns.
          comeNear = () => act(async () => tell([{ isIntersecting: true }]));
        }
        observe() {}
        disconnect() {}
      },
    });
  });

  type Open = { databasePath: string | null };
  // The default applies only to undefined. A test that passes null for `databasePath` therefore
  // really gets null.
  const cover = ({ databasePath = '/a/lorewick.db', ...some }: Partial<BookCoverProps> & Partial<Open>) => (
    <OpenWorkspaceContext value={{ workspacePath: '/a', databasePath }}>
      <BookCover title="Ebb" coverImagePath="/ebb.png" thumbnail {...some} />
    </OpenWorkspaceContext>
  );
  const shown = () => document.querySelector('img')?.getAttribute('src') ?? null;

  test('is read once the cover comes near, and again when it was changed', async () => {
    await drawPage(cover({}));
    expect(readBookCardCover).not.toHaveBeenCalled();
    await comeNear();
    expect(shown()).toBe('/ebb.png');
    // A redraw with another subtitle must not read the file again. Only the new revision further
    // down may do so, although the path is the same.
    await redraw(cover({ subtitle: 'A novel' }));
    expect(readBookCardCover).toHaveBeenCalledTimes(1);
    await redraw(cover({ coverRevision: 2 }));
    expect(readBookCardCover).toHaveBeenCalledTimes(2);
  });

  test('never shows the image of another book', async () => {
    await drawPage(cover({}));
    await comeNear();
    // From here on reads fail. If the old image were kept until a new one arrives, the second book
    // would go on showing the cover of the first.
    readBookCardCover.mockImplementation(() => Promise.reject(new Error('unreadable')));
    await redraw(cover({ coverImagePath: '/neap.png' }));
    expect(shown()).toBeNull();
  });

  test.each([{ databasePath: null }, { coverImagePath: null }])(
    'is not asked for with %o',
    async (missing) => {
      // Even a cover that comes near isn't read if the database path or the image path is null.
      await drawPage(cover(missing));
      await comeNear();
      expect(readBookCardCover).not.toHaveBeenCalled();
    },
  );
});

test('deleting a book does not open it', async () => {
  const done: string[] = [];
  await drawPage(
    <BookCover title="Ebb" onClick={() => done.push('open')} onDelete={() => done.push('delete')} />,
  );
  await click(button('Delete book'));
  // Compares the whole list, so an additional `open` from a bubbling click would fail the test.
  expect(done).toEqual(['delete']);
});
