/*
 * Puts a book's documents into writing order: front matter, manuscript, back matter. The tree from
 * `buildBookStructure` is split into these regions, and then joined and flattened into one list.
 * Exports of `bookMatter` are passed on for callers that need the regions as well.
 */
import type { DocumentRecord } from '../records';
import { type BookMatterRegion, isEmptyTitlePageDocument, resolveBookMatterRegion } from './bookMatter';
import { type BookStructureNode, buildBookStructure } from './bookStructure';

export {
  COPYRIGHT_KINDS,
  isBackMatterSectionKind,
  isCopyrightSectionKind,
  isFrontMatterSectionKind,
  resolveBookMatterRegion,
} from './bookMatter';

/**
 * A record over all regions, so a region added to the type must also be filled in below.
 */
type BookWritingRegions = Record<BookMatterRegion, BookStructureNode[]>;

/** Removes empty title pages: a generated one is printed instead, and the sidebar always lists that. */
export const filterWritingSidebarNodes = (nodes: BookStructureNode[]): BookStructureNode[] =>
  nodes.filter(({ document }) => !isEmptyTitlePageDocument(document));

export function getBookWritingRegions(structure: BookStructureNode[]): BookWritingRegions {
  // Filtering keeps the sorted order within a region. Only top-level nodes are assigned; the
  // children of a part go wherever the part goes.
  const region = (name: BookMatterRegion) =>
    structure.filter((node) => resolveBookMatterRegion(node.document) === name);
  return {
    front: filterWritingSidebarNodes(region('front')),
    manuscript: region('manuscript'),
    back: region('back'),
  };
}

/** The book's documents in the order of the writing sidebar. */
export function getBookWritingDocuments(
  bookId: string,
  documents: readonly DocumentRecord[],
): DocumentRecord[] {
  const { front, manuscript, back } = getBookWritingRegions(buildBookStructure(bookId, documents));
  // Each part comes directly before its children. These weren't filtered with the regions, so
  // empty title pages among them are removed here.
  return [...front, ...manuscript, ...back].flatMap((node) => [
    node.document,
    ...filterWritingSidebarNodes(node.children).map((child) => child.document),
  ]);
}
