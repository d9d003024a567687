// @vitest-environment jsdom
import { beforeEach, describe, expect, test } from 'vitest';
import { applyThemeButtonTokensFromDocument, parseCssRgbTriple } from './contrast';
import { applyUiPreferencesToDocument, DEFAULT_UI_PREFERENCES } from './preferences';

const root = document.documentElement;
const style = document.createElement('style');
document.head.append(style);
style.textContent = `
  [data-theme="dark"] {
    --ink-900: 11 13 20; --ink-800: 21 25 37; --color-white: 255 255 255;
    --slate-100: 241 245 249; --slate-200: 226 232 240; --slate-300: 203 213 225;
    --slate-400: 148 163 184; --slate-500: 100 116 139; --slate-600: 71 85 105;
    --aurora-500: 167 139 250; --aurora-400: 196 181 253; --aurora-300: 221 214 254;
  }
  [data-theme="light"] {
    --ink-900: 255 255 255; --ink-800: 226 232 240; --color-white: 15 23 42;
    --slate-100: 15 23 42; --slate-200: 30 41 59; --slate-300: 51 65 85;
    --slate-400: 71 85 105; --slate-500: 100 116 139; --slate-600: 71 85 105;
    --aurora-500: 139 92 246; --aurora-400: 109 40 217; --aurora-300: 91 33 182;
  }`;

const show = (theme: 'dark' | 'light', preferences = {}) => {
  root.dataset.theme = theme;
  applyUiPreferencesToDocument({ ...DEFAULT_UI_PREFERENCES, ...preferences });
  applyThemeButtonTokensFromDocument(root, theme);
};
const shown = (property: string) => getComputedStyle(root).getPropertyValue(property).trim();

beforeEach(() => root.removeAttribute('style'));

test.each([
  ['11 13 20', { r: 11, g: 13, b: 20 }],
  ['11, 13, 20', { r: 11, g: 13, b: 20 }],
  ['11 13 20 / 0.5', { r: 11, g: 13, b: 20 }],
  ['rgb(11 13 20)', null],
  ['', null],
])('reads the colour "%s"', (text, expected) => expect(parseCssRgbTriple(text)).toEqual(expected));

describe('reading preferences', () => {
  test.each<['dark' | 'light', object, string[]]>([
    ['dark', {}, ['241 245 249', '226 232 240', '203 213 225', '148 163 184', '122 136 155', '126 135 149']],
    ['light', {}, ['15 23 42', '30 41 59', '51 65 85', '71 85 105', '87 101 121', '71 85 105']],
    [
      'dark',
      { softTextColors: true },
      ['241 245 249', '200 206 214', '180 189 200', '132 145 164', '119 130 147', '123 130 143'],
    ],
    [
      'dark',
      { increaseContrast: true, softTextColors: true },
      ['241 245 249', '231 237 243', '216 224 233', '181 192 207', '164 174 188', '166 174 184'],
    ],
  ])('%s with %o', (theme, preferences, steps) => {
    show(theme, preferences);
    expect([100, 200, 300, 400, 500, 600].map((step) => shown(`--slate-${step}`))).toEqual(steps);
  });

  test('text colours are computed anew for another theme', () => {
    show('light');
    const alone = root.style.cssText;
    show('dark', { increaseContrast: true });
    expect([shown('--ink-800'), shown('--color-white')]).toEqual(['34 38 50', '241 245 249']);
    show('light');
    expect(root.style.cssText.split(/; ?/).sort()).toEqual(alone.split(/; ?/).sort());
  });
});

test.each<['dark' | 'light', string[]]>([
  [
    'dark',
    ['221 214 254', '0 0 0', '203 213 225', '241 245 249', '254 205 211', '167 243 208', '253 230 138'],
  ],
  ['light', ['91 33 182', '0 0 0', '51 65 85', '15 23 42', '190 18 60', '4 120 87', '146 64 14']],
])('the buttons of %s', (theme, expected) => {
  show(theme);
  const tokens = ['accent', 'accent-solid', 'ghost', 'ghost-hover', 'danger', 'success', 'warning'];
  expect(tokens.map((token) => shown(`--btn-${token}-fg`))).toEqual(expected);
});
