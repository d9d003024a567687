/** The state of the AI assistant's panel. It also decides whether a late response may still be shown. */
import type { StoryMemoryRecord } from '../../../shared/records';
import type { Translator } from '../../i18n';
import { readDraft } from '../../session/drafts';
import { createStore, type Store } from '../../session/observable';
import type { SessionCallbacks } from '../../session/pageProperties';
import type { AIRequestOrigin } from '../../session/store';
import type { ToastContextValue } from '../../ui/toasts';
import type { AIEditorScope } from '../prompts';
import type { ChapterMetadataSuggestion } from './chapterMetadata';
import type { EntityLinkReview } from './links';
import { isSameRequestContext, type RequestContext } from './requestContext';
import type { StatsJourneyPromptContext } from './taskPrompts';

export interface Answer {
  title: string;
  text: string;
  /** The action of the button below the answer. It works only in the document that the answer was requested for. */
  action: 'insert' | 'replace-post' | null;
  source: 'assistant' | 'continuation' | 'blog-style';
  origin: AIRequestOrigin;
  /** The answer may only replace a post with one of these contents: the one it was made from, or the answer itself. */
  madeFrom?: string[];
  /** What the author must know before using the answer. */
  warning?: string;
}

export interface AssistantState {
  prompt: string;
  editorScope: AIEditorScope;
  /** A request other than that for a chapter name is under way. */
  isBusy: boolean;
  error: string | null;
  answer: Answer | null;
  inserted: { text: string; wordCount: number } | null;
  /** After a continuation was inserted, the panel offers longer ones. */
  hasInsertedContinuation: boolean;
  linkReview: EntityLinkReview | null;
  isLinking: boolean;
  naming: 'idle' | 'running' | 'failed' | 'dismissed';
  suggestion: ChapterMetadataSuggestion | null;
}

const INITIAL_STATE: Omit<AssistantState, 'prompt'> = {
  editorScope: 'chapter',
  isBusy: false,
  error: null,
  answer: null,
  inserted: null,
  hasInsertedContinuation: false,
  linkReview: null,
  isLinking: false,
  naming: 'idle',
  suggestion: null,
};

/** What the assistant needs from its panel. `update` replaces it on each render. */
export interface AssistantSurroundings
  extends Pick<SessionCallbacks, 'onInsertAIText' | 'onApplyChapterMetadata' | 'onApplyAIRevision'> {
  context: RequestContext;
  /** The id of the draft that keeps an unsent question while the panel is closed. Each workspace has its own. */
  promptDraftId: string;
  /** The AI provider's display name. */
  provider: string;
  /** The saved facts that are sent with prompts; empty unless the author has switched that on. */
  memories: readonly StoryMemoryRecord[];
  coach: StatsJourneyPromptContext | null;
  t: Translator;
  showToast: ToastContextValue['showToast'];
}

type Change = Partial<AssistantState>;
type IsWanted = () => boolean;

export interface Assistant {
  store: Store<AssistantState>;
  readonly surroundings: AssistantSurroundings;
  /** Called on each render. In another document the answers disappear, but the typed question stays. */
  update(surroundings: AssistantSurroundings): void;
  /**
   * Returns a function that says whether the response may still be shown: the author must be in the same document, and
   * must not have sent a newer request of this kind.
   */
  startRequest(kind: 'answer' | 'name'): IsWanted;
  /** Called when the panel closes: nobody sees the responses that are still to come. */
  close(): void;
  /** Runs `task` and applies the state change that it returns. An error shows `failure`, even in another document. */
  request(
    failure: string,
    task: (isWanted: IsWanted) => Promise<Change | undefined>,
    change?: Change,
  ): Promise<void>;
}

export function createAssistant(first: AssistantSurroundings): Assistant {
  const store = createStore<AssistantState>({
    prompt: readDraft(first.promptDraftId) ?? '',
    ...INITIAL_STATE,
  });
  const lastRequest = { answer: 0, name: 0 };
  let current = first;

  function startRequest(kind: keyof typeof lastRequest): IsWanted {
    const number = ++lastRequest[kind];
    const { context } = current;
    return () => number === lastRequest[kind] && isSameRequestContext(context, current.context);
  }

  return {
    store,
    get surroundings() {
      return current;
    },
    update(surroundings) {
      const hasMoved = !isSameRequestContext(current.context, surroundings.context);
      current = surroundings;
      if (hasMoved) store.setState(INITIAL_STATE);
    },
    startRequest,
    close() {
      lastRequest.answer += 1;
      lastRequest.name += 1;
    },
    async request(failure, task, change) {
      const isWanted = startRequest('answer');
      const number = lastRequest.answer;
      store.setState(({ answer }) => ({
        ...{ isBusy: true, error: null, inserted: null, hasInsertedContinuation: false, linkReview: null },
        // The previous answer stays readable during the request, but its action button disappears.
        answer: answer && { ...answer, action: null },
        ...change,
      }));
      try {
        const outcome = await task(isWanted);
        if (isWanted()) store.setState({ ...outcome, isBusy: false });
      } catch {
        store.setState({ error: failure, ...(number === lastRequest.answer && { isBusy: false }) });
      }
    },
  };
}
