/** Channels from 0 to 255. */
export interface RgbColor {
  r: number;
  g: number;
  b: number;
}

const rgb = (r: number, g: number, b: number): RgbColor => ({ r, g, b });

const WHITE = rgb(255, 255, 255);
const BLACK = rgb(0, 0, 0);
const ROSE_500 = rgb(244, 63, 94);
const ROSE_700 = rgb(190, 18, 60);
const EMERALD_500 = rgb(16, 185, 129);
const EMERALD_700 = rgb(4, 120, 87);
const AMBER_500 = rgb(245, 158, 11);
const AMBER_800 = rgb(146, 64, 14);
const PALE_DANGER = rgb(254, 205, 211);
const PALE_SUCCESS = rgb(167, 243, 208);
const PALE_WARNING = rgb(253, 230, 138);
/** Text with too little contrast is blended with near-black or near-white. */
const NEAR_BLACK = rgb(8, 8, 8);
const NEAR_WHITE = rgb(247, 247, 247);

const BUTTON_CONTRAST_MIN = 4.5;
const BUTTON_SOFT_ACCENT_ALPHA = 0.12;
const BUTTON_SOFT_ACCENT_HOVER_ALPHA = 0.18;
const BUTTON_SOFT_STATUS_ALPHA = 0.1;

/** Reads "11 13 20", "11, 13, 20" and "11 13 20 / 0.5"; the functional notation gives null. */
export function parseCssRgbTriple(text: string): RgbColor | null {
  const numbers = text
    .trim()
    .split(/[\s,/]+/)
    .filter(Boolean)
    .map(Number)
    .filter(Number.isFinite);
  const [r, g, b] = numbers;
  return r === undefined || g === undefined || b === undefined ? null : { r, g, b };
}

const toChannel = (value: number) => Math.min(255, Math.max(0, Math.round(value)));

export const rgbToCssTriple = ({ r, g, b }: RgbColor): string => [r, g, b].map(toChannel).join(' ');

/** Luminance and contrast as WCAG 2 defines them. */
function relativeLuminance({ r, g, b }: RgbColor): number {
  const linear = (channel: number) => {
    const value = channel / 255;
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  };
  return 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b);
}

export function contrastRatio(foreground: RgbColor, background: RgbColor): number {
  const one = relativeLuminance(foreground);
  const other = relativeLuminance(background);
  return (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05);
}

export function blendOver(foreground: RgbColor, background: RgbColor, alpha: number): RgbColor {
  const share = Math.min(1, Math.max(0, alpha));
  const mix = (over: number, under: number) => Math.round(over * share + under * (1 - share));
  return rgb(
    mix(foreground.r, background.r),
    mix(foreground.g, background.g),
    mix(foreground.b, background.b),
  );
}

/** The first candidate with enough contrast to the background; else white or black, whichever has more. */
function pickContrastingForeground(
  background: RgbColor,
  candidates: readonly RgbColor[],
  minimum = BUTTON_CONTRAST_MIN,
): RgbColor {
  const readable = candidates.find((candidate) => contrastRatio(candidate, background) >= minimum);
  return readable ?? (contrastRatio(WHITE, background) >= contrastRatio(BLACK, background) ? WHITE : BLACK);
}

/** The colour, blended with near-white or near-black until it has enough contrast to all backgrounds, if possible. */
export function readableText(
  color: RgbColor,
  backgrounds: readonly RgbColor[],
  minimum = BUTTON_CONTRAST_MIN,
): RgbColor {
  const score = (candidate: RgbColor) =>
    Math.min(...backgrounds.map((background) => contrastRatio(candidate, background)));
  const target = score(NEAR_WHITE) > score(NEAR_BLACK) ? NEAR_WHITE : NEAR_BLACK;
  for (let step = 0; step <= 100; step++) {
    const candidate = blendOver(target, color, step / 100);
    if (score(candidate) >= minimum) return candidate;
  }
  return target;
}

const PALETTE_PROPERTIES = {
  ink900: '--ink-900',
  ink800: '--ink-800',
  slate100: '--slate-100',
  slate200: '--slate-200',
  slate300: '--slate-300',
  aurora500: '--aurora-500',
  aurora400: '--aurora-400',
  aurora300: '--aurora-300',
  colorWhite: '--color-white',
} as const;

type ThemeSurfacePalette = { appearance: string } & Record<keyof typeof PALETTE_PROPERTIES, RgbColor>;

