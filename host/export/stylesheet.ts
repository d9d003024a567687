import { getAuthorImageExportCss } from '../../shared/text/authorImage';
import { buildEditorColorExportCss } from '../../shared/text/editorColors';

export type StyleRule = readonly [selector: string, declarations: string];

/** Gives an empty paragraph the height of a line. Browsers would collapse it. */
const EMPTY_LINE: StyleRule = ['p:empty:not(:last-child)::before', 'content: "\\a0"'];

/** A word or a line of code wider than its page would make the browser shrink every page of a printed book. */
const LONG_LINES: StyleRule[] = [
  ['body', 'overflow-wrap: anywhere'],
  ['pre', 'white-space: pre-wrap'],
];

/** Writes the rules as CSS, followed by the styles for images and colors, which any exported text may need. */
export const writeStylesheet = (rules: readonly StyleRule[]): string =>
  [...rules, ...LONG_LINES, EMPTY_LINE]
    .map(([selector, declarations]) => `${selector}{${declarations}}`)
    .join('') +
  getAuthorImageExportCss() +
  buildEditorColorExportCss();
