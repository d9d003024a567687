/** Splits a book into print units, such as a title page or a chapter, and writes their HTML. */

import { isCustomTitlePageContent, type PrintLayout, type PrintRole } from '../books/bookMatter';
import { languageOfCapitals } from '../locales';
import { type HtmlElement, type HtmlNode, parseHtmlFragment } from '../text/htmlFragment';
import { classNames, isElement, isSceneBreak, textContent } from '../text/tree';
import { escapePrintHtml, writeXhtml } from '../text/xml';
import type { PreviewBook, PreviewSection } from './previewBook';
import { buildTitlePageInnerHtml, type TitlePageBook } from './titlePage';

/** "force-generated" replaces the author's own title page with a generated one. */
export type TitlePageMode = 'auto' | 'force-generated';

export interface PrintUnit
  extends Pick<
    PreviewSection,
    | 'id'
    | 'title'
    | 'layout'
    | 'role'
    | 'breakBefore'
    | 'showHeading'
    | 'suppressFolioOnOpener'
    | 'blankVersoAfter'
    | 'paragraphStyle'
    | 'partStructured'
    | 'imagePageClasses'
  > {
  partTitle?: string | null;
  /** The word "Part", translated. Printed above the title of a part that isn't `partStructured`. */
  partLabel?: string;
  partDescriptionHtml?: string;
  contentHtml: string;
  runningHead: string | null;
  /** Whether the first paragraph starts with a drop cap. */
  dropCap: boolean;
}

export interface PrintUnitOptions {
  dropCap?: boolean;
  includeToc?: boolean;
  /** Generate a title page for a book without one. */
  includeFallbackTitle?: boolean;
  titlePageMode?: TitlePageMode;
  includeCovers?: boolean;
}

const generatedUnit = (
  unit: Pick<PrintUnit, 'id' | 'layout' | 'title' | 'role' | 'contentHtml'> & Partial<PrintUnit>,
): PrintUnit => ({
  breakBefore: 'always',
  showHeading: false,
  suppressFolioOnOpener: true,
  blankVersoAfter: false,
  paragraphStyle: 'spaced',
  runningHead: null,
  dropCap: false,
  ...unit,
});

/** The title pages that the author has written, or else the first empty one, which gets the book's title and author. */
export function printedTitlePages(
  sections: readonly PreviewSection[],
  titlePageMode: TitlePageMode = 'auto',
): PreviewSection[] {
  const pages = titlePageMode === 'auto' ? sections.filter(({ layout }) => layout === 'title') : [];
  const written = pages.filter(({ content }) => isCustomTitlePageContent(content));
  return written.length > 0 ? written : pages.slice(0, 1);
}

export function buildPrintUnits(book: PreviewBook, options: PrintUnitOptions = {}): PrintUnit[] {
  const { includeToc = false, includeFallbackTitle = false, includeCovers = true } = options;
  const isGenerated = options.titlePageMode === 'force-generated';
  const titlePages = printedTitlePages(book.sections, options.titlePageMode);
  const sections = book.sections.filter(
    (section) => section.layout !== 'title' || titlePages.includes(section),
  );
  const entries = includeToc ? book.sections.filter(isTocEntry) : [];
  const bodyStart = sections.find((section) => section.role === 'body' || isTocEntry(section));
  return [
    ...(includeCovers ? coverUnits(book, 'front') : []),
    ...(isGenerated || (titlePages.length === 0 && includeFallbackTitle)
      ? withBlankVerso(titleUnit(book))
      : []),
    ...sections.flatMap((section) => [
      ...(section === bodyStart && entries.length > 0 ? [buildTocUnit(entries, book.labels.contents)] : []),
      ...withBlankVerso(sectionUnit(section, book, options.dropCap ?? false)),
    ]),
    ...(includeCovers ? coverUnits(book, 'back') : []),
  ];
}

const isTocEntry = ({ layout }: { layout: PrintLayout }): boolean =>
  layout === 'chapter' || layout === 'part';

function coverUnits(book: PreviewBook, side: 'front' | 'back'): PrintUnit[] {
  const path = book.covers[side];
  if (!path) return [];
  const name = `${side === 'front' ? 'Front' : 'Back'} cover: ${book.title}`;
  const contentHtml = `<img src="${escapePrintHtml(path)}" alt="${escapePrintHtml(name)}" />`;
  return [
    generatedUnit({ id: `cover:${side}`, layout: 'cover', title: book.title, role: side, contentHtml }),
  ];
}

