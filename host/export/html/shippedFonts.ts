/**
 * Literata comes with the application, and the preview shows it; whoever opens or prints an exported page may not have
 * it. The other fonts of books are those of the reader's system.
 */
declare global {
  interface ImportMeta {
    /** Filled in by the build. */
    glob(pattern: string, options: { eager: true; query: string; import: string }): Record<string, string>;
  }
}

const FILES = {
  ...import.meta.glob(
    '../../../node_modules/@fontsource/literata/files/literata-{latin,latin-ext,greek,greek-ext}-{400-normal,400-italic,700-normal}.woff2',
    { eager: true, query: '?inline', import: 'default' },
  ),
  // Last, because a browser asks the last one first.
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
