/*
 * Shows the state of one rewrite and reports the author's choice through callbacks; it changes
 * nothing itself. While the rewrite is loading, a waiting message stands in for the text and its
 * buttons, and just the close button remains. After that the text can be copied or put in place of
 * the selection.
 */
import { Copy, X } from 'lucide-react';
import { useTranslation } from '../../i18n';
import type { RewriteState } from '../../session/store';
import { Button, Card, IconButton, Waiting } from '../../ui';
import styles from './AssistantPanel.module.css';

/** The AI's rewrite of the selected text, to copy or to replace the selection with. */
export function Rewrite({
  rewrite,
  onCopy,
  onReplace,
  onDismiss,
}: {
  rewrite: RewriteState;
  onCopy(text: string): void;
  /**
   * Gets no text, unlike `onCopy`, so the caller has to take the rewrite from its own state.
   */
  onReplace(): void;
  onDismiss(): void;
}) {
  const t = useTranslation();
  // Any `replacementError` disables replacing but leaves copying possible, so the text is not lost
  // to the author. 'stale' has its own message; every other error is shown as a rewrite that was
  // cut off.
  const { rewrittenText, isLoading, replacementPending, replacementError } = rewrite;
  return (
    <Card className={styles.card}>
      <header>
        <h3>{t('ai.assistant.rewriteInMyStyle')}</h3>
        <IconButton size="small" icon={X} label={t('common.close')} onClick={onDismiss} />
      </header>
      {isLoading ? (
        <Waiting>{t('ai.assistant.rewriting')}</Waiting>
      ) : (
        <>
          <blockquote className={styles.quote}>{rewrittenText}</blockquote>
          {replacementError && (
            <p role="alert" className={styles.warning}>
              {t(`ai.assistant.${replacementError === 'stale' ? 'rewriteTextChanged' : 'rewriteCutOff'}`)}
            </p>
          )}
          <footer className={styles.buttons}>
            <Button size="small" tone="plain" icon={Copy} onClick={() => onCopy(rewrittenText)}>
              {t('ai.assistant.copy')}
            </Button>
            <Button
              size="small"
              tone="accent"
              busy={replacementPending}
              disabled={replacementError !== undefined}
              onClick={onReplace}
            >
              {t(replacementPending ? 'ai.assistant.replacingSelection' : 'ai.assistant.replaceSelection')}
            </Button>
          </footer>
        </>
      )}
    </Card>
  );
}
