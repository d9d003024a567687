/** Sends the author's questions to the AI model with their context, and shows the answers. */
import { buildItemAIContext, withItemContext } from '../../../shared/ai/itemContext';
import type { AIGenerateResult } from '../../../shared/records';
import { readDraft, writeDraft } from '../../session/drafts';
import { detectStoryEntityLinkIntent } from '../../storybible/links';
import { selectRelevantAIMemories } from '../memory';
import { buildEditorAssistantPrompt, buildWorkspaceAssistantPrompt } from '../prompts';
import type { Assistant, AssistantState, AssistantSurroundings } from './assistant';
import { findEntityLinks } from './links';
import { effectiveScope, hasTextEditor, type RequestContext, usesBookContext } from './requestContext';
import { buildStatsJourneyAssistantPrompt, type StatsJourneyQuickPrompt } from './taskPrompts';

/** For a question, only the beginning of the open text is searched for story items and saved facts. */
const SEARCHED_CHARACTERS = 4000;

/** Throws if the answer is blank: reasoning models return nothing when they have used up their tokens. */
export async function generate(prompt: string): Promise<AIGenerateResult> {
  const answer = await window.lorewick.ai.generateText({ prompt });
  if (answer.text.trim() === '') throw new Error('The answer is blank.');
  return answer;
}

/** Sends the prompt with the story items that `query` mentions. Returns undefined if the request is outdated. */
export async function generateWithItems(
  prompt: string,
  query: string,
  { bookScope, project }: RequestContext,
  isWanted: () => boolean,
): Promise<string | undefined> {
  let items = '';
  if (bookScope && project) {
    const { manuscriptId } = bookScope;
    const ofBook = await window.lorewick.items.list({ projectId: project.id, manuscriptId });
    items = buildItemAIContext(ofBook, bookScope, [], query);
  }
  if (!isWanted()) return undefined;
  return (await generate(withItemContext(prompt, items))).text;
}

/** Sends the typed question, or one of the coach's ready-made questions. */
export async function send(
  assistant: Assistant,
  quickPrompt: StatsJourneyQuickPrompt | null = null,
): Promise<void> {
  const { surroundings, store } = assistant;
  const { context, promptDraftId, provider, t } = surroundings;
  const state = store.getState();
  const { prompt } = state;
  if (!quickPrompt && prompt.trim() === '') return;
  if (!quickPrompt && context.mode === 'editor' && detectStoryEntityLinkIntent(prompt)) {
    await findEntityLinks(assistant);
    return;
  }
  await assistant.request(t('ai.assistant.generateError', { provider }), async (isWanted) => {
    const scene = context.mode === 'home' ? '' : context.sceneText.slice(0, SEARCHED_CHARACTERS);
    const text = await generateWithItems(
      composePrompt(surroundings, state, quickPrompt),
      `${prompt}\n${scene}`,
      context,
      isWanted,
    );
    if (!text) return undefined;
    // Clears the question only once its answer is shown: after a failure, or in another tab, the author still needs it.
    // Text typed meanwhile stays too.
    if (!quickPrompt && isWanted() && readDraft(promptDraftId) === prompt) writeDraft(promptDraftId, null);
    return {
      answer: {
        title: titleOf(surroundings, state),
        text,
        action: hasTextEditor(context) ? 'insert' : null,
        source: 'assistant',
        origin: context.origin,
      },
    };
  });
}

function composePrompt(
  { context, coach, memories }: AssistantSurroundings,
  { prompt: userPrompt, editorScope }: AssistantState,
  quickPrompt: StatsJourneyQuickPrompt | null,
): string {
  const { mode, document, project, bookScope, styleProfile, sceneText } = context;
  if (mode === 'stats-journey')
    return coach ? buildStatsJourneyAssistantPrompt(userPrompt, coach, quickPrompt) : userPrompt;
  const scene = mode === 'editor' ? sceneText.slice(0, SEARCHED_CHARACTERS) : '';
  const query = [userPrompt, document?.title, scene].filter(Boolean).join('\n');
  const relevant = selectRelevantAIMemories(memories, query);
  if (mode === 'home')
    return buildWorkspaceAssistantPrompt(userPrompt, project, bookScope, styleProfile, relevant);
  if (!document) return userPrompt;
  return buildEditorAssistantPrompt({
    ...{ userPrompt, document, project, styleProfile, bookScope },
    scope: context.canUseBook && !context.isPost ? effectiveScope(context, editorScope) : 'chapter',
    memories: relevant,
  });
}

function titleOf({ context, provider, t }: AssistantSurroundings, { editorScope }: AssistantState): string {
  if (context.mode === 'stats-journey') return t('ai.assistant.statsJourneyAssistant');
  if (context.mode === 'home') return t('ai.assistant.workspaceAssistant');
  if (usesBookContext(context, editorScope)) return t('ai.assistant.bookContextScope', { provider });
  const title = context.document?.title ?? t('book.sections.generic');
  return t('ai.assistant.documentScope', { provider, title });
}
