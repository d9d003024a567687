// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import { TAG_COLOR_KEYS, type TagColorKey } from '../../../shared/records';
import { contrastRatio, parseCssRgbTriple, rgbToCssTriple } from '../../ui/theme/contrast';
import { getTagColorTreatment, subscribe, type TagAppearance, type TagColorTreatment } from './swatches';

const appearance = (surface: string, foreground: string, accent: string) =>
  Object.fromEntries(
    Object.entries({ surface, foreground, accent }).map(([name, triple]) => [
      name,
      parseCssRgbTriple(triple),
    ]),
  ) as TagAppearance;
const dark = appearance('11 13 20', '241 245 249', '167 139 250');
const light = appearance('255 255 255', '15 23 42', '139 92 246');

test.each<[string, TagAppearance, TagColorKey, Partial<Record<keyof TagColorTreatment, string>>]>([
  [
    'keeps its hue where that is readable',
    dark,
    'red',
    { background: '35 21 27', swatch: '207 76 82', border: '207 76 82', text: '210 91 97' },
  ],
  ['takes the accent when neutral', dark, 'neutral', { background: '30 28 48', text: '167 139 250' }],
  [
    'grows darker on paper',
    light,
    'amber',
    { background: '247 241 228', swatch: '190 137 32', border: '180 130 33', text: '139 104 35' },
  ],
  ['marks what is selected in the accent', light, 'green', { selectedBackground: '243 239 254' }],
])('a tag %s', (_, theme, key, expected) => {
  const treatment = getTagColorTreatment(key, theme);
  const written = Object.keys(expected).map((part) => [
    part,
    rgbToCssTriple(treatment[part as keyof TagColorTreatment]),
  ]);
  expect(Object.fromEntries(written)).toEqual(expected);
});

test('text on a chip can be read in every colour, on dark and on light', () => {
  for (const theme of [dark, light])
    for (const key of TAG_COLOR_KEYS) {
      const { text, background } = getTagColorTreatment(key, theme);
      expect(contrastRatio(text, background)).toBeGreaterThanOrEqual(4.5);
    }
});

const root = document.documentElement;
afterEach(() => root.removeAttribute('style'));

test('chips hear of another theme, and of nothing else that changes on the page', async () => {
  vi.stubGlobal('matchMedia', () => ({ addEventListener() {}, removeEventListener() {} }));
  const wear = (surface: string) => {
    root.style.setProperty('--ink-900', surface);
    root.style.setProperty('--slate-100', '241 245 249');
    root.style.setProperty('--aurora-500', '167 139 250');
  };
  wear('11 13 20');
  const listener = vi.fn();
  const stop = subscribe(listener);
  listener.mockClear();
  const settled = () => new Promise((resolve) => setTimeout(resolve));

  root.style.setProperty('--other', '1');
  await settled();
  expect(listener).not.toHaveBeenCalled();
  wear('20 30 40');
  await settled();
  expect(listener).toHaveBeenCalledTimes(1);
  root.style.setProperty('--ink-900', 'unreadable');
  await settled();
  expect(listener).toHaveBeenCalledTimes(1);
  stop();
});
