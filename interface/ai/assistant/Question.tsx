/*
 * Takes the author's question, lets them choose between chapter and book as context, and tells
 * them what will be sent and to whom. Typing goes both to the saved draft and to the assistant's
 * store, and `send` later reads the prompt from the store. `contextKey` reduces the context and
 * the chosen scope to one key, from which `ContextDetails` picks its texts.
 */
import { Info, SendHorizontal, Sparkles } from 'lucide-react';
import type { AIProviderRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { writeDraft } from '../../session/drafts';
import { Button, IconButton, SegmentedControl, TextArea } from '../../ui';
import { resolveAIProviderDisclosure } from '../provider/presets';
import styles from './AssistantPanel.module.css';
import { continueScene } from './actions';
import { send } from './ask';
import type { AssistantState } from './assistant';
import { canContinueScene, offersBookScope, type RequestContext, usesBookContext } from './requestContext';
import type { SectionProps } from './section';

/**
 * `provider` decides which kind of disclosure is shown and may be null; `name` is the text that
 * the author reads.
 */
interface Service {
  provider: AIProviderRecord | null;
  name: string;
}

/** The field for a question to the AI, and the context that is sent with it. */
export function Question({
  assistant,
  state,
  context,
  service,
  hasMemory,
}: SectionProps & { service: Service; hasMemory: boolean }) {
  const t = useTranslation();
  const { prompt, editorScope, isBusy } = state;
  const { store } = assistant;
  // A prompt of spaces counts as blank here and in the send button's `disabled`, so at any moment
  // either continuing or sending is possible, not both.
  const offersContinuation = canContinueScene(context) && prompt.trim() === '';
  return (
    <section className={styles.question}>
      <TextArea
        hideLabel
        rows={4}
        label={t('ai.assistant.promptLabel')}
        placeholder={t('ai.assistant.placeholderWriting')}
        value={prompt}
        onChange={(typed) => {
          // The draft must follow each keystroke along with the store: after an answer, `send`
          // clears the draft only if it still equals the prompt that was sent.
          writeDraft(assistant.surroundings.promptDraftId, typed);
          // A blank text spreads an empty string, which adds nothing: typing "  " changes just the
          // prompt, while "a" also clears the inserted draft, the offer of longer continuations
          // and the link review.
          store.setState({
            prompt: typed,
            ...(typed.trim() && { hasInsertedContinuation: false, inserted: null, linkReview: null }),
          });
        }}
      />
      {offersBookScope(context) && (
        <SegmentedControl
          label={t('ai.assistant.contextLabel')}
          value={editorScope}
          onChange={(chosen) => store.setState({ editorScope: chosen })}
          options={[
            { value: 'chapter', label: t('ai.assistant.thisChapter') },
            { value: 'book', label: t('ai.assistant.fullBook') },
          ]}
          className={styles.scope}
        />
      )}
      <ContextDetails context={contextKey(context, state)} service={service} hasMemory={hasMemory} />
      <div className={styles.buttons}>
        {offersContinuation && (
          <Button
            icon={Sparkles}
            busy={isBusy}
            onClick={() => void continueScene(assistant, { targetWords: 300 })}
          >
            {t('ai.assistant.continueScene')}
          </Button>
        )}
        <IconButton
          icon={SendHorizontal}
          busy={isBusy}
          size="large"
          label={t('ai.assistant.sendPrompt')}
          disabled={prompt.trim() === ''}
          onClick={() => void send(assistant)}
          className={styles.send}
        />
      </div>
      {offersContinuation && <p className={styles.hint}>{t('ai.assistant.continueScenePreviewHint')}</p>}
    </section>
  );
}

/**
 * Each key is built into two translation keys: 'Book' gives `contextBook` for the summary and
 * `contextBookDetail` for the explanation. A new key needs both texts.
 */
type ContextKey = 'StatsJourney' | 'Book' | 'NoBook' | 'CurrentDraft' | 'Chapter';

/**
 * The first match wins. The two modes without an open text to describe come first, and the last
 * line handles what is left: a document that is not a post and is sent without the whole book.
 */
function contextKey(context: RequestContext, { editorScope }: AssistantState): ContextKey {
  if (context.mode === 'stats-journey') return 'StatsJourney';
  if (context.mode === 'home') return context.bookScope ? 'Book' : 'NoBook';
  // `titleOf` in ask.ts makes the same test, so the line above the question and the title of the
  // answer agree about the book. Change them together.
  if (usesBookContext(context, editorScope)) return 'Book';
  if (context.isPost) return 'CurrentDraft';
  // Only documents of the active book are sent as context.
  return context.isInBook ? 'Chapter' : 'NoBook';
}

/** A collapsible line that says which provider gets the text, and how much of it. */
function ContextDetails({
  context,
  service: { provider, name },
  hasMemory,
}: {
  context: ContextKey;
  service: Service;
  hasMemory: boolean;
}) {
  const t = useTranslation();
  // A 'cloud' provider is shown by its own name in the summary; any other kind gets a translated
  // label instead. The disclosure text below is chosen by kind in every case, with the name filled
  // in.
  const { kind } = resolveAIProviderDisclosure(provider);
  const summary = [
    t(`ai.assistant.context${context}`),
    kind === 'cloud' ? name : t(`ai.assistant.${kind}ProviderLabel`),
    t(hasMemory ? 'ai.assistant.storyMemoryOn' : 'ai.assistant.storyMemoryOff'),
  ];
  return (
    <details className={styles.context}>
      <summary>
        <Info aria-label={t('ai.assistant.contextDetailsLabel')} />
        {summary.join(' · ')}
      </summary>
      <p>{t(`ai.assistant.context${context}Detail`)}</p>
      <p>
        {t(hasMemory ? 'ai.assistant.contextStoryMemoryDetail' : 'ai.assistant.contextStoryMemoryOffDetail')}
      </p>
      <p>{t(`ai.assistant.${kind}ProviderDisclosure`, { provider: name })}</p>
    </details>
  );
}
