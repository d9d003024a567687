// @vitest-environment jsdom
import { describe, expect, test } from 'vitest';
import { getMainMenuStyle, getSubmenuStyle } from './menuPlacement';

// This is jsdom's default window size, on which all the expected numbers rest.
describe('the add-to-book menu in a window of 1024 by 768', () => {
  const at = (left: number, top: number) => new DOMRect(left, top, 240, 32);
  const rectangle = (left: number, top: number) =>
    ({ left, top, right: left + 240, bottom: top + 32, width: 240 }) as DOMRect;
  // Uses a plain object with the same edges where the environment has no `DOMRect`.
  const place = typeof DOMRect === 'undefined' ? rectangle : at;

  // In the second row the height 0 becomes the estimate 6 * 36 + 18 = 234. Above the button there
  // is 100 - 8 - 6 = 86, below it 768 - 132 - 14 = 622, so the menu opens at 132 + 6 = 138.
  test.each([
    ['above its button', 700, 0, { left: 12, width: 240, bottom: 74 }],
    ['below it where the estimate does not fit above', 100, 0, { left: 12, width: 240, top: 138 }],
    ['with its measured height', 100, 80, { left: 12, width: 240, bottom: 674 }],
    ['moved up where it fits nowhere', 300, 700, { left: 12, width: 240, top: 60 }],
    ['moved down where it fits nowhere', 600, 700, { left: 12, width: 240, bottom: 60 }],
  ])('%s', (_, top, height, style) => expect(getMainMenuStyle(place(12, top), height)).toEqual(style));

  // In the second row the right side would end at 944 + 208 = 1152, beyond 1016, so the submenu
  // goes to 700 - 208 - 4 = 488.
  test.each([
    ['right of its row', 12, 100, 118, { left: 256, top: 100 }],
    ['left of it at the edge of the window', 700, 100, 118, { left: 488, top: 100 }],
    ['level with the bottom of a low row', 12, 700, 190, { left: 256, bottom: 36 }],
    ['at the top when it is too tall', 12, 400, 1090, { left: 256, top: 8 }],
  ])('a submenu %s', (_, left, top, height, style) =>
    expect(getSubmenuStyle(place(left, top), height)).toEqual(style),
  );
});
