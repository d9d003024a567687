import { useId } from 'react';
import { useTranslation } from '../../i18n';
import { Button } from '../../ui';
import styles from './AnalyticsConsentPrompt.module.css';
import { useAnalyticsConsent } from './useAnalyticsConsent';

/** Asks for consent to usage statistics until it is answered. Not a dialog: while one is open, no backup is made. */
export function AnalyticsConsentPrompt({ eligible, onPrivacy }: { eligible: boolean; onPrivacy(): void }) {
  const t = useTranslation();
  const id = useId();
  const { consent, isSaving, change } = useAnalyticsConsent(eligible);
  if (!eligible || !consent || consent.choiceShown) return null;
  return (
    <section aria-labelledby={id} className={styles.card}>
      <h2 id={id}>{t('settings.analytics.title')}</h2>
      <p>{t('settings.analytics.prompt')}</p>
      <div>
        <Button disabled={isSaving} onClick={() => void change(true)}>
          {t('settings.analytics.accept')}
        </Button>
        <Button disabled={isSaving} onClick={() => void change(false)}>
          {t('settings.analytics.decline')}
        </Button>
      </div>
      <button type="button" className={styles.more} onClick={onPrivacy}>
        {t('settings.analytics.whatShared')}
      </button>
    </section>
  );
}