const titleUnit = (book: PreviewBook): PrintUnit =>
  generatedUnit({
    id: `synthetic-title:${book.title}`,
    layout: 'title',
    title: book.title,
    role: 'front',
    contentHtml: buildTitlePageInnerHtml(book),
    blankVersoAfter: true,
  });

const withBlankVerso = (unit: PrintUnit): PrintUnit[] =>
  unit.blankVersoAfter ? [unit, blankUnit(`blank-after:${unit.id}`, unit.role)] : [unit];

const blankUnit = (id: string, role: PrintRole): PrintUnit =>
  generatedUnit({ id, layout: 'blank', title: '', role, contentHtml: '' });

function sectionUnit(section: PreviewSection, book: PreviewBook, dropCap: boolean): PrintUnit {
  const { content, partIncludeDescription, documentType, sectionKind, ...unit } = section;
  const isText = section.layout === 'chapter' || section.layout === 'prose';
  const isUnwritten = section.layout === 'title' && !isCustomTitlePageContent(content);
  return {
    ...unit,
    partLabel: book.labels.part,
    contentHtml: isUnwritten ? buildTitlePageInnerHtml(book) : content || '<p></p>',
    runningHead: isText ? section.title : book.title,
    dropCap: dropCap && isText && section.role !== 'front',
  };
}

/** Shown in the table of contents until the page number of a chapter is known. */
export const TOC_FOLIO_PLACEHOLDER = '—';

const buildTocUnit = (
  entries: readonly Pick<PreviewSection, 'id' | 'title' | 'layout'>[],
  title: string,
): PrintUnit =>
  generatedUnit({
    id: 'auto-toc',
    layout: 'toc',
    title,
    role: 'front',
    contentHtml: entries.map(tocRow).join(''),
    runningHead: title,
    showHeading: true,
    suppressFolioOnOpener: false,
  });

function tocRow({ id, title, layout }: Pick<PreviewSection, 'id' | 'title' | 'layout'>): string {
  const target = escapePrintHtml(id);
  return (
    `<div class="${tocRowClass(layout)}" data-toc-target="${target}">` +
    `<span class="print-toc-title">${escapePrintHtml(title)}</span><span class="print-toc-leader"></span>` +
    `<span class="print-toc-folio" data-toc-folio="${target}">${TOC_FOLIO_PLACEHOLDER}</span></div>`
  );
}

const tocRowClass = (layout: PrintLayout): string =>
  layout === 'part' ? 'print-toc-row print-toc-row--part' : 'print-toc-row';

const wrapToc = (title: string, rows: string): string =>
  `<div class="print-toc"><h2 class="print-section-heading">${escapePrintHtml(title)}</h2>${rows}</div>`;

const wrapCenteredMatter = (className: string, html: string): string =>
  `<div class="${className}">${html}</div>`;

/** Adds the CSS classes for paragraph style and drop cap to a text's paragraphs. The preview has its own version. */
export type SetParagraphs = (
  contentHtml: string,
  paragraphStyle: 'indented' | 'spaced',
  dropCap: boolean,
) => string;

/** The HTML of one unit. Its content must be sanitized already. */
export function renderPrintUnitHtml(
  unit: PrintUnit,
  book: TitlePageBook,
  setParagraphs: SetParagraphs = applyParagraphClasses,
): string {
  const classed = (html: string) => setParagraphs(html, 'spaced', false);
  switch (unit.layout) {
    case 'cover':
      return wrapCenteredMatter('print-cover-page', unit.contentHtml);
    case 'blank':
      return BLANK_PAGE_HTML;
    case 'title': {
      const html = unit.contentHtml || buildTitlePageInnerHtml(book);
      return html.includes('class="print-title-page"') ? html : wrapCenteredMatter('print-title-page', html);
    }
    case 'copyright':
    case 'dedication':
    case 'epigraph':
      return wrapCenteredMatter(`print-${unit.layout}-page`, classed(unit.contentHtml));
    case 'full_page_image':
      return wrapCenteredMatter(imagePageClasses(unit), unit.contentHtml || '<p></p>');
    case 'part':
      return wrapCenteredMatter('print-part-opener', partOpener(unit, classed));
    case 'toc':
      return wrapToc(unit.title, unit.contentHtml);
    default:
      return heading(unit) + setParagraphs(unit.contentHtml, unit.paragraphStyle, unit.dropCap);
  }
}

/** An image with a text below it is never printed without margins, or the text would be at the paper's edge. */
function imagePageClasses({ imagePageClasses: names = '', contentHtml }: PrintUnit): string {
  const hasText = parseHtmlFragment(contentHtml).some(
    (node) => isElement(node) && node.name !== 'figure' && textContent(node).trim(),
  );
  return hasText ? names.replace(' print-full-page-image--bleed', '') : names;
}

