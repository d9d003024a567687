import { getAuthorImageExportCss } from '../../shared/text/authorImage';
import { buildEditorColorExportCss } from '../../shared/text/editorColors';

export type StyleRule = readonly [selector: string, declarations: string];

/** An empty line that an author left between two paragraphs. */
const EMPTY_LINE: StyleRule = ['p:empty:not(:last-child)::before', 'content: "\\a0"'];

/** A word or a line of code wider than its page would make the browser shrink every page of a printed book. */
const LONG_LINES: StyleRule[] = [
  ['body', 'overflow-wrap: anywhere'],
  ['pre', 'white-space: pre-wrap'],
];

/** The rules in their order, then those of the images and colours that every exported text may hold. */
export const writeStylesheet = (rules: readonly StyleRule[]): string =>
  [...rules, ...LONG_LINES, EMPTY_LINE]
    .map(([selector, declarations]) => `${selector}{${declarations}}`)
    .join('') +
  getAuthorImageExportCss() +
  buildEditorColorExportCss();
