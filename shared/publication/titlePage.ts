/*
 * Builds the HTML of a title page as one string, with the book's details escaped so that "&" or
 * "<" stays text.
 */
import { escapePrintHtml } from '../text/xml';

export interface TitlePageBook {
  title: string;
  subtitle?: string | null;
  author?: string | null;
}

/** Generates a title page. Used unless the author's own one is printed. */
export function buildTitlePageInnerHtml({ title, subtitle, author }: TitlePageBook): string {
  // A missing or blank detail gives an empty string, so no empty paragraph takes up space.
  const line = (name: string, text: string | null | undefined) =>
    text?.trim() ? `<p class="print-title-${name}">${escapePrintHtml(text.trim())}</p>` : '';
  return [
    '<div class="print-title-page">',
    `  <h1 class="print-title-heading">${escapePrintHtml(title)}</h1>`,
    `  ${line('subtitle', subtitle)}`,
    `  ${line('author', author)}`,
    '</div>',
  ].join('\n');
}
