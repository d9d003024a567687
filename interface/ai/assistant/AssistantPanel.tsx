/*
 * Assembles the assistant's sidebar around one long-lived assistant object. Each render derives
 * the request context from the open document and book, adds saved facts, the coach's context and
 * the callbacks, and hands all of it to the assistant in a layout effect. The sections below share
 * that assistant, the state of its store and the context: they act through the assistant, and its
 * store brings the results back here as an answer, an error or a busy flag. The rewrite of a
 * selection is the exception, as its state and handlers come in through the properties.
 */
import { Bot } from 'lucide-react';
import { lazy, Suspense, useEffect, useLayoutEffect, useMemo, useState } from 'react';
import type { AIProviderRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type { StatsJourneyTab } from '../../journey/statsTab';
import { useStore } from '../../session/observable';
import { useOpenWorkspace } from '../../session/openWorkspace';
import type { SessionCallbacks } from '../../session/pageProperties';
import type { RewriteState } from '../../session/store';
import { reveal, StatusCallout } from '../../ui';
import { useToast } from '../../ui/toasts';
import { ProviderBadge } from '../provider/ProviderBadge';
import { matchApiProviderPreset } from '../provider/presets';
import { AIResponseCard } from './Answer';
import styles from './AssistantPanel.module.css';
import { insertAnswer, replacePost } from './actions';
import { createAssistant } from './assistant';
import { ChapterName } from './ChapterName';
import { Coach } from './Coach';
import { Continuations } from './Continuations';
import { LinkReview } from './LinkReview';
import { PostStyles } from './PostStyles';
import { Question } from './Question';
import { Rewrite } from './Rewrite';
import {
  type RequestContextInput,
  readSceneText,
  resolveRequestContext,
  usesBookContext,
} from './requestContext';
import { StoryMemory } from './StoryMemory';
import { useCoach } from './useCoach';
import { useCopy } from './useCopy';
import { useStoryMemory } from './useStoryMemory';

export interface AIAssistantPanelProps
  extends RequestContextInput,
    Pick<
      SessionCallbacks,
      | 'onInsertAIText'
      | 'onApplyChapterMetadata'
      | 'onApplyAIRevision'
      | 'onReplaceSelection'
      | 'onDismissRewrite'
    > {
  /** The text of the open document in the editor, with unsaved changes. */
  editorPlainText: string;
  /**
   * Hides the question, the coach and the chapter name when false. Link review, saved facts and a
   * finished answer do not depend on it, and the post styles receive it to decide for themselves.
   */
  aiEnabled: boolean;
  rewriteState: RewriteState | null;
}

/**
 * React's lazy expects a default export, so the named one is wrapped. It stands outside the
 * component because a new lazy component on each render would be mounted and loaded afresh.
 */
const JourneyMapAssistantPanel = lazy(async () => ({
  default: (await import('../../journey/screens')).JourneyMapAssistantPanel,
}));

const COACH_SUBTITLES: Record<StatsJourneyTab, string> = {
  stats: 'ai.assistant.subtitleStatsJourneyStats',
  journey: 'ai.assistant.subtitleStatsJourneyJourney',
  map: 'ai.assistant.subtitleStatsJourneyMap',
};

/** The AI assistant in the right sidebar: questions, drafts, chapter names, links, and saved facts about a book. */
export function AIAssistantPanel({ aiEnabled, rewriteState, ...panel }: AIAssistantPanelProps) {
  const t = useTranslation();
  const { showToast } = useToast();
  const copy = useCopy();
  const { databasePath } = useOpenWorkspace();
  const service = useProvider();
  const { mode, document, documents, project, activeBookId, terms, editorPlainText, styleProfile } = panel;
  // Resolved apart from the editor's text, so that typing alone repeats only the cheaper step
  // below. The fields are listed one by one because `panel` is a new object on every render.
  const around = useMemo(
    () => resolveRequestContext({ mode, document, documents, project, activeBookId, terms, styleProfile }),
    [mode, document, documents, project, activeBookId, terms, styleProfile],
  );
  const context = useMemo(
    () => ({ ...around, sceneText: readSceneText(document, editorPlainText) }),
    [around, document, editorPlainText],
  );
  const memory = useStoryMemory(context.bookScope);
  const coach = useCoach(context);
  const { onInsertAIText, onApplyChapterMetadata, onApplyAIRevision } = panel;
  // Rebuilt on every render. Saved facts that the author has excluded are passed as an empty list,
  // so that the assistant needs no separate flag for them.
  const surroundings = {
    ...{ context, t, showToast, onInsertAIText, onApplyChapterMetadata, onApplyAIRevision },
    promptDraftId: `question ${databasePath}`,
    provider: service.name,
    memories: memory.isIncluded ? memory.entries : [],
    coach: coach?.context ?? null,
  };
  // The initializer runs only on the first render, so the assistant keeps its store while the
  // panel is mounted. Later surroundings reach it only through the update below, which has no
  // dependency list and therefore runs after every render.
  const [assistant] = useState(() => createAssistant(surroundings));
  // A layout effect, so that the previous chapter's answer is removed before this chapter is painted.
  useLayoutEffect(() => assistant.update(surroundings));
  // Returns `close` as the cleanup, which React calls when the panel is unmounted.
  useEffect(() => assistant.close, [assistant]);
  const state = useStore(assistant.store, (shown) => shown);
  const { answer, error, isBusy } = state;
  const section = { assistant, state, context };

  // The live region stays mounted while it is empty, because screen readers announce changes
  // inside a region they already know. The key on the answer mounts a new element for each new
  // text, so that `reveal` is attached again; the rewrite does the same when its loading state
  // changes.
  return (
    <div className={styles.panel}>
      <header className={styles.head}>
        <div>
          <h2>
            <Bot />
            {t('ai.assistant.title')}
          </h2>
          <ProviderBadge />
        </div>
        <p className="meta">{subtitle()}</p>
      </header>
      {aiEnabled ? (
        <Question
          {...section}
          service={service}
          hasMemory={memory.isIncluded && context.bookScope !== null}
        />
      ) : (
        <p className={styles.note}>{t('ai.assistant.disabledHint')}</p>
      )}
      {mode === 'editor' && context.isPost && <PostStyles {...section} aiEnabled={aiEnabled} />}
      {aiEnabled && coach && <Coach {...section} brief={coach.brief} />}
      {aiEnabled && <ChapterName {...section} provider={service.name} />}
      {mode === 'editor' && <LinkReview {...section} />}
      <div aria-live="polite" className={styles.answer}>
        {answer && (
          <div ref={reveal} key={answer.text}>
            <AIResponseCard
              title={answer.title}
              body={answer.text}
              warning={answer.warning}
              busy={isBusy}
              copyLabel={t('ai.assistant.copy')}
              onCopy={() => copy(answer.text)}
              {...(answer.action === 'insert' && {
                actionLabel: t('ai.assistant.insertIntoChapter'),
                // An answer has one action, so at most one of the two spreads applies. Without
                // either, the card offers only copying.
                onAction: () => insertAnswer(assistant),
              })}
              {...(answer.action === 'replace-post' && {
                actionLabel: t('ai.assistant.replacePost'),
                onAction: () => void replacePost(assistant),
              })}
            />
          </div>
        )}
      </div>
      {project && mode !== 'stats-journey' && <StoryMemory {...memory} />}
      {coach?.context.activeTab === 'map' && coach.context.journeySummary && (
        <Suspense>
          <JourneyMapAssistantPanel />
        </Suspense>
      )}
      <Continuations {...section} />
      {mode !== 'home' && rewriteState && (
        <div ref={reveal} key={`rewrite-${rewriteState.isLoading}`}>
          <Rewrite
            rewrite={rewriteState}
            onCopy={copy}
            onReplace={panel.onReplaceSelection}
            onDismiss={panel.onDismissRewrite}
          />
        </div>
      )}
      {error && (
        <div ref={reveal}>
          <StatusCallout variant="error">{error}</StatusCallout>
        </div>
      )}
    </div>
  );

  // The order matters: an active coach wins over every mode, and home is settled before the scope
  // of the editor is looked at. A post or a document is named only when the request does not draw
  // on the whole book.
  function subtitle(): string {
    // An untitled manuscript has an empty title, so `||` gives it the generic name, too.
    const bookTitle = context.bookScope?.manuscript.title || t('book.sections.generic');
    if (coach) return t(COACH_SUBTITLES[coach.context.activeTab]);
    if (mode === 'home')
      return context.bookScope
        ? t('ai.assistant.subtitleBookScope', { bookTitle })
        : t('ai.assistant.subtitleNoBook');
    if (usesBookContext(context, state.editorScope))
      return t('ai.assistant.subtitleBookScope', { bookTitle });
    if (context.isPost) return t('ai.assistant.subtitlePost');
    return document
      ? t('ai.assistant.subtitleDocument', { title: document.title })
      : t('ai.assistant.subtitleDefault');
  }
}

/** The configured AI provider and its display name. */
function useProvider() {
  const t = useTranslation();
  const [provider, setProvider] = useState<AIProviderRecord | null>(null);
  useEffect(() => {
    // If the request fails, the name stays that of the default provider, Ollama.
    window.lorewick.ai.getProvider().then(setProvider, () => {});
  }, []);
  // Also true while the provider is still being loaded, so an API provider is shown as Ollama
  // until the reply arrives.
  if (provider?.providerType !== 'api') return { provider, name: 'Ollama' };
  const preset = matchApiProviderPreset(provider.baseUrl);
  // An address that matches no preset has no name of its own, so the model stands in for it, or
  // "AI" when no model is set.
  const name = preset === 'custom' ? provider.model || 'AI' : t(`settings.apiPresets.${preset}`);
  return { provider, name };
}
