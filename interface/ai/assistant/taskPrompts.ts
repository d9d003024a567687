/** AI prompts for single tasks: naming a chapter, adapting a post, coaching. */
import type { AIBookScope } from '../../../shared/books/bookStory';
import { APP_NAME } from '../../../shared/identity';
import type { DocumentRecord, StyleProfileRecord } from '../../../shared/records';
import { htmlToText } from '../../../shared/text/htmlToText';
import type { StatsJourneyTab } from '../../journey/statsTab';
import { getBookScopedStyleProfile, isDocumentInAIBookScope } from '../context';
import { BOOK_CANON_RULES, NO_BOOK_CONTEXT } from '../prompts';

/** Asks for a title and one sentence; `parseChapterMetadataResponse` reads the answer. */
export function buildChapterMetadataPrompt(request: {
  document: DocumentRecord;
  bookScope: AIBookScope | null;
  styleProfile: StyleProfileRecord | null;
  sceneText: string;
}): string {
  const { document, bookScope, styleProfile, sceneText } = request;
  const book = bookScope && isDocumentInAIBookScope(document, bookScope) ? bookScope.manuscript : null;
  const draft =
    sceneText.trim() ||
    'No draft text yet. Suggest a title and description that fit the supplied book context.';
  return [
    `You are helping an author name a ${document.type} in their manuscript.`,
    '',
    'Rules:',
    ...BOOK_CANON_RULES,
    '- You must return both fields below. Do not omit either one.',
    '- Return exactly two labeled lines in plain text and nothing else:',
    '  TITLE: (a specific, evocative chapter title — not "Chapter 1" or "Untitled")',
    `  DESCRIPTION: (one complete sentence describing what happens or the mood of this ${document.type})`,
    '- Put DESCRIPTION on its own line after TITLE.',
    '- Base suggestions on the draft text when available; otherwise infer from book context.',
    '- Do not add markdown, quotes, numbering, or extra commentary.',
    '',
    book?.title ? `Book: ${book.title}` : '',
    `Current placeholder title: ${document.title}`,
    '',
    'Style profile:',
    getBookScopedStyleProfile(styleProfile, bookScope)?.summary ??
      'No proven book-specific style profile is available. Match the draft tone.',
    '',
    'Draft text:',
    book ? draft : NO_BOOK_CONTEXT,
    '',
    'Chapter metadata:',
  ].join('\n');
}

export type BlogPlatform = 'medium' | 'substack';

const PLATFORM_RULES: Record<BlogPlatform, readonly string[]> = {
  medium: [
    'Adapt this post for Medium:',
    '- Open with a strong hook in the first 2-3 sentences.',
    '- Use short, scannable paragraphs (1-3 sentences each).',
    '- Add clear subheadings where they improve flow.',
    '- Keep a conversational but authoritative tone.',
    '- End with a clear takeaway or call to reflection.',
  ],
  substack: [
    'Adapt this post for Substack:',
    '- Lead with a personal, newsletter-style opening that feels written to one reader.',
    '- Use a warm, direct voice with clear section breaks.',
    '- Favor intimacy and continuity over viral punchiness.',
    '- Include a subject-line-worthy opening line.',
    '- Keep the post readable in email format with short blocks of text.',
  ],
};

export const buildBlogPlatformStylePrompt = (
  document: DocumentRecord,
  platform: BlogPlatform,
  styleProfile: StyleProfileRecord | null,
  bookScope: AIBookScope | null = null,
): string =>
  [
    'You are helping an author adapt a blog post for publishing.',
    '',
    'Rules:',
    '- Output only the revised post text.',
    '- Do not explain your edits.',
    '- Do not add markdown code fences.',
    '- Keep the same language as the source post unless the user wrote in another language intentionally.',
    "- Preserve factual claims and the author's point of view.",
    '',
    ...PLATFORM_RULES[platform],
    "- Preserve the author's core ideas and voice.",
    '',
    'Author style profile:',
    getBookScopedStyleProfile(styleProfile, bookScope)?.summary ??
      'No proven book-specific style profile is available. Match the source post closely while applying the platform style.',
    '',
    `Post title: ${document.title}`,
    '',
    'Current post:',
    htmlToText(document.content),
    '',
    'Revised post:',
  ].join('\n');

export type StatsJourneyQuickPrompt = 'explainStats' | 'focusNext' | 'journeyPace';

const QUICK_INSTRUCTIONS: Record<StatsJourneyQuickPrompt, string> = {
  explainStats:
    'Explain what the writing stats below mean for this author right now. Highlight trends, streaks, pace, and anything notable — in plain language, without repeating every number.',
  focusNext:
    'Based on the stats and author journey data below, recommend where this author should focus next. Prioritize 2–4 concrete next steps tied to their actual progress, missions, and near-unlock milestones.',
  journeyPace:
    "Assess how this author's journey pace compares to their goals and habits. Comment on consistency, momentum, rank progress, and whether their current rhythm looks sustainable — be honest but encouraging.",
};

const TAB_LABELS: Record<StatsJourneyTab, string> = {
  journey: 'Author Journey',
  map: 'Journey Map',
  stats: 'Writing Stats',
};

/** The data about the author's writing that the coach's prompts contain. */
export interface StatsJourneyPromptContext {
  activeTab: StatsJourneyTab;
  projectName: string | null;
  statsSummary: string;
  journeySummary: string | null;
}

export const buildStatsJourneyAssistantPrompt = (
  userPrompt: string,
  context: StatsJourneyPromptContext,
  quickPrompt: StatsJourneyQuickPrompt | null = null,
): string =>
  [
    `You are ${APP_NAME}, a writing coach embedded in the Stats & Journey page. The user is viewing the "${TAB_LABELS[context.activeTab]}" tab.`,
    '',
    'Your job is to interpret their real writing data and author journey progress, then give practical, specific guidance. Ground every point in the context below — do not invent stats or milestones.',
    '',
    'Rules:',
    '- Be concise and actionable. Use short sections or bullets when helpful.',
    '- Reference their actual numbers, streaks, missions, and milestones when relevant.',
    '- If data is sparse, say so and suggest realistic next steps.',
    '- Do not tell them to enable plugins or settings unless they have zero writing data.',
    context.projectName
      ? `- Current project: ${context.projectName}`
      : '- Workspace-wide view (no single project selected)',
    '',
    'Writing stats:',
    context.statsSummary,
    '',
    'Author journey:',
    context.journeySummary ?? 'Journey data unavailable.',
    '',
    'User question:',
    quickPrompt ? QUICK_INSTRUCTIONS[quickPrompt] : userPrompt.trim(),
  ].join('\n');
