import { type CSSProperties, useSyncExternalStore } from 'react';
import { TAG_COLOR_KEYS, type TagColorKey } from '../../../shared/records';
import {
  blendOver,
  contrastRatio,
  parseCssRgbTriple,
  type RgbColor,
  rgbToCssTriple,
} from '../../ui/theme/contrast';

const rgb = (r: number, g: number, b: number): RgbColor => ({ r, g, b });

/** The base colours of tags. A neutral tag uses the theme's accent colour. */
const SEEDS: Record<Exclude<TagColorKey, 'neutral'>, RgbColor> = {
  red: rgb(207, 76, 82),
  amber: rgb(190, 137, 32),
  green: rgb(59, 153, 100),
  teal: rgb(35, 153, 157),
  blue: rgb(70, 131, 210),
  violet: rgb(143, 100, 201),
  rose: rgb(199, 91, 143),
};

export type TagAppearance = Record<'surface' | 'foreground' | 'accent', RgbColor>;

const PROPERTIES = {
  swatch: '--tag-swatch',
  background: '--tag-bg',
  text: '--tag-fg',
  border: '--tag-border',
  selectedBackground: '--tag-selected-bg',
  selectedBorder: '--tag-selected-border',
  focus: '--tag-focus',
} as const;

export type TagColorTreatment = Record<keyof typeof PROPERTIES, RgbColor>;
/** Seven CSS custom properties for each tag colour; none until the theme's colours could be read. */
export type TagSwatchMap = Record<
  TagColorKey,
  Partial<Record<(typeof PROPERTIES)[keyof typeof PROPERTIES], string>>
>;

/** Returns the seed colour, mixed with the text colour as far as `minimum` contrast requires. */
function readableTone(seed: RgbColor, surface: RgbColor, foreground: RgbColor, minimum: number): RgbColor {
  for (let step = 0; step <= 100; step++) {
    const candidate = blendOver(foreground, seed, step / 100);
    if (contrastRatio(candidate, surface) >= minimum) return candidate;
  }
  return foreground;
}

export function getTagColorTreatment(
  key: TagColorKey,
  { surface, foreground, accent }: TagAppearance,
): TagColorTreatment {
  const seed = key === 'neutral' ? accent : SEEDS[key];
  const background = blendOver(seed, surface, 0.12);
  const selectedBackground = blendOver(accent, surface, 0.1);
  return {
    swatch: readableTone(seed, surface, foreground, 3),
    background,
    text: readableTone(seed, background, foreground, 4.5),
    border: readableTone(seed, background, foreground, 3),
    selectedBackground,
    selectedBorder: readableTone(accent, selectedBackground, foreground, 3),
    focus: readableTone(accent, surface, foreground, 3),
  };
}

export const forEachTagColor = <Value>(make: (key: TagColorKey) => Value): Record<TagColorKey, Value> =>
  Object.fromEntries(TAG_COLOR_KEYS.map((key) => [key, make(key)])) as Record<TagColorKey, Value>;

function paint(appearance: TagAppearance): TagSwatchMap {
  return forEachTagColor((key) => {
    const treatment = getTagColorTreatment(key, appearance);
    return Object.fromEntries(
      Object.entries(PROPERTIES).map(([part, property]) => [
        property,
        rgbToCssTriple(treatment[part as keyof TagColorTreatment]),
      ]),
    );
  });
}

function readAppearance(): TagAppearance | null {
  const theme = getComputedStyle(document.documentElement);
  const read = (property: string) => parseCssRgbTriple(theme.getPropertyValue(property));
  const surface = read('--ink-900');
  const foreground = read('--slate-100');
  const accent = read('--aurora-500');
  return surface && foreground && accent && { surface, foreground, accent };
}

// The state below is shared by all tags on a page, so that the colours are computed only once for hundreds of them.
const NO_COLORS: TagSwatchMap = forEachTagColor(() => ({}));
const listeners = new Set<() => void>();
let swatches = NO_COLORS;
let signature = '';
let stopObserving: (() => void) | null = null;

/** Computes the tag colours for the current theme, and notifies the listeners if they have changed. */
export function update(): void {
  const appearance = readAppearance();
  const next = appearance && JSON.stringify(appearance);
  if (!appearance || !next || next === signature) return;
  signature = next;
  swatches = paint(appearance);
  for (const listener of listeners) listener();
}

const THEME_ATTRIBUTES = [
  'data-theme',
  'data-appearance',
  'data-soft-text',
  'data-increase-contrast',
  'style',
  'class',
];

function observeTheme(): () => void {
  const observer = new MutationObserver(update);
  observer.observe(document.documentElement, { attributeFilter: THEME_ATTRIBUTES });
  const system = window.matchMedia('(prefers-color-scheme: light)');
  system.addEventListener('change', update);
  return () => {
    observer.disconnect();
    system.removeEventListener('change', update);
  };
}

export function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  stopObserving ??= observeTheme();
  update();
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    stopObserving?.();
    stopObserving = null;
    signature = '';
    swatches = NO_COLORS;
  };
}

export const useTagSwatches = (): TagSwatchMap => useSyncExternalStore(subscribe, () => swatches);

/** The `style` that makes a tag's colours available to an element and everything in it. */
export const tagColors = (swatches: TagSwatchMap, key: TagColorKey): CSSProperties =>
  swatches[key] as CSSProperties;
