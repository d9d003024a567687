import { useTranslation } from '../../i18n';
import { Checkbox, Fold } from '../../ui';
import { PrivacyPolicyAccess } from '../about/PrivacyPolicyAccess';
import styles from './AnalyticsPrivacyPanel.module.css';
import { SettingsSection } from './settingsParts';
import { useAnalyticsConsent } from './useAnalyticsConsent';

export function AnalyticsPrivacyPanel() {
  const t = useTranslation();
  const { consent, isSaving, change } = useAnalyticsConsent(true);
  const text = (name: string) => <p>{t(`settings.analytics.${name}`)}</p>;
  return (
    <SettingsSection title={t('settings.analytics.title')}>
      <div className={styles.panel}>
        {text('description')}
        {text('neverWriting')}
        <Checkbox
          className={styles.choice}
          label={t('settings.analytics.share')}
          checked={consent?.enabled ?? false}
          disabled={!consent || isSaving}
          onChange={(enabled) => void change(enabled)}
        />
        <p role="status" className="meta">
          {t(
            !consent
              ? 'common.loading'
              : consent.enabled
                ? 'appInfo.analyticsEnabled'
                : 'appInfo.analyticsDisabled',
          )}
        </p>
        {consent?.enabled && !consent.activeThisSession && text('nextLaunch')}
        <Fold title={t('settings.analytics.whatShared')}>
          {text('events')}
          {text('metadata')}
          {text('session')}
        </Fold>
        <Fold title={t('appInfo.neverShared')}>{text('neverShared')}</Fold>
        <PrivacyPolicyAccess />
      </div>
    </SettingsSection>
  );
}
