import type { AIBookScope } from '../../shared/books/bookStory';
import { APP_NAME } from '../../shared/identity';
import type {
  DocumentRecord,
  ProjectRecord,
  StoryMemoryRecord,
  StyleProfileRecord,
} from '../../shared/records';
import { filterAIMemoriesForBook, getBookScopedStyleProfile, isDocumentInAIBookScope } from './context';
import {
  buildBookContextBlock,
  buildChapterContextBlock,
  buildWorkspaceSnapshot,
  grouped,
} from './contextBlocks';
import { buildAIMemoryContext } from './memory';

export const BOOK_CANON_RULES: readonly string[] = [
  '- Use only the supplied book context as canon.',
  '- Do not infer relationships to characters, locations, events, or facts that are not present in the supplied context.',
  '- If requested story information is unavailable, say it is not available in the provided book context.',
];

export const NO_BOOK_CONTEXT = '(No book context is available for this request.)';

const MEMORY_RULE =
  '- Use confirmed memory for this book when relevant. If it conflicts with manuscript context, mention the conflict before relying on it.';

/** The two parts of a prompt about the saved facts: a rule and the facts. Without facts, each is an empty line. */
function memoryLines(memories: readonly StoryMemoryRecord[], scope: AIBookScope | null, rule: string) {
  const entries = scope ? buildAIMemoryContext(filterAIMemoriesForBook(memories, scope)) : '';
  return entries
    ? { rule, section: ['', 'Confirmed memory for this book:', entries] }
    : { rule: '', section: [''] };
}

/** The prompt for a question about the active book, or about writing in general if no book is active. */
export function buildWorkspaceAssistantPrompt(
  userPrompt: string,
  project: ProjectRecord | null,
  bookScope: AIBookScope | null,
  styleProfile: StyleProfileRecord | null,
  memories: readonly StoryMemoryRecord[] = [],
): string {
  if (!bookScope) return buildGeneralPrompt(userPrompt, project);
  const scoped = getBookScopedStyleProfile(styleProfile, bookScope);
  const book = buildWorkspaceSnapshot(project, bookScope, scoped);
  const memory = memoryLines(memories, bookScope, MEMORY_RULE);
  return [
    `You are ${APP_NAME}, a privacy-focused writing assistant. The user is on their Home screen with one active book selected.`,
    '',
    'Your job is to help with only the active book below. Do not treat the rest of the workspace as available context.',
    '',
    'Rules:',
    ...BOOK_CANON_RULES,
    memory.rule,
    '- Be concrete and encouraging. Prefer actionable tips over generic writing advice.',
    '- If the book is sparse, help them decide what to create next.',
    '- Keep answers focused and readable.',
    '',
    `Workspace: ${book.projectName}`,
    `Active book: ${bookScope.manuscript.title}`,
    `Book words: ${grouped(book.totals.words)}`,
    `Chapters: ${book.totals.chapters}`,
    '',
    'Book structure:',
    book.manuscripts,
    '',
    'Book-linked notes and research:',
    book.notesAndResearch,
    '',
    'Recently updated in this book:',
    book.recentActivity,
    '',
    'Writing samples from this book:',
    book.highlights,
    '',
    'Book-derived style profile:',
    book.styleProfile,
    ...memory.section,
    '',
    'User question:',
    userPrompt,
  ].join('\n');
}

const buildGeneralPrompt = (userPrompt: string, project: ProjectRecord | null): string =>
  [
    `You are ${APP_NAME}, a privacy-focused writing workspace assistant. The user is on their Home screen with no book selected.`,
    '',
    'No manuscript, Story Bible, Story Memory, note, research, or style context has been supplied.',
    '',
    'Rules:',
    "- Answer the user's generic writing question without claiming knowledge of their books.",
    '- Ask them to open or select a book when their question requires story-specific context.',
    ...BOOK_CANON_RULES,
    '- Keep answers focused and readable.',
    '',
    `Workspace: ${project?.name ?? 'Untitled workspace'}`,
    '',
    'User question:',
    userPrompt,
  ].join('\n');

/** Whether a question is sent with the open document alone or with its book. */
export type AIEditorScope = 'chapter' | 'book';

