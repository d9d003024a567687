/** What the panel holds, and the one place that decides whether an answer may still be shown. */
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
  /** What can be done with it in the document that it was asked for. */
  action: 'insert' | 'replace-post' | null;
  source: 'assistant' | 'continuation' | 'blog-style';
  origin: AIRequestOrigin;
  /** What a post may hold for its new version to take the place: what that was made from, and the version itself. */
  madeFrom?: string[];
}

export interface AssistantState {
  prompt: string;
  editorScope: AIEditorScope;
  /** A request is under way; there is one at a time, but for the name of a chapter. */
  isBusy: boolean;
  error: string | null;
  answer: Answer | null;
  inserted: { text: string; wordCount: number } | null;
  /** A continuation was inserted; longer ones are offered. */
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

/** The panel's surroundings as last drawn: a request that has waited finds the newest here. */
export interface AssistantSurroundings
  extends Pick<SessionCallbacks, 'onInsertAIText' | 'onApplyChapterMetadata' | 'onApplyAIRevision'> {
  context: RequestContext;
  /** The draft of what is to be asked, for while the panel is away; each workspace has its own. */
  promptDraftId: string;
  /** As the author knows the service. */
  provider: string;
  /** The confirmed facts that may go along; none while the author has not asked for it. */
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
  /** Told of every drawing. Whoever goes elsewhere leaves the answers behind, but not what they typed. */
  update(surroundings: AssistantSurroundings): void;
  /**
   * Whether an answer may still be shown: the author is where they asked, or there again, and has not asked anything
   * newer of the kind.
   */
  startRequest(kind: 'answer' | 'name'): IsWanted;
  /** Runs what the panel is busy with. `work` answers what its outcome changes; a failure is told wherever one is. */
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
    async request(failure, task, change) {
      const isWanted = startRequest('answer');
      const number = lastRequest.answer;
      store.setState(({ answer }) => ({
        ...{ isBusy: true, error: null, inserted: null, hasInsertedContinuation: false, linkReview: null },
        // It stays to be read, but what it was asked for may not be what the next one is about.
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
