import { blendOver, parseCssRgbTriple, type RgbColor, readableText, rgbToCssTriple } from './contrast';

/** Settings that make the interface easier to read. They apply to the installation, not to a workspace. */
interface UiPreferences {
  /** The navigation list fades with the distance from the current page. */
  sidebarNavHierarchy: boolean;
  /** Has no effect while the contrast is increased. */
  softTextColors: boolean;
  increaseContrast: boolean;
}

export const DEFAULT_UI_PREFERENCES: UiPreferences = {
  sidebarNavHierarchy: false,
  softTextColors: false,
  increaseContrast: false,
};

export const UI_PREFERENCES_CHANGED_EVENT = 'lorewick:ui-preferences-changed';
const STORAGE_KEY = 'lorewick.ui-preferences';

export function readUiPreferences(): UiPreferences {
  try {
    const stored = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}');
    return {
      sidebarNavHierarchy: stored.sidebarNavHierarchy === true,
      softTextColors: stored.softTextColors === true,
      increaseContrast: stored.increaseContrast === true,
    };
  } catch {
    return DEFAULT_UI_PREFERENCES;
  }
}

const TEXT_CONTRAST_MIN = 4.8;
const INCREASED_TEXT_CONTRAST_MIN = 7;
const SOFT_TEXT_CONTRAST_MIN = 4.5;
const INCREASED_TEXT_BLEND = 0.35;
const SOFT_TEXT_BLEND = 0.12;
const INCREASED_SURFACE_BLEND = 0.06;

/** Adjusts a text colour to the author's preferences. The first of `backgrounds` is that of the page. */
function preferenceText(
  color: RgbColor,
  primary: RgbColor,
  backgrounds: readonly [RgbColor, ...RgbColor[]],
  increaseContrast: boolean,
  soft: boolean,
): RgbColor {
  if (increaseContrast)
    return readableText(
      blendOver(primary, color, INCREASED_TEXT_BLEND),
      backgrounds,
      INCREASED_TEXT_CONTRAST_MIN,
    );
  if (soft)
    return readableText(
      blendOver(backgrounds[0], color, SOFT_TEXT_BLEND),
      backgrounds,
      SOFT_TEXT_CONTRAST_MIN,
    );
  return color;
}

const TEXT_STEPS = [
  '--slate-100',
  '--slate-200',
  '--slate-300',
  '--slate-400',
  '--slate-500',
  '--slate-600',
] as const;

/** The CSS variables of the theme that the preferences override, in the style of the root element. */
const PREFERENCE_PROPERTIES = [...TEXT_STEPS, '--color-white', '--ink-800'] as const;

/** Sets the text colours for the preferences. Secondary text gets enough contrast even if all of them are off. */
export function applyUiPreferencesToDocument(preferences: UiPreferences = readUiPreferences()): void {
  const { softTextColors, increaseContrast } = preferences;
  const root = document.documentElement;
  const soft = softTextColors && !increaseContrast;
  root.dataset.softText = String(soft);
  root.dataset.increaseContrast = String(increaseContrast);
  for (const property of PREFERENCE_PROPERTIES) root.style.removeProperty(property);

  // All colours are read before any is written, so that each is computed from the theme's own values.
  const computed = getComputedStyle(root);
  const read = (property: string) => parseCssRgbTriple(computed.getPropertyValue(property));
  const page = read('--ink-900');
  const surface = read('--ink-800');
  const primary = read('--slate-100');
  if (!page || !surface || !primary) return;
  const steps = TEXT_STEPS.map((property) => ({ property, color: read(property) }));

  const write = (property: string, color: RgbColor) =>
    root.style.setProperty(property, rgbToCssTriple(color));
  for (const { property, color } of steps) {
    if (!color || (property === '--slate-100' && !increaseContrast)) continue;
    const normal = readableText(color, [page, surface], TEXT_CONTRAST_MIN);
    write(property, preferenceText(normal, primary, [page, surface], increaseContrast, soft));
  }
  if (!increaseContrast) return;
  write('--color-white', readableText(primary, [page, surface], INCREASED_TEXT_CONTRAST_MIN));
  write('--ink-800', blendOver(primary, surface, INCREASED_SURFACE_BLEND));
}

/** If local storage is full or disabled, this throws before anything has changed. */
export function writeUiPreferences(preferences: UiPreferences, emitEvent = true): void {
  localStorage.setItem(STORAGE_KEY, JSON.stringify(preferences));
  applyUiPreferencesToDocument(preferences);
  if (emitEvent) window.dispatchEvent(new CustomEvent(UI_PREFERENCES_CHANGED_EVENT));
}
