import { getAuthorImageExportCss } from '../../shared/text/authorImage';
import { buildEditorColorExportCss } from '../../shared/text/editorColors';

export type StyleRule = readonly [selector: string, declarations: string];

/** The rules in their order, then those of the images and colours that every exported text may hold. */
export const writeStylesheet = (rules: readonly StyleRule[]): string =>
  rules.map(([selector, declarations]) => `${selector}{${declarations}}`).join('') +
  getAuthorImageExportCss() +
  buildEditorColorExportCss();
