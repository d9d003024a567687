import type { SetParagraphs } from '../../shared/publication/printUnits';

/** Parses HTML in a `template`, where no image loads and no script runs. */
export function parseInertly(html: string): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = html;
  return template.content;
}

export function serialize(content: DocumentFragment): string {
  const template = document.createElement('template');
  template.content.append(content);
  return template.innerHTML;
}

const FLUSH_AFTER = 'h1, h2, h3, h4, h5, h6, figure, blockquote, hr, ul, ol, pre, table, p:has(img)';

/** The first paragraph, and one after a heading, image, list and the like, has no first-line indent. */
const shouldSkipParagraphIndent = (previousBlock: Element | null): boolean =>
  !previousBlock || previousBlock.matches(FLUSH_AFTER);

interface ParagraphSetting {
  paragraphStyle: 'indented' | 'spaced';
  dropCap: boolean;
  /** No indent for the very first paragraph. False in a reading column, where a text may begin without a heading. */
  isFirstFlush: boolean;
}

/** Adds CSS classes for indents and the drop cap to the top-level paragraphs of a text. */
export function setParagraphs(
  content: DocumentFragment,
  { paragraphStyle, dropCap, isFirstFlush }: ParagraphSetting,
): void {
  if (!content.firstElementChild) content.append(parseInertly('<p>&nbsp;</p>'));
  let isDropCapDue = dropCap;
  for (const element of content.children) {
    if (element.localName !== 'p' || element.classList.contains('scene-break')) continue;
    element.classList.add(`preview-paragraph-${paragraphStyle}`);
    const before = element.previousElementSibling;
    const isFlush = before || isFirstFlush ? shouldSkipParagraphIndent(before) : false;
    if (paragraphStyle === 'indented' && isFlush) element.classList.add('preview-paragraph-no-indent');
    if (isDropCapDue && element.textContent.trim()) {
      element.classList.add('preview-dropcap');
      isDropCapDue = false;
    }
  }
}

/** `setParagraphs` in the form that `renderPrintUnitHtml` expects. */
export const setParagraphsOfUnit: SetParagraphs = (html, paragraphStyle, dropCap) => {
  const content = parseInertly(html);
  setParagraphs(content, { paragraphStyle, dropCap, isFirstFlush: true });
  return serialize(content);
};
