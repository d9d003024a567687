/** The two stylesheets of an exported page: one for paper, one for reading on a screen. */
import type { PreviewPreset } from '../../../shared/publication/presets';
import { type StyleRule, writeStylesheet } from '../stylesheet';

const CLASSIC_CORNERS =
  'background: radial-gradient(circle at 0 0, rgba(167, 139, 250, 0.12), transparent 42%), ' +
  'radial-gradient(circle at 100% 100%, rgba(167, 139, 250, 0.1), transparent 42%), #fff';

/** Paragraphs in lists need no large margin or indent, because the markers separate them. */
const LIST_PARAGRAPHS: StyleRule = ['li > p[class]', 'margin: 0.25em 0; text-indent: 0'];

/** A paragraph with a drop cap is never indented, and at least as high as the letter, even if it has only one line. */
const DROP_CAP: StyleRule = ['p.preview-dropcap', 'text-indent: 0; min-height: 2.75em'];

const PAGE_MARGIN = '0.55in 0.5in';
/** A background that browsers repeat on every printed page, because its position is fixed. */
const PAGE_BACKGROUND = 'content: ""; position: fixed; inset: 0; z-index: -1; ';

const printRules = (
  fontFamily: string,
  { fontSize, lineHeight }: PreviewPreset,
  coverHeightInches: number,
): StyleRule[] => [
  ['@page', `margin: ${PAGE_MARGIN}`],
  [
    'body',
    `font-family: ${fontFamily}; font-size: ${fontSize}; line-height: ${lineHeight}; color: #111; margin: 0; padding: 0`,
  ],
  // Browsers print no background in a page's margin. Those that can repeat a padding on each page get that instead.
  [
    '@supports (box-decoration-break: clone) { @page',
    `margin: 0 } .print-unit { padding: ${PAGE_MARGIN}; box-decoration-break: clone }`,
  ],
  // Without `flow-root`, an image that floats beside a chapter's last lines would reach into the next chapter.
  ['.print-unit', 'display: flow-root'],
  ['.print-break-before', 'break-before: page; page-break-before: always'],
  [
    '.print-cover-page',
    'height: 85vh; display: flex; align-items: center; justify-content: center; break-inside: avoid',
  ],
  ['.print-cover-page img', 'width: 100%; height: 100%; max-height: none; object-fit: contain'],
  // The height of the page without its margins, for which CSS has no unit.
  ['@media print { .print-cover-page', `height: ${coverHeightInches}in }`],
  ['.publication-page-break', 'break-after: page; page-break-after: always; height: 0'],
  ['.publication-page-break + *', 'break-before: page; page-break-before: always'],
  ['.print-break-before--recto', 'break-before: right; page-break-before: right'],
  ['.print-unit--title:first-child, .print-unit:first-child', 'break-before: auto; page-break-before: auto'],
  ['h1, h2, h3, h4, h5, h6', 'break-after: avoid'],
  ['p', 'margin: 0 0 0.85rem; text-align: justify'],
  ['p.preview-paragraph-indented', 'margin: 0; text-indent: 1.6em'],
  ['p.preview-paragraph-indented.preview-paragraph-no-indent', 'text-indent: 0'],
  ['p.preview-paragraph-spaced', 'margin: 0 0 0.85em; text-indent: 0'],
  LIST_PARAGRAPHS,
  ['figure', 'margin: 1rem 0; break-inside: avoid'],
  ['figcaption', 'font-size: 0.85rem; color: #555; margin-top: 0.35rem'],
  // An image taller than the page would be cut in two. The 0.6 inches are left for its caption.
  ['img', `max-width: 100%; max-height: ${(coverHeightInches - 0.6).toFixed(2)}in; height: auto`],
  [
    '.print-title-page',
    'align-items: center; display: flex; flex-direction: column; justify-content: center; min-height: 85vh; text-align: center',
  ],
  ['.print-title-heading', 'font-size: 1.85em; font-weight: 650; margin: 0 0 0.4em'],
  ['.print-title-subtitle', 'font-size: 1.05em; margin: 0 0 1.5em; color: #333'],
  ['.print-title-author', 'font-size: 1em; margin: 2em 0 0; letter-spacing: 0.04em'],
  [
    '.print-copyright-page, .print-dedication-page, .print-epigraph-page',
    'align-items: center; display: flex; flex-direction: column; justify-content: center; min-height: 70vh; text-align: center',
  ],
  [
    '.print-copyright-page',
    'align-items: stretch; justify-content: flex-end; min-height: 75vh; text-align: left; font-size: 0.92em',
  ],
  // Full width, so that lines aligned to the left or right are at the edge of the page.
  [
    '.print-title-page p, .print-dedication-page p, .print-epigraph-page p, .print-part-opener p',
    'width: 100%; text-align: center',
  ],
  ['.print-dedication-page', 'font-style: italic'],
  ['.print-epigraph-page', 'font-style: italic; max-width: 28em; margin: 0 auto'],
  [
    '.print-part-opener',
    'align-items: center; display: flex; flex-direction: column; justify-content: center; min-height: 70vh; text-align: center',
  ],
  ['.print-part-label', 'letter-spacing: 0.18em; text-transform: uppercase; font-size: 0.75em; color: #666'],
  ['.print-part-title', 'font-size: 1.6em; margin: 0.35em 0 0'],
  ['.print-part-description', 'max-width: 34em; margin-top: 1.5em'],
  ['.print-chapter-opener', 'font-size: 1.35em; font-weight: 650; margin: 2.5em 0 1.4em; text-align: center'],
  ['.print-section-heading', 'font-size: 1.2em; margin: 0 0 1em; text-align: center'],
  ['.print-blank-page', 'min-height: 60vh'],
  [
    '.print-full-page-image',
    'align-items: center; display: flex; flex-direction: column; justify-content: center; min-height: 80vh',
  ],
  ['.print-full-page-image img', 'max-height: 75vh; width: auto'],
  ['.print-full-page-image--top', 'justify-content: start; min-height: calc(100vh - 1.12in)'],
  ['.print-full-page-image--bottom', 'justify-content: end; min-height: calc(100vh - 1.12in)'],
  // If only the margin below the last line didn't fit, it would get a page of its own.
  ['.print-full-page-image > p:not(:has(~ :not(:empty)))', 'margin-bottom: 0'],
  ['@page bleed', 'margin: 0'],
  ['.print-unit:has(> .print-full-page-image--bleed)', 'page: bleed; padding: 0'],
  ['.print-full-page-image--bleed', 'height: 100vh'],
  [
    '.print-full-page-image--bleed figure',
    'display: flex; flex-direction: column; margin: 0; max-height: 100vh; min-height: 0',
  ],
  ['.print-full-page-image--bleed img', 'max-height: none; min-height: 0'],
  ['.print-toc-row', 'display: flex; align-items: baseline; gap: 0.35em; margin: 0.35em 0'],
  ['.print-toc-row--part', 'font-weight: 650; margin-top: 0.85em'],
  ['.print-toc-title', 'color: inherit; text-decoration: none'],
  ['.print-toc-leader', 'flex: 1; border-bottom: 1px dotted #999; transform: translateY(-0.25em)'],
  ['.print-toc-folio', 'min-width: 1.5em; text-align: right'],
  ['.scene-break', 'break-inside: avoid; margin: 1.4em 0; text-align: center'],
  DROP_CAP,
  [
    'p.preview-dropcap::first-letter',
    'float: left; font-size: 3.15em; font-weight: 400; line-height: 0.82; margin-right: 0.08em; margin-top: 0.04em',
  ],
  ['.preview-background-classic::before', PAGE_BACKGROUND + CLASSIC_CORNERS],
  [
    '.preview-background-full-bleed::before',
    `${PAGE_BACKGROUND}background: linear-gradient(160deg, #faf8f5 0%, #f3efe8 48%, #ebe6dc 100%)`,
  ],
  [
    '.preview-images-full-bleed .author-image-block--full:not(.book-full-page-image, .print-full-page-image *)',
    // `min-width`, because the `style` attribute of each figure would override a `width`.
    'margin-left: -1.6em; margin-right: -1.6em; max-width: none; min-width: calc(100% + 3.2em)',
  ],
  ['.preview-images-full-bleed .author-image-block--full img', 'border-radius: 0; width: 100%'],
];

