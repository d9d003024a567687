/** The assistant's actions for the open document. None changes it before the author confirms. */
import { countWords } from '../../../shared/text/countWords';
import { isSameAIRequestOrigin } from '../context';
import { selectRelevantAIMemories } from '../memory';
import { buildContinueScenePrompt, type ContinueSceneMode } from '../prompts';
import { generate, generateWithItems } from './ask';
import type { Answer, Assistant } from './assistant';
import {
  chapterNeedsMetadata,
  isCompleteChapterMetadata,
  parseChapterMetadataResponse,
} from './chapterMetadata';
import { canContinueScene, type RequestContext } from './requestContext';
import { type BlogPlatform, buildBlogPlatformStylePrompt, buildChapterMetadataPrompt } from './taskPrompts';

/**
 * Has the AI write on from the scene and leaves the result as an answer that `insertAnswer` can
 * put into the text. Does nothing without a document or where the scene cannot be continued.
 */
export async function continueScene(
  assistant: Assistant,
  length: { targetWords?: number; mode?: ContinueSceneMode },
): Promise<void> {
  const { context, provider, memories, t } = assistant.surroundings;
  // Read once, before any waiting: `origin` then names the document that the request was made for,
  // even if the author opens another one meanwhile.
  const { document, bookScope, sceneText, styleProfile, origin } = context;
  if (!document || !canContinueScene(context)) return;
  const task = async (isWanted: () => boolean) => {
    const prompt = buildContinueScenePrompt({
      ...{ document, bookScope, sceneText, styleProfile, ...length },
      memories: selectRelevantAIMemories(memories, sceneText),
    });
    // The scene text doubles as the query that picks the story items. Undefined means that the
    // request became outdated before the model was asked; a blank answer throws instead.
    const text = (await generateWithItems(prompt, sceneText, context, isWanted))?.trim();
    if (!text) return undefined;
    const title = t('ai.assistant.sceneContinuation');
    return { answer: { title, text, action: 'insert', source: 'continuation', origin } satisfies Answer };
  };
  await assistant.request(t('ai.assistant.continueError', { provider }), task, { answer: null });
}

/** The answer on screen, if it offers `action` and was requested for the document that is open now. */
function usableAnswer({ store, surroundings }: Assistant, action: Answer['action']) {
  const { answer } = store.getState();
  const documentId = answer?.origin.documentId;
  // Checked at the moment of use, because the author may have switched documents since the answer
  // arrived. Without this, text made for one chapter could go into another.
  const isUsable =
    answer?.action === action && isSameAIRequestOrigin(answer.origin, surroundings.context.origin);
  return answer && documentId && isUsable ? { answer, documentId } : null;
}

/**
 * Hands the answer's text to the editor and records it in `inserted`, from which the panel shows
 * the draft and its word count.
 */
export function insertAnswer(assistant: Assistant): void {
  const usable = usableAnswer(assistant, 'insert');
  if (!usable) return;
  const { answer, documentId } = usable;
  assistant.surroundings.onInsertAIText(answer.text, documentId);
  const inserted = { text: answer.text, wordCount: countWords(answer.text) };
  // A continuation leaves the screen and unlocks the longer lengths. Any other answer stays
  // readable, but with `action` null `usableAnswer` rejects it, so a second press does not insert
  // it twice.
  assistant.store.setState(
    answer.source === 'continuation'
      ? { inserted, answer: null, hasInsertedContinuation: true }
      : { inserted, answer: { ...answer, action: null } },
  );
}

export const offersName = ({ mode, isPost, document }: RequestContext): boolean =>
  mode === 'editor' && !isPost && chapterNeedsMetadata(document);

/** May run at the same time as a question: the suggested name has its own card in the panel. */
export async function suggestName(assistant: Assistant): Promise<void> {
  const { store, surroundings } = assistant;
  const { document, bookScope, styleProfile, sceneText, isInBook } = surroundings.context;
  if (!document || !isInBook) return;
  const isWanted = assistant.startRequest('name');
  store.setState({ naming: 'running', inserted: null });
  const prompt = buildChapterMetadataPrompt({ document, bookScope, styleProfile, sceneText });
  try {
    // Calls the model directly rather than through `generate`, so a blank answer does not throw: "
    // " is parsed into an empty title and description.
    const { text } = await window.lorewick.ai.generateText({ prompt });
    if (isWanted()) store.setState({ naming: 'idle', suggestion: parseChapterMetadataResponse(text) });
  } catch {
    // A late failure of an outdated request is dropped, as it would otherwise overwrite the state
    // of a newer one.
    if (isWanted()) store.setState({ naming: 'failed' });
  }
}

/**
 * The description becomes the chapter's subtitle. Clearing the suggestion makes a second call do
 * nothing.
 */
export function acceptName({ store, surroundings }: Assistant): void {
  const { suggestion } = store.getState();
  if (!suggestion || !isCompleteChapterMetadata(suggestion)) return;
  surroundings.onApplyChapterMetadata({ title: suggestion.title, subtitle: suggestion.description });
  store.setState({ naming: 'dismissed', suggestion: null });
}

/**
 * Asks for a version of the post in the platform's style. `madeFrom` records the content that the
 * prompt was built from, and `replacePost` passes it on so that a later edit can be noticed.
 */
export async function adaptPost(assistant: Assistant, platform: BlogPlatform): Promise<void> {
  const { context, provider, t } = assistant.surroundings;
  const { document, styleProfile, bookScope, origin } = context;
  if (!document) return;
  await assistant.request(t('ai.assistant.blogStyleError', { provider }), async () => {
    const prompt = buildBlogPlatformStylePrompt(document, platform, styleProfile, bookScope);
    const { text, isCutOff } = await generate(prompt);
    const title = t(`ai.assistant.${platform}Style`);
    return {
      answer: {
        ...{ title, text, origin, madeFrom: [document.content] },
        // In place of the post, an answer without its end would delete the end of the post.
        ...{ action: isCutOff ? null : 'replace-post', source: 'blog-style' },
        warning: isCutOff ? t('ai.assistant.postCutOff') : undefined,
      },
    };
  });
}

/** Replaces the post with the answer, but not if it has changed since the request: the newer text would be lost. */
export async function replacePost(assistant: Assistant): Promise<void> {
  const usable = usableAnswer(assistant, 'replace-post');
  if (!usable) return;
  const { store, surroundings } = assistant;
  const { answer, documentId } = usable;
  const { t, showToast } = surroundings;
  const isWanted = assistant.startRequest('answer');
  store.setState({ isBusy: true });
  // There are three outcomes: null if saving failed, 'changed' if the post was no longer the
  // expected one, or else the saved document.
  const saved = await surroundings
    .onApplyAIRevision({ text: answer.text, documentId, madeFrom: answer.madeFrom })
    .catch(() => null);
  if (!saved) showToast(t('editor.panel.toasts.saveFailed'), 'error');
  else if (saved === 'changed') showToast(t('ai.assistant.postChanged'), 'error');
  // The toasts above appear in any case, but the store is left alone if a newer request has begun,
  // since its busy state would be ended here.
  if (!isWanted()) return;
  // The post now contains the answer. Pressing the button again must not count as a changed post.
  const madeFrom = [...(answer.madeFrom ?? []), ...(saved && saved !== 'changed' ? [saved.content] : [])];
  // If the answer was made from A and is saved as B, the list grows from [A] to [A, B]. After a
  // failure it stays [A], and the button can be pressed again.
  store.setState({ isBusy: false, answer: { ...answer, madeFrom } });
}