export const BLANK_PAGE_HTML = '<div class="print-blank-page" aria-hidden="true"></div>';

function heading({ showHeading, layout, title }: PrintUnit): string {
  const name = layout === 'chapter' ? 'print-chapter-opener' : 'print-section-heading';
  return showHeading ? `<h2 class="${name}">${escapePrintHtml(title)}</h2>` : '';
}

/** The `lang` attribute of a part's label: labels are shown in capitals, where Greek text needs it. */
export const languageOfLabel = (text: string): string => (languageOfCapitals(text) ? ' lang="el"' : '');

function partOpener(unit: PrintUnit, classed: (html: string) => string): string {
  const label = (text: string) =>
    `<p class="print-part-label"${languageOfLabel(text)}>${escapePrintHtml(text)}</p>`;
  const title = (text: string) => `<h1 class="print-part-title">${escapePrintHtml(text)}</h1>`;
  if (!unit.partStructured) return label(unit.partLabel ?? '') + title(unit.title);
  const description = unit.partDescriptionHtml
    ? wrapCenteredMatter('print-part-description', classed(unit.partDescriptionHtml))
    : '';
  return (unit.partTitle ? label(unit.title) + title(unit.partTitle) : title(unit.title)) + description;
}

/**
 * Adds the class of the paragraph style to all paragraphs except scene breaks. The drop cap goes to the first paragraph
 * on the top level, not to a quote or list before it.
 */
export function applyParagraphClasses(
  contentHtml: string,
  paragraphStyle: 'indented' | 'spaced',
  dropCap: boolean,
): string {
  let isDropCapDue = dropCap;
  const withClasses = (paragraph: HtmlElement, isInText: boolean): HtmlElement => {
    const { class: _, ...attributes } = paragraph.attributes;
    const names = [...classNames(paragraph), `preview-paragraph-${paragraphStyle}`];
    if (isDropCapDue && isInText && textContent(paragraph).trim()) {
      names.push('preview-dropcap');
      isDropCapDue = false;
    }
    return { ...paragraph, attributes: { class: [...new Set(names)].join(' '), ...attributes } };
  };
  const visit = (nodes: readonly HtmlNode[], isInText: boolean): HtmlNode[] =>
    nodes.map((node) => {
      if (!isElement(node)) return node;
      const element = node.name === 'p' && !isSceneBreak(node) ? withClasses(node, isInText) : node;
      return { ...element, children: visit(element.children, false) };
    });
  return writeXhtml(visit(parseHtmlFragment(contentHtml), true));
}

const BREAK_CLASSES = {
  recto: 'print-break-before print-break-before--recto',
  always: 'print-break-before',
  auto: '',
} as const;

/** Yields the body of an HTML or PDF export in sections: with its photos, a book may exceed the limit for strings. */
export function* printExportSections(
  book: PreviewBook,
  { dropCap, includeToc, titlePageMode }: Pick<PrintUnitOptions, 'dropCap' | 'includeToc' | 'titlePageMode'>,
): Generator<string> {
  const units = buildPrintUnits(book, { dropCap, includeToc, titlePageMode, includeFallbackTitle: true });
  const anchors = new Map(units.map((unit, index) => [unit.id, `publication-${index + 1}`]));
  for (const [index, unit] of units.entries()) {
    // What follows a blank page must not be printed on it.
    const isAfterBlank = units[index - 1]?.layout === 'blank';
    const breakBefore = unit.breakBefore === 'auto' && isAfterBlank ? 'always' : unit.breakBefore;
    const html =
      unit.layout === 'toc'
        ? buildStaticExportTocHtml(unit.title, units, anchors)
        : renderPrintUnitHtml(unit, book);
    const name = `print-unit print-unit--${unit.layout} ${BREAK_CLASSES[breakBefore]}`;
    yield `<section id="publication-${index + 1}" class="${name}">${html}</section>`;
  }
}

/** The table of contents of an export. Its rows are links, without page numbers. */
function buildStaticExportTocHtml(
  title: string,
  units: readonly PrintUnit[],
  anchorByUnitId: ReadonlyMap<string, string>,
): string {
  const rows = units.filter(isTocEntry).map((entry) => {
    const anchor = anchorByUnitId.get(entry.id);
    const link = `<a class="print-toc-title" href="#${anchor}">${escapePrintHtml(entry.title)}</a>`;
    return anchor ? `<div class="${tocRowClass(entry.layout)}">${link}</div>` : '';
  });
  return wrapToc(title, rows.join(''));
}