const screenRules = (fontFamily: string): StyleRule[] => [
  [':root', 'color-scheme: light'],
  [
    'body',
    `box-sizing: border-box; max-width: 44rem; margin: 0 auto; padding: 2rem 1.25rem 3rem; font-family: ${fontFamily}; font-size: 18px; line-height: 1.65; color: #111; background: #fff`,
  ],
  ['.print-unit', 'display: flow-root; scroll-margin-top: 1.5rem'],
  ['.print-unit + .print-unit', 'margin-top: 2.5rem'],
  ['.print-unit--blank', 'display: none'],
  ['h1, h2, h3', 'line-height: 1.25'],
  ['p', 'margin: 0 0 0.85em; text-align: start'],
  ['p.preview-paragraph-indented', 'margin: 0; text-indent: 1.6em'],
  ['p.preview-paragraph-no-indent', 'text-indent: 0'],
  ['p.preview-paragraph-spaced', 'margin-bottom: 0.85em; text-indent: 0'],
  LIST_PARAGRAPHS,
  ['figure', 'margin: 1rem 0'],
  ['figcaption', 'font-size: 0.85em; color: #555'],
  ['img', 'max-width: 100%; height: auto'],
  ['.print-cover-page', 'max-width: 22rem; margin: 0 auto; text-align: center'],
  ['.print-cover-page img', 'display: block; width: 100%; height: auto'],
  [
    '.print-title-page, .print-dedication-page, .print-epigraph-page, .print-part-opener',
    'text-align: center; padding: 1.5rem 0',
  ],
  [
    '.print-title-page p, .print-dedication-page p, .print-epigraph-page p, .print-part-label',
    'text-align: center',
  ],
  ['.print-title-heading', 'font-size: 1.85em; margin: 0 0 0.4em'],
  ['.print-title-subtitle', 'font-size: 1.05em; color: #333'],
  ['.print-title-author', 'margin: 1.5rem 0 0'],
  ['.print-copyright-page', 'font-size: 0.92em'],
  ['.print-dedication-page, .print-epigraph-page', 'font-style: italic'],
  ['.print-epigraph-page', 'max-width: 28em; margin: 0 auto'],
  ['.print-part-opener', 'border-block: 1px solid #ddd'],
  ['.print-part-label', 'font-size: 0.8em; text-transform: uppercase; color: #555'],
  ['.print-part-title', 'font-size: 1.6em; margin: 0.35em 0 0'],
  ['.print-part-description', 'max-width: 34em; margin: 1.25rem auto 0'],
  ['.print-part-description p', 'text-align: center'],
  ['.print-chapter-opener, .print-section-heading', 'font-size: 1.35em; margin: 0 0 1.25rem'],
  ['.print-full-page-image', 'max-width: 30rem; margin: 0 auto'],
  ['.print-full-page-image--bleed', 'max-width: none; margin: 0 -1.25rem'],
  ['.print-toc', 'max-width: 32rem; margin: 0 auto'],
  ['.print-toc .print-section-heading', 'text-align: center'],
  ['.print-toc-row', 'margin: 0.5rem 0'],
  ['.print-toc-row--part', 'font-weight: 650; margin-top: 1rem'],
  ['.print-toc-title', 'color: inherit; text-decoration: underline; text-underline-offset: 0.2em'],
  ['a:focus-visible', 'outline: 2px solid #333; outline-offset: 3px'],
  ['.scene-break', 'margin: 1.5rem 0; text-align: center'],
  ['.publication-page-break', 'clear: both; margin: 2rem auto; width: 4rem; border-top: 1px solid #ddd'],
  DROP_CAP,
  [
    'p.preview-dropcap::first-letter',
    'float: left; font-size: 3.15em; line-height: 0.82; margin-right: 0.08em; margin-top: 0.04em',
  ],
];

/**
 * The page numbers of a PDF. Unlike the browser's footer, they can be omitted on single pages: covers, title pages,
 * blank pages and images without a margin are counted, but show no number.
 */
export const PAGE_NUMBERS =
  '@page{@bottom-center{content:counter(page);height:0.35in;margin-top:-0.35in;font:8px sans-serif;color:#666}}' +
  '@page bleed{@bottom-center{content:none}}@page unnumbered{@bottom-center{content:none}}' +
  '.print-unit--cover,.print-unit--title,.print-unit--blank{page:unnumbered}';

export const buildPrintCss = (...request: Parameters<typeof printRules>): string =>
  writeStylesheet(printRules(...request));

export const buildHtmlScreenCss = (fontFamily: string): string => writeStylesheet(screenRules(fontFamily));
