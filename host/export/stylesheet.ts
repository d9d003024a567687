import { getAuthorImageExportCss } from '../../shared/text/authorImage';
import { buildEditorColorExportCss } from '../../shared/text/editorColors';

export type StyleRule = readonly [selector: string, declarations: string];

/** Gives an empty paragraph the height of a line, unless it is the last. Browsers would collapse it. */
const EMPTY_LINE: StyleRule = ['p:empty:not(:last-child)::before', 'content: "\\a0"'];

/** Wraps long words and lines of code. One wider than its page would make the browser shrink the whole printed book. */
const LONG_LINES: StyleRule[] = [
  ['body', 'overflow-wrap: anywhere'],
  ['pre', 'white-space: pre-wrap'],
];

/** Writes the rules as CSS, followed by the styles that any exported text may need. */
export const writeStylesheet = (rules: readonly StyleRule[]): string =>
  [...rules, ...LONG_LINES, EMPTY_LINE]
    .map(([selector, declarations]) => `${selector}{${declarations}}`)
    .join('') +
  getAuthorImageExportCss() +
  buildEditorColorExportCss();
