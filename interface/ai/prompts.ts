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

interface SketchedCharacter {
  name: string;
  role: string;
  description: string;
  goals: string;
  fears: string;
  flaws: string;
  arc: string;
  appearance: string;
  personality: string;
  povNotes: string;
  aliases: string;
}

/** Asks for a few paragraphs about a character from what was noted about it, and from nothing else. */
export function buildCharacterSketchPrompt(character: SketchedCharacter): string {
  const notes = [
    ['Description', character.description],
    ['Goals', character.goals],
    ['Fears', character.fears],
    ['Flaws', character.flaws],
    ['Arc', character.arc],
    ['Appearance', character.appearance],
    ['Personality', character.personality],
    ['POV / voice', character.povNotes],
    ['Aliases', character.aliases],
  ].flatMap(([label, text]) => (text ? `${label}: ${text}` : []));
  return [
    'You are helping an author flesh out a character profile from story-bible notes.',
    '',
    'Rules:',
    '- Treat only this selected character profile as context. Do not connect it to any character, location, event, or book fact not supplied below.',
    '- Write a cohesive character sketch in 2-4 short paragraphs.',
    '- Synthesize the bullets below; do not invent major facts that contradict them.',
    '- Focus on motivation, voice, and what makes them memorable on the page.',
    '- Output only the sketch prose. No headings, labels, or markdown.',
    '',
    `Character: ${character.name}`,
    `Role: ${character.role}`,
    '',
    'Notes:',
    ...(notes.length > 0 ? notes : ['No notes yet — infer a plausible sketch from the name and role only.']),
    '',
    'Character sketch:',
  ].join('\n');
}
