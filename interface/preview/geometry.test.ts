import { expect, test } from 'vitest';
import { getPreviewPreset } from '../../shared/publication/presets';
import {
  getContentBox,
  getDrawnTextArea,
  getScaledPreviewTypography,
  parsePadding,
  parsePreviewAspectRatio,
} from './geometry';

test.each([
  ['print-6x9', 300, 450, '5.47pt', '0.29in 0.26in', 250.08, 394.32],
  ['print-5x8', 250, 400, '5.21pt', '0.26in 0.23in', 205.84, 350.08],
  ['print-a5', 291, 412.91, '5.46pt', '0.27in 0.25in', 243, 361.07],
  ['iphone', 188, 407.33, '7.71px', '21.21px 8.68px 13.5px', null, null],
  ['ipad', 248, 330.67, '5.49px', '11.63px 10.33px', null, null],
  ['kindle', 220, 293.33, '5.5px', '10.27px 8.07px 8.8px', null, null],
])(
  '%s is shown at the size of its frame',
  (key, frameWidth, frameHeight, fontSize, padding, width, height) => {
    const preset = getPreviewPreset(key);
    expect(getScaledPreviewTypography(preset, frameWidth)).toMatchObject({ fontSize, padding });
    const box = getContentBox(preset);
    expect(box.frameHeight).toBeCloseTo(frameHeight, 1);
    if (width && height) {
      expect(box.width).toBeCloseTo(width, 1);
      expect(box.height).toBeCloseTo(height, 1);
    }
  },
);

test('pages are filled at the width at which they are drawn, gutter included', () =>
  expect(getDrawnTextArea(getPreviewPreset('print-6x9')).width).toBeCloseTo(238.56));

test.each([
  ['2 / 3', 1.5],
  ['9 / 18', 2],
  ['3', 1.5],
  ['0 / 4', 1.5],
  ['a / b', 1.5],
])('the proportion %s', (text, proportion) => expect(parsePreviewAspectRatio(text)).toBe(proportion));

test.each([
  ['44px 18px 28px', [24, 20, 24, 20]],
  ['10px', [10, 10, 10, 10]],
  ['1em 2em', [8, 16, 8, 16]],
])('the margins %s', (text, sides) => expect(Object.values(parsePadding(text, 8))).toEqual(sides));
