/** How a document of a book is printed: its layout, and whether it is front matter, body or back matter. */

import type { DocumentRecord } from '../records';
import { bookSectionDefinitions } from './bookSections';
import { getBookChildren } from './bookStructure';

export type PrintLayout =
  | 'title'
  | 'copyright'
  | 'dedication'
  | 'epigraph'
  | 'full_page_image'
  | 'part'
  | 'chapter'
  | 'prose'
  // "cover", "blank" and "toc" are only for generated pages.
  | 'cover'
  | 'blank'
  | 'toc';
export type PrintRole = 'front' | 'body' | 'back';
export type PrintBreak = 'always' | 'recto' | 'auto';
export type BookMatterRegion = 'front' | 'manuscript' | 'back';

type Kind = string | null | undefined;

export const isCopyrightSectionKind = (kind: Kind): boolean =>
  kind === 'copyright' || !!kind?.startsWith('copyright_');

export const COPYRIGHT_KINDS: readonly string[] = bookSectionDefinitions
  .map(({ kind }) => kind)
  .filter(isCopyrightSectionKind);
const BACK_MATTER_KINDS: readonly string[] = [
  'epilogue',
  'afterword',
  'acknowledgements',
  'about_author',
  'also_by',
];

export const isBackMatterSectionKind = (kind: Kind): boolean => !!kind && BACK_MATTER_KINDS.includes(kind);

export const isFrontMatterSectionKind = (kind: Kind): boolean =>
  bookSectionDefinitions.some((definition) => definition.kind === kind && definition.frontMatter);

const LAYOUT_BY_KIND: Record<string, PrintLayout> = {
  title_page: 'title',
  dedication: 'dedication',
  epigraph: 'epigraph',
  full_page_image: 'full_page_image',
  ...Object.fromEntries(COPYRIGHT_KINDS.map((kind) => [kind, 'copyright'])),
};

export function resolvePrintLayout(documentType: string, sectionKind: Kind): PrintLayout {
  if (documentType === 'chapter' || documentType === 'part') return documentType;
  return LAYOUT_BY_KIND[sectionKind ?? ''] ?? 'prose';
}

export function resolvePrintRole(documentType: string, sectionKind: Kind): PrintRole {
  if (documentType === 'chapter' || documentType === 'part') return 'body';
  if (isBackMatterSectionKind(sectionKind)) return 'back';
  return isFrontMatterSectionKind(sectionKind) ? 'front' : 'body';
}

export const resolveBreakBefore = (layout: PrintLayout): PrintBreak =>
  layout === 'part' || layout === 'chapter' ? 'recto' : 'always';

/** The region of a document depends only on its type and section kind, not on its position in the book. */
export function resolveBookMatterRegion({
  type,
  sectionKind,
}: Pick<DocumentRecord, 'type' | 'sectionKind'>): BookMatterRegion {
  const role = resolvePrintRole(type, sectionKind);
  return role === 'body' ? 'manuscript' : role;
}

const isTitlePageSection = (document: DocumentRecord): boolean =>
  document.type === 'section' && document.sectionKind === 'title_page';

/** Matches the HTML of an empty page, which may be one paragraph with only white space and line breaks. */
const EMPTY_PAGE = /^(<p>(\s|&nbsp;|<br\s*(\/\s*)?>)*<\/p>)?$/i;

export const isCustomTitlePageContent = (content: string | null | undefined): boolean =>
  !EMPTY_PAGE.test((content ?? '').trim());

export const isCustomTitlePageDocument = (document: DocumentRecord): boolean =>
  isTitlePageSection(document) && isCustomTitlePageContent(document.content);

export const isEmptyTitlePageDocument = (document: DocumentRecord): boolean =>
  isTitlePageSection(document) && !isCustomTitlePageContent(document.content);

export const listCustomTitlePageDocuments = (
  bookId: string,
  documents: readonly DocumentRecord[],
): DocumentRecord[] => getBookChildren(bookId, null, documents).filter(isCustomTitlePageDocument);
