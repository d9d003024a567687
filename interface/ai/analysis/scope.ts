import { buildBookStructure } from '../../../shared/books/bookStructure';
import { resolveManuscriptId } from '../../../shared/books/documentBooks';
import { COPYRIGHT_KINDS, getBookWritingRegions } from '../../../shared/books/writingOrder';
import type { DocumentRecord, StyleProfileRecord } from '../../../shared/records';
import { htmlToText } from '../../../shared/text/htmlToText';
import type { WritingAnalysisScope } from '../../session/pageProperties';

export interface WritingAnalysisInput {
  documents: readonly DocumentRecord[];
  projectId: string | null;
  bookId: string | null;
  documentId: string | null;
  scope: WritingAnalysisScope;
}

/** The sections of a book that contain no prose by its author. */
const WITHOUT_PROSE = new Set([
  'title_page',
  'dedication',
  'epigraph',
  'full_page_image',
  ...COPYRIGHT_KINDS,
]);

/** Returns the documents to analyse: the open one, or the book's prose in reading order. */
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

/** Whether a style profile was made from exactly these documents, even if their text has changed since. */
export const matchesWritingAnalysisScope = (
  profile: StyleProfileRecord | null,
  documents: readonly DocumentRecord[],
): profile is StyleProfileRecord =>
  profile !== null &&
  documents.length > 0 &&
  profile.sourceDocumentIds.length === documents.length &&
  documents.every(({ projectId }) => projectId === profile.projectId) &&
  profile.sourceDocumentIds.every((sourceId) => documents.some(({ id }) => id === sourceId));

/** The open document's text in the editor. The stored text may be older. */
interface LiveText {
  documentId: string | null;
  text: string;
}

export const writingAnalysisText = (documents: readonly DocumentRecord[], live: LiveText): string =>
  documents.map(({ id, content }) => (live.documentId === id ? live.text : htmlToText(content))).join('\n\n');