/** Null when a colour of the palette is missing or unreadable. */
function readThemeSurfacePalette(
  computed: CSSStyleDeclaration,
  appearance: string,
): ThemeSurfacePalette | null {
  const colors = Object.entries(PALETTE_PROPERTIES).map(
    ([name, property]) => [name, parseCssRgbTriple(computed.getPropertyValue(property))] as const,
  );
  if (colors.some(([, color]) => !color)) return null;
  return { appearance, ...Object.fromEntries(colors) } as ThemeSurfacePalette;
}

const TOKEN_PROPERTIES = {
  accentFg: ['--btn-accent-fg', '--aurora-100', '--aurora-200'],
  accentSolidFg: ['--btn-accent-solid-fg'],
  ghostFg: ['--btn-ghost-fg'],
  ghostHoverFg: ['--btn-ghost-hover-fg'],
  dangerFg: ['--btn-danger-fg'],
  dangerSolidFg: ['--btn-danger-solid-fg'],
  successFg: ['--btn-success-fg'],
  successSolidFg: ['--btn-success-solid-fg'],
  warningFg: ['--btn-warning-fg'],
  warningSolidFg: ['--btn-warning-solid-fg'],
  fillWhite: ['--color-fill-white'],
  fillBlack: ['--color-fill-black'],
} as const;

type ThemeButtonTokens = Record<keyof typeof TOKEN_PROPERTIES, RgbColor>;

/** The text colour for every kind of button, with enough contrast to that button's background. */
function deriveThemeButtonTokens(palette: ThemeSurfacePalette): ThemeButtonTokens {
  const { ink900: surface, ink800, slate100, slate200, slate300, aurora500, aurora400, aurora300 } = palette;
  const isLight = palette.appearance === 'light';
  const pick = pickContrastingForeground;

  const softAccent = blendOver(aurora500, surface, BUTTON_SOFT_ACCENT_ALPHA);
  const hoverAccent = blendOver(aurora500, surface, BUTTON_SOFT_ACCENT_HOVER_ALPHA);
  const atRest = pick(softAccent, [aurora300, aurora400, slate100, slate200, WHITE, BLACK]);
  const accentFg = pick(hoverAccent, [atRest, slate100, WHITE, BLACK]);

  const ghost = isLight ? blendOver(ink800, surface, 0.5) : blendOver(palette.colorWhite, surface, 0.04);
  const ghostHover = isLight
    ? blendOver(ink800, surface, 0.78)
    : blendOver(palette.colorWhite, surface, 0.08);
  const ghostFg = pick(ghost, [slate300, slate200, slate100, WHITE, BLACK]);

  const status = (fill: RgbColor, strong: RgbColor, pale: RgbColor) =>
    pick(blendOver(fill, surface, BUTTON_SOFT_STATUS_ALPHA), [isLight ? strong : pale, strong, WHITE, BLACK]);

  return {
    accentFg,
    accentSolidFg: pick(aurora500, [WHITE, BLACK, slate100]),
    ghostFg,
    ghostHoverFg: pick(ghostHover, [slate100, slate200, ghostFg, WHITE, BLACK]),
    dangerFg: status(ROSE_500, ROSE_700, PALE_DANGER),
    dangerSolidFg: pick(ROSE_500, [WHITE, BLACK]),
    successFg: status(EMERALD_500, EMERALD_700, PALE_SUCCESS),
    successSolidFg: pick(EMERALD_500, [WHITE, BLACK]),
    warningFg: status(AMBER_500, AMBER_800, PALE_WARNING),
    warningSolidFg: pick(AMBER_500, [BLACK, WHITE]),
    fillWhite: WHITE,
    fillBlack: BLACK,
  };
}

function applyThemeButtonTokens(element: HTMLElement, tokens: ThemeButtonTokens): void {
  for (const [token, properties] of Object.entries(TOKEN_PROPERTIES))
    for (const property of properties)
      element.style.setProperty(property, rgbToCssTriple(tokens[token as keyof ThemeButtonTokens]));
}

/** Keeps the buttons' previous colours if the theme's colours can't be read. */
export function applyThemeButtonTokensFromDocument(root: HTMLElement, appearance: string): void {
  const palette = readThemeSurfacePalette(getComputedStyle(root), appearance);
  if (palette) applyThemeButtonTokens(root, deriveThemeButtonTokens(palette));
}
