import { buildBookStructure } from '../../../shared/bookStructure';
import { resolveManuscriptId } from '../../../shared/documentBooks';
import type { DocumentRecord } from '../../../shared/records';
import { COPYRIGHT_KINDS, getBookWritingRegions } from '../../books/tree/regions';

export type WritingAnalysisScope = 'chapter' | 'book';

export interface WritingAnalysisInput {
  documents: readonly DocumentRecord[];
  projectId: string | null;
  bookId: string | null;
  documentId: string | null;
  scope: WritingAnalysisScope;
}

/** Pages of a book that hold no prose of the author's. */
const WITHOUT_PROSE = new Set([
  'title_page',
  'dedication',
  'epigraph',
  'full_page_image',
  ...COPYRIGHT_KINDS,
]);

/** What an analysis of the chapter, or of the book in reading order, is made from. */
export function resolveWritingAnalysisDocuments(input: WritingAnalysisInput): DocumentRecord[] {
  const { bookId, documentId, scope } = input;
  const documents = input.documents.filter(({ projectId }) => projectId === input.projectId);
  if (scope === 'book') return bookId ? proseOfBook(bookId, documents) : [];
  const document = documents.find(({ id }) => id === documentId);
  const isText =
    document &&
    !['manuscript', 'part'].includes(document.type) &&
    document.sectionKind !== 'full_page_image' &&
    (!bookId || resolveManuscriptId(document, documents) === bookId);
  return isText ? [document] : [];
}

function proseOfBook(bookId: string, documents: DocumentRecord[]): DocumentRecord[] {
  const { front, manuscript, back } = getBookWritingRegions(buildBookStructure(bookId, documents));
  return [...front, ...manuscript, ...back]
    .flatMap(({ document, children }) => [document, ...children.map((child) => child.document)])
    .filter(
      ({ type, sectionKind }) =>
        type === 'chapter' || (type === 'section' && !WITHOUT_PROSE.has(sectionKind ?? '')),
    );
}
