import { bookSectionDefinitions } from '../../../shared/bookSections';
import { type BookStructureNode, buildBookStructure } from '../../../shared/bookStructure';
import type { DocumentRecord } from '../../../shared/records';
import { isEmptyTitlePageDocument } from './titlePages';

export type BookMatterRegion = 'front' | 'manuscript' | 'back';
export type BookWritingRegions = Record<BookMatterRegion, BookStructureNode[]>;

export const BACK_MATTER_KINDS = ['epilogue', 'afterword', 'acknowledgements', 'about_author', 'also_by'];
export const COPYRIGHT_KINDS = bookSectionDefinitions
  .map(({ kind }) => kind)
  .filter((kind) => isCopyrightSectionKind(kind));

type Kind = string | null | undefined;

export function isCopyrightSectionKind(kind: Kind): boolean {
  return kind === 'copyright' || !!kind?.startsWith('copyright_');
}

export const isBackMatterSectionKind = (kind: Kind): boolean => !!kind && BACK_MATTER_KINDS.includes(kind);

export const isFrontMatterSectionKind = (kind: Kind): boolean =>
  bookSectionDefinitions.some((definition) => definition.kind === kind && definition.frontMatter);

/** The kind decides, never the place among the book's documents. */
export function resolveBookMatterRegion(
  document: Pick<DocumentRecord, 'type' | 'sectionKind'>,
): BookMatterRegion {
  if (document.type === 'chapter' || document.type === 'part') return 'manuscript';
  if (isBackMatterSectionKind(document.sectionKind)) return 'back';
  return isFrontMatterSectionKind(document.sectionKind) ? 'front' : 'manuscript';
}

export const isVisibleInWritingSidebar = (document: DocumentRecord): boolean =>
  !isEmptyTitlePageDocument(document);

export const filterWritingSidebarNodes = (nodes: BookStructureNode[]): BookStructureNode[] =>
  nodes.filter((node) => isVisibleInWritingSidebar(node.document));

export function getBookWritingRegions(structure: BookStructureNode[]): BookWritingRegions {
  const region = (name: BookMatterRegion) =>
    structure.filter((node) => resolveBookMatterRegion(node.document) === name);
  return {
    front: filterWritingSidebarNodes(region('front')),
    manuscript: region('manuscript'),
    back: region('back'),
  };
}

/** The book's documents as the writing sidebar lists them. */
export function getBookWritingDocuments(
  bookId: string,
  documents: readonly DocumentRecord[],
): DocumentRecord[] {
  const { front, manuscript, back } = getBookWritingRegions(buildBookStructure(bookId, documents));
  return [...front, ...manuscript, ...back].flatMap((node) => [
    node.document,
    ...filterWritingSidebarNodes(node.children).map((child) => child.document),
  ]);
}
