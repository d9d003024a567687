/** Books set in Literata embed this font, because readers may not have it. Other fonts come from their system. */
declare global {
  interface ImportMeta {
    /** Vite replaces calls of this function at build time. */
    glob(pattern: string, options: { eager: true; query: string; import: string }): Record<string, string>;
  }
}

const FILES = {
  ...import.meta.glob(
    '../../../node_modules/@fontsource/literata/files/literata-{latin,latin-ext,greek,greek-ext}-{400-normal,400-italic,700-normal}.woff2',
    { eager: true, query: '?inline', import: 'default' },
  ),
  // These Greek capitals come last: if several fonts of a family have a letter, browsers use the one declared last.
  ...import.meta.glob(
    '../../../shared/publication/literata/greek-capitals-{400-normal,400-italic,700-normal}.woff2',
    { eager: true, query: '?inline', import: 'default' },
  ),
};

export const shippedFontFaces = (fontFamily: string): string =>
  fontFamily === 'literata'
    ? Object.entries(FILES)
        .map(([path, address]) => {
          const [, weight, style] = /-(\d+)-(\w+)\.woff2/.exec(path) ?? [];
          return `@font-face{font-family:Literata;font-weight:${weight};font-style:${style};src:url(${address}) format("woff2")}`;
        })
        .join('')
    : '';
