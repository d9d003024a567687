import type { AIBookScope } from '../../shared/bookStory';
import type { StyleProfileRecord } from '../../shared/records';
import { getBookScopedStyleProfile } from './context';

/** Asks for a passage in the author's own style. */
export const buildRewritePrompt = (
  selectedText: string,
  styleProfile: StyleProfileRecord | null,
  bookScope: AIBookScope | null = null,
): string =>
  [
    'You are helping an author rewrite a passage in their own writing style.',
    '',
    'Rules:',
    "- Rewrite the following passage in the same style as the author's existing work.",
    '- Preserve the meaning, tone, pacing, tense, point of view, names, and factual or story information.',
    '- Preserve intentional paragraph breaks and formatting where practical.',
    '- Rewrite only the supplied passage. Do not continue the story beyond it.',
    '- Do not add plot events, characters, locations, or unsupported details.',
    '- Do not explain what you changed.',
    '- Output only the rewritten passage, with no introduction or Markdown fence.',
    '- Match sentence length, paragraph structure, and vocabulary patterns.',
    '',
    'Author style profile:',
    getBookScopedStyleProfile(styleProfile, bookScope)?.summary ??
      'No proven book-specific style profile is available. Match the passage style as closely as possible.',
    '',
    'Passage to rewrite:',
    selectedText,
    '',
    'Rewritten passage:',
  ].join('\n');
