import type { DocumentRecord } from '../../../shared/records';

/** The default titles of chapters that their author hasn't named yet. */
const PLACEHOLDER_TITLE = /^(?:|untitled|untitled chapter|chapter\s+\d+)$/i;

const isDefaultChapterTitle = (title: string): boolean => PLACEHOLDER_TITLE.test(title.trim());

export const chapterNeedsMetadata = (document?: DocumentRecord | null): boolean =>
  (document?.type === 'chapter' || document?.type === 'scene') &&
  isDefaultChapterTitle(document.title) &&
  !document.subtitle?.trim();

/** The AI's suggestion for a chapter. A part that its answer lacks is empty. */
export interface ChapterMetadataSuggestion {
  title: string;
  description: string;
}

export const isCompleteChapterMetadata = ({ title, description }: ChapterMetadataSuggestion): boolean =>
  title.trim() !== '' && description.trim() !== '';

/** Reads the lines "TITLE:" and "DESCRIPTION:" of an AI answer. Without these labels, its first line is the title. */
export function parseChapterMetadataResponse(text: string): ChapterMetadataSuggestion {
  const answer = text.trim();
  // Models also write the labels in bold or in reverse order. After an empty label, the next one isn't its value.
  const title = labelledValue(answer.match(/TITLE:[*_]*\s*(\S.*)/i));
  const description = labelledValue(answer.match(/DESCRIPTION:[*_]*\s*(\S.*?)(?:\n[*_ ]*TITLE:|$)/is));
  if (title !== undefined || description !== undefined)
    return { title: cleaned(title), description: cleaned(description) };
  const [first, ...rest] = answer.split('\n').flatMap((line) => line.trim() || []);
  return { title: cleaned(first), description: cleaned(rest.join(' ')) };
}

const labelledValue = (match: RegExpMatchArray | null): string | undefined =>
  match?.[1] && !/^[*_ ]*(?:TITLE|DESCRIPTION):/i.test(match[1]) ? match[1] : undefined;

/** Removes the quotes and Markdown emphasis that models like to add. */
const cleaned = (value = ''): string =>
  ['**', '*', '__', '_']
    .reduce(
      (text, mark) => {
        const start = text.startsWith(mark) ? mark.length : 0;
        const inner = text.slice(start);
        return inner.endsWith(mark) ? inner.slice(0, -mark.length) : inner;
      },
      value
        .trim()
        .replace(/^["'`]+/, '')
        .replace(/(?<!["'`])["'`]+$/, ''),
    )
    .trim();
