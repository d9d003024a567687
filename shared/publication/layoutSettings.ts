export const bookFontOptions = [
  { id: 'georgia', label: 'Georgia', css: 'Georgia, "Times New Roman", serif' },
  { id: 'literata', label: 'Literata', css: '"Literata", Georgia, serif' },
  { id: 'garamond', label: 'Garamond', css: '"EB Garamond", Garamond, serif' },
  { id: 'palatino', label: 'Palatino', css: '"Palatino Linotype", Palatino, serif' },
  { id: 'bookerly', label: 'Bookerly', css: 'Bookerly, Georgia, serif' },
  { id: 'system', label: 'System', css: 'system-ui, -apple-system, sans-serif' },
] as const;
export const BACKGROUND_STYLES = ['none', 'classic-corners', 'full-bleed'] as const;

/** The design of one book, stored as JSON in the book's `layoutSettings`. */
export interface BookLayoutSettings {
  fontFamily: (typeof bookFontOptions)[number]['id'];
  dropCap: boolean;
  /** Full-width images run beyond the text column. */
  fullBleed: boolean;
  backgroundStyle: (typeof BACKGROUND_STYLES)[number];
}

export const defaultBookLayoutSettings: Readonly<BookLayoutSettings> = {
  fontFamily: 'georgia',
  dropCap: false,
  fullBleed: false,
  backgroundStyle: 'none',
};

export const getBookFontCss = (fontFamily: string): string =>
  (bookFontOptions.find(({ id }) => id === fontFamily) ?? bookFontOptions[0]).css;

function parse(raw: string): Record<string, unknown> {
  try {
    return JSON.parse(raw) ?? {};
  } catch {
    return {};
  }
}

/** Parses a stored design. Missing and invalid values become the defaults. */
export function parseBookLayoutSettings(raw: string | null | undefined): BookLayoutSettings {
  const stored = parse(raw || '{}');
  const defaults = defaultBookLayoutSettings;
  return {
    fontFamily: bookFontOptions.find(({ id }) => id === stored.fontFamily)?.id ?? defaults.fontFamily,
    dropCap: Boolean(stored.dropCap),
    fullBleed: Boolean(stored.fullBleed),
    backgroundStyle:
      BACKGROUND_STYLES.find((style) => style === stored.backgroundStyle) ?? defaults.backgroundStyle,
  };
}

/** CSS classes for a full-page image. By default it is centred and stays within the page's margins. */
export function getFullPageImageClasses(raw: string | null | undefined): string {
  const { printExtent, verticalAlign } = parse(raw || '{}');
  return [
    'print-full-page-image',
    printExtent === 'full_bleed' && 'print-full-page-image--bleed',
    verticalAlign === 'top' && 'print-full-page-image--top',
    verticalAlign === 'bottom' && 'print-full-page-image--bottom',
  ]
    .filter(Boolean)
    .join(' ');
}

export const serializeBookLayoutSettings = ({
  fontFamily,
  dropCap,
  fullBleed,
  backgroundStyle,
}: BookLayoutSettings): string => JSON.stringify({ fontFamily, dropCap, fullBleed, backgroundStyle });
