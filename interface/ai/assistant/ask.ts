/** Questions to the model: what goes along with them, and what becomes of the answer. */
import { buildItemAIContext, withItemContext } from '../../../shared/ai/itemContext';
import { writeDraft } from '../../session/drafts';
import { detectStoryEntityLinkIntent } from '../../storybible/links';
import { selectRelevantAIMemories } from '../memory';
import { buildEditorAssistantPrompt, buildWorkspaceAssistantPrompt } from '../prompts';
import type { Assistant, AssistantState, Surroundings } from './assistant';
import { findEntityLinks } from './links';
import { effectiveScope, type Place, takesText, usesBookContext } from './place';
import { buildStatsJourneyAssistantPrompt, type StatsJourneyQuickPrompt } from './taskPrompts';

/** Of a long text only the beginning is searched for what it touches. */
const SEARCHED_CHARACTERS = 4000;

/** A model that says nothing has failed: thinking ones do when their share of words is used up. */
export async function generate(prompt: string): Promise<string> {
  const { text } = await window.lorewick.ai.generateText({ prompt });
  if (text.trim() === '') throw new Error('The answer is blank.');
  return text;
}

/** Sends a prompt with the book's items that `query` names. Undefined when nobody waits for it any more. */
export async function ask(
  prompt: string,
  query: string,
  { bookScope, project }: Place,
  isWanted: () => boolean,
): Promise<string | undefined> {
  let items = '';
  if (bookScope && project) {
    const { manuscriptId } = bookScope;
    const ofBook = await window.lorewick.items.list({ projectId: project.id, manuscriptId });
    items = buildItemAIContext(ofBook, bookScope, [], query);
  }
  if (!isWanted()) return undefined;
  return generate(withItemContext(prompt, items));
}

/** Sends what was typed, or one of the coach's ready questions. */
export async function send(
  assistant: Assistant,
  quickPrompt: StatsJourneyQuickPrompt | null = null,
): Promise<void> {
  const { here, store } = assistant;
  const { place, questionId, provider, t } = here;
  const state = store.getState();
  const { prompt } = state;
  if (!quickPrompt && prompt.trim() === '') return;
  if (!quickPrompt) writeDraft(questionId, null);
  if (!quickPrompt && place.mode === 'editor' && detectStoryEntityLinkIntent(prompt)) {
    await findEntityLinks(assistant);
    return;
  }
  await assistant.request(t('ai.assistant.generateError', { provider }), async (isWanted) => {
    const scene = place.mode === 'home' ? '' : place.sceneText.slice(0, SEARCHED_CHARACTERS);
    const text = await ask(composePrompt(here, state, quickPrompt), `${prompt}\n${scene}`, place, isWanted);
    if (!text) return undefined;
    return {
      answer: {
        title: titleOf(here, state),
        text,
        action: takesText(place) ? 'insert' : null,
        source: 'assistant',
        origin: place.origin,
      },
    };
  });
}

function composePrompt(
  { place, coach, memories }: Surroundings,
  { prompt: userPrompt, editorScope }: AssistantState,
  quickPrompt: StatsJourneyQuickPrompt | null,
): string {
  const { mode, document, project, bookScope, styleProfile, sceneText } = place;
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
    scope: place.canUseBook && !place.isPost ? effectiveScope(place, editorScope) : 'chapter',
    memories: relevant,
  });
}

function titleOf({ place, provider, t }: Surroundings, { editorScope }: AssistantState): string {
  if (place.mode === 'stats-journey') return t('ai.assistant.statsJourneyAssistant');
  if (place.mode === 'home') return t('ai.assistant.workspaceAssistant');
  if (usesBookContext(place, editorScope)) return t('ai.assistant.bookContextScope', { provider });
  const title = place.document?.title ?? t('book.sections.generic');
  return t('ai.assistant.documentScope', { provider, title });
}
