import type { PreviewPreset } from '../../../shared/publication/presets';
import { type StyleRule, writeStylesheet } from '../stylesheet';

const rules = ({ fontFamily, fontSize, lineHeight }: PreviewPreset): StyleRule[] => [
  [
    'body',
    `font-family: ${fontFamily}; font-size: ${fontSize}; line-height: ${lineHeight}; color: #111; margin: 0; padding: 1.2em`,
  ],
  ['h1, h2', 'page-break-after: avoid'],
  ['p', 'margin: 0 0 0.85em'],
  ['a', 'color: inherit; text-decoration: underline'],
  ['figure', 'margin: 1em 0'],
  ['img', 'max-width: 100%; height: auto'],
  ['figcaption', 'font-size: 0.85em; color: #555; margin-top: 0.35em'],
  ['.publication-page-break', 'break-after: page; page-break-after: always; height: 0'],
  ['.publication-page-break + *', 'break-before: page; page-break-before: always'],
  // Many e-readers lay a text out in columns, where a page break has no effect. The others ignore this.
  ['.publication-page-break:not(:last-child)', 'break-before: column'],
  [
    '.title-page',
    'min-height: 80vh; display: flex; flex-direction: column; align-items: center; justify-content: center; text-align: center',
  ],
  // Full width, so that lines aligned to the left or right are at the edge of the page.
  ['.title-page p', 'width: 100%'],
  ['.cover-page', 'margin: 0; padding: 0; text-align: center'],
  ['.cover-page img', 'display: block; margin: 0 auto; max-height: 100vh; max-width: 100%'],
  ['.scene-break', 'text-align: center; margin: 1.4em 0; page-break-inside: avoid'],
  [
    '.part-opener',
    'text-align: center; min-height: 70vh; display: flex; flex-direction: column; align-items: center; justify-content: center',
  ],
  ['.part-label', 'font-size: .75em; text-transform: uppercase; letter-spacing: .15em'],
  ['.part-description', 'max-width: 34em; margin-top: 1.5em'],
];

export const buildEpubStyles = (preset: PreviewPreset): string => writeStylesheet(rules(preset));
