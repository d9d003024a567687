/** Editorial suggestions for a whole book: builds the prompt for the model, and parses the reply. */
import { buildItemAIContext, withItemContext } from '../../shared/ai/itemContext';
import { resolveAIBookScope } from '../../shared/books/bookStory';
import { flattenBookChapters } from '../../shared/books/bookStructure';
import type { DocumentRecord, ItemRecord, ManuscriptSuggestion } from '../../shared/records';
import { replaceTags } from '../../shared/text/htmlToText';
import { asObject, asText } from './http';

/**
 * Counted in characters of plain text for each chapter. It bounds the prompt: 20 chapters give at
 * most 24,000 characters of excerpts.
 */
const EXCERPT_LENGTH = 1200;

/**
 * Stands for both invalid JSON and JSON that is no list, so the caller gets one readable sentence
 * instead of the parser's own message.
 */
class AnalysisParseError extends Error {
  override name = 'AnalysisParseError';
  constructor() {
    super('The AI response could not be parsed as JSON. Try again or switch models.');
  }
}

/**
 * Tags become spaces, not nothing, or the last word of a paragraph would stick to the first of the
 * next. Whitespace is collapsed last, because the earlier steps add to it:
 * "<p>The&nbsp;bell</p><p>rang.</p>" ends as "The bell rang."
 */
const stripHtml = (html: string): string =>
  replaceTags(html, /<[^>]*>/g, ' ')
    .replaceAll('&nbsp;', ' ')
    .replace(/\s+/g, ' ')
    .trim();

/**
 * Strips before it cuts, so that markup does not use up the length and no tag is cut in half.
 */
const excerptOf = ({ content }: DocumentRecord): string => stripHtml(content).slice(0, EXCERPT_LENGTH);

/**
 * The returned `chapters` belong to the prompt: pass the same list in the same order to
 * `parseAnalysisResponse`, which looks up each `chapterIndex` in it.
 */
export function buildScopedAnalysisRequest(input: {
  documents: readonly DocumentRecord[];
  projectId: string;
  manuscriptId: string;
  items: readonly ItemRecord[];
}): { manuscript: DocumentRecord; chapters: DocumentRecord[]; prompt: string } {
  const scope = resolveAIBookScope(input);
  if (!scope) throw new Error('Manuscript not found.');
  const { manuscript } = scope;
  const chapters = flattenBookChapters(manuscript.id, scope.documents);
  // Items are matched against the excerpts that the model will see, not against the full chapters.
  const items = buildItemAIContext(input.items, scope, [], chapters.map(excerptOf).join('\n'));
  return { manuscript, chapters, prompt: withItemContext(buildAnalysisPrompt(manuscript, chapters), items) };
}

function buildAnalysisPrompt(manuscript: DocumentRecord, chapters: readonly DocumentRecord[]): string {
  // Counts the full chapters, so the total can be far larger than the excerpts that follow it.
  const words = chapters.reduce((sum, { wordCount }) => sum + wordCount, 0);
  const excerpts = chapters.map(
    (chapter, index) =>
      `--- ${index + 1}. ${chapter.title} (${chapter.wordCount} words) ---\n${excerptOf(chapter)}`,
  );
  // The note about missing content appears only if the book has no chapters. A chapter without
  // text still adds its heading, so the joined excerpts are not empty then.
  return [
    `You are a professional manuscript editor analyzing "${manuscript.title}".`,
    'Use only the supplied book excerpts as canon. Do not infer relationships to characters, locations, events, or facts that are not present here. If information is unavailable, say it is not available in the provided book context.',
    `Manuscript stats:\n- Chapters: ${chapters.length}\n- Total words: ${words}`,
    'Provide detailed, actionable editorial suggestions covering plot, character, pacing, dialogue, description, structure, and style.',
    [
      'For each suggestion include:',
      '- type: plot|character|pacing|dialogue|description|structure|style|other',
      '- severity: critical|major|minor|suggestion',
      '- title: short headline',
      '- description: specific guidance and why it matters',
      '- chapterIndex: zero-based chapter index when applicable, otherwise omit',
      '- suggestedEdit (optional): { "location": "brief quote or scene reference", "original": "problematic excerpt", "replacement": "improved wording" }',
    ].join('\n'),
    'Prioritize the most impactful issues first. Return 5-12 suggestions.',
    'Return ONLY a JSON array. No markdown fences or commentary.',
    `MANUSCRIPT EXCERPTS:\n${excerpts.join('\n\n') || '(No chapter content yet)'}`,
  ].join('\n\n');
}

/**
 * Keep in step with the list in the prompt. "other" is left out because it is the fallback for
 * whatever is not found here.
 */
const TYPES = ['plot', 'character', 'pacing', 'dialogue', 'description', 'structure', 'style'] as const;
/**
 * "suggestion" is missing for the same reason: an unknown severity becomes the mildest one.
 */
const SEVERITIES = ['critical', 'major', 'minor'] as const;

/** Parses a reply from its first "[" to its last "]": models write code fences and remarks around the JSON list. */
export function parseAnalysisResponse(
  response: string,
  chapters: readonly DocumentRecord[],
): ManuscriptSuggestion[] {
  // Without a "]" the end is 0 and the slice is empty, which `parseList` rejects like any other
  // broken JSON.
  const list = parseList(response.slice(response.indexOf('['), response.lastIndexOf(']') + 1));
  // A malformed element gets defaults instead of failing the whole reply. The ids come from the
  // position, so they are unique only within one reply.
  return list.map((element, index) => {
    const { type, severity, title, description, chapterIndex, suggestedEdit } = asObject(element);
    // An index such as 7 in a book of two chapters, or -1, finds nothing, and the suggestion then
    // names no chapter. The type check keeps a string from being used as a property name.
    const chapter = typeof chapterIndex === 'number' ? chapters[chapterIndex] : undefined;
    const edit = asObject(suggestedEdit);
    // Both texts must be non-empty, or the edit is left out and the rest of the suggestion stays.
    const [original, replacement] = [asText(edit.original), asText(edit.replacement)];
    return {
      id: `suggestion-${index}`,
      type: TYPES.find((known) => known === type) ?? 'other',
      severity: SEVERITIES.find((known) => known === severity) ?? 'suggestion',
      title: asText(title) || 'Untitled suggestion',
      description: asText(description),
      ...(chapter && { chapterId: chapter.id }),
      ...(original &&
        replacement && {
          suggestedEdit: {
            location: asText(edit.location) || chapter?.title || 'Manuscript',
            original,
            replacement,
          },
        }),
    };
  });
}

function parseList(text: string): unknown[] {
  let list: unknown;
  try {
    list = JSON.parse(text);
  } catch {
    throw new AnalysisParseError();
  }
  if (!Array.isArray(list)) throw new AnalysisParseError();
  return list;
}
