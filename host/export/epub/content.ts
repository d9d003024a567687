import { isCopyrightSectionKind } from '../../../shared/books/bookMatter';
import type { PreviewSection } from '../../../shared/publication/previewBook';
import { languageOfLabel } from '../../../shared/publication/printUnits';
import { escapeHtml } from '../../../shared/text/xml';

export const XHTML_TYPE = 'application/xhtml+xml';

/** A page of the ePUB; `title` appears in the table of contents. */
export interface EpubContentItem {
  id: string;
  href: string;
  title: string;
  xhtml: string;
}

export const xhtmlPage = (title: string, body: string): string =>
  [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE html>',
    '<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops" lang="und" xml:lang="und">',
    '<head>',
    '<meta charset="UTF-8"/>',
    `<title>${escapeHtml(title)}</title>`,
    '<link rel="stylesheet" type="text/css" href="styles.css"/>',
    '</head>',
    '<body>',
    body,
    '</body>',
    '</html>',
    '',
  ].join('\n');

export const buildEpubXhtml = (title: string, semanticType: string, bodyHtml: string): string =>
  xhtmlPage(title, `<section epub:type="${semanticType}">${bodyHtml}</section>`);

/** The section kinds whose name is also their `epub:type`. */
const KNOWN_KINDS = [
  'dedication',
  'epigraph',
  'foreword',
  'preface',
  'introduction',
  'prologue',
  'epilogue',
  'afterword',
];

export function epubSemanticType({
  layout,
  sectionKind,
  role,
}: Pick<PreviewSection, 'layout' | 'sectionKind' | 'role'>): string {
  if (layout === 'part' || layout === 'chapter') return layout;
  if (isCopyrightSectionKind(sectionKind)) return 'copyright-page';
  if (sectionKind === 'acknowledgements') return 'acknowledgments';
  return sectionKind && KNOWN_KINDS.includes(sectionKind) ? sectionKind : `${role}matter`;
}

/** The HTML of a section. `embed` converts the author's text and packs its images. */
export function sectionBody(section: PreviewSection, embed: (html: string) => string): string {
  const heading = (text: string) => `<h1>${escapeHtml(text)}</h1>`;
  const title = section.showHeading || section.layout === 'part' ? heading(section.title) : '';
  if (section.layout !== 'part') return title + embed(section.content || '<p></p>');
  if (!section.partStructured) return title;
  const label = `<p class="part-label"${languageOfLabel(section.title)}>${escapeHtml(section.title)}</p>`;
  const description = embed(section.partDescriptionHtml);
  return [
    '<div class="part-opener">',
    section.partTitle ? label + heading(section.partTitle) : title,
    description && `<div class="part-description">${description}</div>`,
    '</div>',
  ].join('');
}