export function buildEditorAssistantPrompt(request: {
  userPrompt: string;
  document: DocumentRecord;
  project: ProjectRecord | null;
  styleProfile: StyleProfileRecord | null;
  scope: AIEditorScope;
  bookScope: AIBookScope | null;
  memories?: readonly StoryMemoryRecord[];
}): string {
  const { userPrompt, document, project, styleProfile, scope, bookScope, memories = [] } = request;
  const [label, context] =
    !bookScope || !isDocumentInAIBookScope(document, bookScope)
      ? ['no book context', NO_BOOK_CONTEXT]
      : scope === 'book'
        ? ['book context (structure and selected excerpts)', buildBookContextBlock(bookScope, document)]
        : [`this ${document.type} only`, buildChapterContextBlock(document)];
  const memory = memoryLines(memories, bookScope, MEMORY_RULE);
  return [
    `You are ${APP_NAME}, a privacy-focused writing assistant. The user is editing in ${APP_NAME}.`,
    '',
    `Context scope: ${label}`,
    `Workspace: ${project?.name ?? 'Untitled workspace'}`,
    `Active document: ${document.title} (${document.type})`,
    '',
    'Rules:',
    '- Answer using the manuscript context below. Stay specific to what they have actually written.',
    ...BOOK_CANON_RULES,
    memory.rule,
    '- When scope is the full book, consider structure, continuity, pacing, and arcs across sections.',
    '- When scope is this document only, focus on the current piece.',
    '- Do not invent scenes, characters, or facts that are not supported by the context.',
    '- Be practical: revision ideas, continuations, hooks, clarity fixes, or structural notes are all welcome.',
    '',
    'Style profile:',
    getBookScopedStyleProfile(styleProfile, bookScope)?.summary ??
      'No proven book-specific style profile is available. Match only the supplied writing.',
    ...memory.section,
    '',
    'Manuscript context:',
    context,
    '',
    'User question:',
    userPrompt,
  ].join('\n');
}

export type ContinueSceneMode = 'extend' | 'complete-chapter' | 'complete-book';

function lengthRule(mode: ContinueSceneMode, targetWords?: number): string {
  if (mode === 'complete-book')
    return '- Write substantial prose that advances the story toward a satisfying book conclusion. Continue until the narrative reaches a natural stopping point for this session.';
  if (mode === 'complete-chapter')
    return '- Continue and complete this chapter. Write until the chapter reaches a satisfying conclusion.';
  return targetWords
    ? `- Write approximately ${targetWords} words. Stop near that length at a natural pause point.`
    : '- Continue with roughly 300 words, stopping at a natural pause point.';
}

export function buildContinueScenePrompt(request: {
  document: DocumentRecord;
  bookScope: AIBookScope | null;
  sceneText: string;
  styleProfile: StyleProfileRecord | null;
  targetWords?: number;
  mode?: ContinueSceneMode;
  memories?: readonly StoryMemoryRecord[];
}): string {
  const {
    document,
    bookScope,
    sceneText,
    styleProfile,
    targetWords,
    mode = 'extend',
    memories = [],
  } = request;
  const ownScope = bookScope && isDocumentInAIBookScope(document, bookScope) ? bookScope : null;
  const memory = memoryLines(
    memories,
    bookScope,
    '- Respect confirmed memory for this book, including continuity facts and book-specific style preferences.',
  );
  return [
    'You are helping the author continue a scene.',
    '',
    'Rules:',
    ...BOOK_CANON_RULES,
    '- Continue in the same writing style.',
    '- Do not explain what you are doing.',
    '- Do not summarize.',
    '- Continue directly from the final line.',
    '- Preserve tone, pacing, tense, and point of view.',
    '- Avoid copying previous sentences exactly.',
    '- Output only the new prose to append. No headings or labels.',
    memory.rule,
    lengthRule(mode, targetWords),
    '',
    'Author style profile:',
    getBookScopedStyleProfile(styleProfile, bookScope)?.summary ??
      'No proven book-specific style profile is available. Match the scene itself as closely as possible.',
    ...memory.section,
    ...(ownScope && mode === 'complete-book'
      ? ['', 'Book context:', buildBookContextBlock(ownScope, document), '']
      : ['']),
    'Current scene:',
    ownScope ? sceneText : NO_BOOK_CONTEXT,
    '',
    'Continue the scene:',
  ].join('\n');
}

/** The prompt for rewriting a passage in the author's own style. */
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
