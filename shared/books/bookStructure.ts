import type { DocumentRecord } from '../records';
import { escapePrintHtml } from '../text/xml';

export interface BookStructureNode {
  id: string;
  document: DocumentRecord;
  /** The chapters and sections of a part. Other documents have no children. */
  children: BookStructureNode[];
}

interface PartPresentation {
  label: string;
  title: string | null;
  descriptionHtml: string;
  includeDescription: boolean;
  /** Whether title and description are stored apart from the label ("Part II"). Older versions stored only a label. */
  structured: boolean;
}

const STRUCTURE_TYPES = ['part', 'section', 'chapter'];

const isBookStructureDocument = (document: Pick<DocumentRecord, 'type'>) =>
  STRUCTURE_TYPES.includes(document.type);

/** Sorts by `sortOrder`, then by age. Invalid dates count as equal. */
export function compareDocuments(
  left: Pick<DocumentRecord, 'sortOrder' | 'createdAt'>,
  right: Pick<DocumentRecord, 'sortOrder' | 'createdAt'>,
): number {
  return left.sortOrder - right.sortOrder || Date.parse(left.createdAt) - Date.parse(right.createdAt) || 0;
}

export const getBookChildren = (
  manuscriptId: string,
  parentId: string | null,
  documents: readonly DocumentRecord[],
) =>
  documents
    .filter(
      (document) => isBookStructureDocument(document) && document.parentId === (parentId ?? manuscriptId),
    )
    .sort(compareDocuments);

export function buildBookStructure(
  manuscriptId: string,
  documents: readonly DocumentRecord[],
): BookStructureNode[] {
  const leaf = (document: DocumentRecord) => ({ id: document.id, document, children: [] });
  return getBookChildren(manuscriptId, null, documents).map((document) => ({
    ...leaf(document),
    children: document.type === 'part' ? getBookChildren(manuscriptId, document.id, documents).map(leaf) : [],
  }));
}

/** The chapters of a book and everything in its parts, in reading order. */
export const flattenBookChapters = (manuscriptId: string, documents: readonly DocumentRecord[]) =>
  buildBookStructure(manuscriptId, documents).flatMap(({ document, children }) => {
    if (document.type === 'part') return children.map((child) => child.document);
    return document.type === 'chapter' ? [document] : [];
  });

export const sumWords = (documents: readonly Pick<DocumentRecord, 'wordCount'>[]): number =>
  documents.reduce((sum, { wordCount }) => sum + wordCount, 0);

const NUMERALS: readonly (readonly [number, string])[] = [
  [1000, 'M'],
  [900, 'CM'],
  [500, 'D'],
  [400, 'CD'],
  [100, 'C'],
  [90, 'XC'],
  [50, 'L'],
  [40, 'XL'],
  [10, 'X'],
  [9, 'IX'],
  [5, 'V'],
  [4, 'IV'],
  [1, 'I'],
];

export function toRoman(value: number): string {
  let text = '';
  let rest = value;
  for (const [worth, letters] of NUMERALS)
    while (rest >= worth) {
      text += letters;
      rest -= worth;
    }
  return text;
}

/** Parses a Roman numeral, unusual ones such as IIII too. A letter before a larger one is subtracted. */
function fromRoman(text: string): number {
  const worths = Array.from(text, (letter) => NUMERALS.find(([, letters]) => letters === letter)?.[0] ?? 0);
  return worths.reduce((sum, worth, at) => sum + (worth < (worths[at + 1] ?? 0) ? -worth : worth), 0);
}

/** The default title for a new part: "Part IV" for the fourth one. Its number is higher than those of all parts. */
export function getNextBookPartTitle(
  manuscriptId: string,
  documents: readonly DocumentRecord[],
  word = 'Part',
): string {
  const parts = documents.filter(({ type, parentId }) => type === 'part' && parentId === manuscriptId);
  const numbered = new RegExp(`^${word} ([IVXLCDM]+)$`);
  const numbers = parts.map(({ title }) => fromRoman(numbered.exec(title)?.[1] ?? ''));
  return `${word} ${toRoman(numbers.reduce((most, number) => Math.max(most, number), parts.length) + 1)}`;
}

/** Parses a document's `layoutSettings`. Anything except a JSON object counts as empty. */
export function parseSettings(text: string | null | undefined): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text || '{}');
    return value && typeof value === 'object' && !Array.isArray(value)
      ? (value as Record<string, unknown>)
      : {};
  } catch {
    return {};
  }
}

export const serializePartSettings = (existing: string | null | undefined, includeDescription: boolean) =>
  JSON.stringify({ ...parseSettings(existing), partMetadataVersion: 1, includeDescription });

export function getPartPresentation(part: DocumentRecord): PartPresentation {
  const settings = parseSettings(part.layoutSettings);
  const structured = settings.partMetadataVersion === 1;
  return {
    label: part.title,
    title: (structured && part.subtitle?.trim()) || null,
    descriptionHtml: structured ? (part.content ?? '') : '',
    includeDescription: structured && settings.includeDescription !== false,
    structured,
  };
}

/** Converts a part's description from plain text to HTML. An empty line starts a new paragraph. */
export function partDescriptionToHtml(description: string): string {
  const text = description.replace(/\r\n?/g, '\n').trim();
  if (!text) return '';
  return escapePrintHtml(text)
    .split(/\n{2,}/)
    .map((paragraph) => `<p>${paragraph.replaceAll('\n', '<br>')}</p>`)
    .join('');
}

/** The ids of the images on a book's spine and back cover. */
export function getBookCoverMediaIds(layoutSettings: string | null | undefined) {
  const covers = parseSettings(layoutSettings).bookCovers as Record<string, unknown> | null | undefined;
  const read = (value: unknown) => (typeof value === 'string' ? value : null);
  return { spine: read(covers?.spine), back: read(covers?.back) };
}
