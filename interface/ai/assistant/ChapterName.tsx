/*
 * Shows a card that asks the assistant for a chapter's title and description and lets the author
 * accept, replace or dismiss them. The card holds no state: `naming` and `suggestion` live in the
 * assistant's store, where the actions change them, and each change is drawn from there.
 */
import { Sparkles, X } from 'lucide-react';
import { useTranslation } from '../../i18n';
import { Button, Card, IconButton } from '../../ui';
import styles from './AssistantPanel.module.css';
import { acceptName, offersName, suggestName } from './actions';
import { isCompleteChapterMetadata } from './chapterMetadata';
import type { SectionProps } from './section';

/** Offers a title and a description for a chapter that nobody has named. */
export function ChapterName({ assistant, state, context, provider }: SectionProps & { provider: string }) {
  const t = useTranslation();
  const { naming, suggestion } = state;
  // Dismissal is kept in the store, so it outlasts this component for as long as the assistant
  // keeps that state.
  if (naming === 'dismissed' || !offersName(context)) return null;
  const isRunning = naming === 'running';
  // An incomplete suggestion is still shown, with a dash for an empty field, but cannot be
  // accepted. Its warning waits for the idle state, so it never stands beside a running request or
  // the message of a failed one.
  const isComplete = suggestion !== null && isCompleteChapterMetadata(suggestion);
  return (
    <Card className={styles.card}>
      <header>
        <h3>
          {t(suggestion ? 'ai.assistant.chapterMetadataPreviewTitle' : 'ai.assistant.chapterMetadataTitle')}
        </h3>
        <IconButton
          size="small"
          icon={X}
          label={t('common.close')}
          onClick={() => assistant.store.setState({ naming: 'dismissed', suggestion: null })}
        />
      </header>
      <p className={styles.hint}>
        {t(suggestion ? 'ai.assistant.chapterMetadataReviewHint' : 'ai.assistant.chapterMetadataHint')}
      </p>
      {suggestion && (
        <dl>
          <dt>{t('ai.assistant.chapterMetadataSuggestedTitle')}</dt>
          <dd>{suggestion.title || '—'}</dd>
          <dt>{t('ai.assistant.chapterMetadataSuggestedDescription')}</dt>
          <dd>{suggestion.description || '—'}</dd>
        </dl>
      )}
      {suggestion && !isComplete && naming === 'idle' && (
        <p className={styles.warning}>{t('ai.assistant.chapterMetadataIncomplete')}</p>
      )}
      <div className={styles.buttons}>
        {suggestion && (
          <Button size="small" disabled={!isComplete} onClick={() => acceptName(assistant)}>
            {t('ai.assistant.chapterMetadataUseThese')}
          </Button>
        )}
        {/* The same button before and after the suggestion arrives, so that it keeps the focus. */}
        <Button
          size="small"
          {...(suggestion ? { tone: 'plain' } : { icon: Sparkles })}
          busy={isRunning}
          onClick={() => void suggestName(assistant)}
        >
          {t(suggestLabel())}
        </Button>
      </div>
      {naming === 'failed' && (
        <p role="alert" className={styles.warning}>
          {t('ai.assistant.chapterMetadataError', { provider })}
        </p>
      )}
    </Card>
  );

  function suggestLabel(): string {
    // Tested before `isRunning`: while another suggestion is being fetched, the old one stays
    // visible and the label does not change, so only the busy state shows the progress.
    if (suggestion) return 'ai.assistant.chapterMetadataSuggestAnother';
    return isRunning ? 'ai.assistant.applyingChapterMetadata' : 'ai.assistant.suggestChapterMetadata';
  }
}
