/** Describes documents and books for AI prompts, with excerpts of limited length. */
import type { AIBookScope } from '../../shared/books/bookStory';
import { buildBookStructure, flattenBookChapters, sumWords } from '../../shared/books/bookStructure';
import type { DocumentRecord, ProjectRecord, StyleProfileRecord } from '../../shared/records';
import { htmlToText } from '../../shared/text/htmlToText';

const MAX_CHAPTER_CHARS = 14_000;
const MAX_BOOK_SECTION_EXCERPT = 900;
const MAX_HOME_DOC_EXCERPT = 500;
const MOST_LISTED = 10;
const MOST_SAMPLES = 6;

export const grouped = (count: number): string => count.toLocaleString();

export function truncateText(value: string, maxChars: number): string {
  const text = value.trim();
  return text.length <= maxChars ? text : `${text.slice(0, maxChars).trimEnd()}…`;
}

const excerptFromDocument = ({ content }: DocumentRecord, maxChars: number): string =>
  truncateText(htmlToText(content), maxChars) || '(empty)';

const formatDocumentLine = ({ title, type, wordCount, status }: DocumentRecord): string =>
  `- ${title} (${type}, ${grouped(wordCount)} words${status ? ` · ${status}` : ''})`;

export const buildChapterContextBlock = (document: DocumentRecord): string =>
  [
    `Title: ${document.title}`,
    `Type: ${document.type}`,
    `Status: ${document.status}`,
    `Words: ${grouped(document.wordCount)}`,
    ...(document.sceneType ? [`Scene type: ${document.sceneType}`] : []),
    '',
    'Content:',
    excerptFromDocument(document, MAX_CHAPTER_CHARS),
  ].join('\n');

/** Lists the pages of the book, each with the beginning of its text. */
export function buildBookContextBlock(scope: AIBookScope, activeDocument: DocumentRecord): string {
  const entry = (document: DocumentRecord, indent = '') => {
    const { id, title, type, wordCount, status } = document;
    const mark = id === activeDocument.id ? ' [CURRENT]' : '';
    return [
      `${indent}- ${title} (${type}, ${grouped(wordCount)} words, ${status})${mark}`,
      ...(wordCount > 0
        ? [`${indent}  Excerpt: ${excerptFromDocument(document, MAX_BOOK_SECTION_EXCERPT)}`]
        : []),
    ];
  };
  const pages = buildBookStructure(scope.manuscriptId, scope.documents).flatMap(({ document, children }) =>
    document.type === 'part'
      ? [`- Part: ${document.title}`, ...children.flatMap((child) => entry(child.document, '  '))]
      : entry(document),
  );
  return [`Book: ${scope.manuscript.title}`, ...pages].join('\n');
}

/** The summary of the active book for questions that are asked outside the editor. */
interface AIWorkspaceSnapshot {
  projectName: string;
  totals: { words: number; chapters: number };
  manuscripts: string;
  notesAndResearch: string;
  recentActivity: string;
  highlights: string;
  styleProfile: string;
}

export function buildWorkspaceSnapshot(
  project: ProjectRecord | null,
  scope: AIBookScope,
  styleProfile: StyleProfileRecord | null,
): AIWorkspaceSnapshot {
  const { documents, manuscriptId } = scope;
  const ofType = (type: DocumentRecord['type']) => documents.filter((document) => document.type === type);
  const lines = (listed: DocumentRecord[]) => listed.slice(0, MOST_LISTED).map(formatDocumentLine).join('\n');
  const newestFirst = documents.toSorted(
    (one, next) => Date.parse(next.updatedAt) - Date.parse(one.updatedAt),
  );
  const samples = documents
    .filter(({ id, wordCount }) => id !== manuscriptId && wordCount > 0)
    .sort((one, next) => next.wordCount - one.wordCount)
    .slice(0, MOST_SAMPLES)
    .map(
      (document) =>
        `### ${document.title} (${document.type})\n${excerptFromDocument(document, MAX_HOME_DOC_EXCERPT)}`,
    );
  return {
    projectName: project?.name ?? 'Untitled workspace',
    totals: { words: sumWords(documents), chapters: ofType('chapter').length },
    manuscripts: describeStructure(scope),
    notesAndResearch: lines([...ofType('note'), ...ofType('research')]) || '- No notes or research yet',
    recentActivity: lines(newestFirst),
    highlights: samples.join('\n\n') || '- No written content yet',
    styleProfile: styleProfile?.summary ?? 'No style profile has been generated yet.',
  };
}

function describeStructure({ manuscript, documents }: AIBookScope): string {
  const chapters = flattenBookChapters(manuscript.id, documents);
  const nodes = buildBookStructure(manuscript.id, documents);
  const sections = nodes.filter(({ document }) => document.type === 'section');
  const lines = nodes.map(({ document: { title, type, wordCount }, children }) => {
    if (type !== 'part') return `  - ${title} (${wordCount}w, ${type})`;
    const pages = children.map((child) => `${child.document.title} (${child.document.wordCount}w)`);
    return `  - Part: ${title}${pages.length > 0 ? ` → ${pages.join(', ')}` : ''}`;
  });
  const words = grouped(sumWords(chapters));
  return `- ${manuscript.title}: ${chapters.length} chapters, ${sections.length} front/back sections, ${words} words\n${lines.join('\n')}`;
}
