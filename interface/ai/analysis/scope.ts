import { buildBookStructure } from '../../../shared/books/bookStructure';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import { COPYRIGHT_KINDS, getBookWritingRegions } from '../../../shared/books/writingOrder';
import type { DocumentRecord, StyleProfileRecord } from '../../../shared/records';
import { htmlToText } from '../../../shared/text/htmlToText';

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

/** Whether a profile speaks for exactly these documents, whatever was written in them since. */
export const matchesWritingAnalysisScope = (
  profile: StyleProfileRecord | null,
  documents: readonly DocumentRecord[],
): profile is StyleProfileRecord =>
  profile !== null &&
  documents.length > 0 &&
  profile.sourceDocumentIds.length === documents.length &&
  documents.every(({ projectId }) => projectId === profile.projectId) &&
  profile.sourceDocumentIds.every((sourceId) => documents.some(({ id }) => id === sourceId));

/** The text of a document as it is being written, where the stored one may be older. */
export interface LiveText {
  documentId: string;
  text: string;
}

const BETWEEN_DOCUMENTS = '\n\n';

const textOf = ({ id, content }: DocumentRecord, live: LiveText | null): string =>
  live?.documentId === id ? live.text : htmlToText(content);

export const writingAnalysisText = (documents: readonly DocumentRecord[], live: LiveText | null): string =>
  documents.map((document) => textOf(document, live)).join(BETWEEN_DOCUMENTS);

/** The document that a passage of that text comes from, and what it is there. */
export function findAnalyzedPassage(
  documents: readonly DocumentRecord[],
  live: LiveText | null,
  passage: { from: number; to: number },
): { documentId: string; from: number; text: string } | null {
  let start = 0;
  for (const document of documents) {
    const text = textOf(document, live);
    const from = passage.from - start;
    if (from < text.length)
      return { documentId: document.id, from, text: text.slice(from, passage.to - start) };
    start += text.length + BETWEEN_DOCUMENTS.length;
  }
  return null;
}
