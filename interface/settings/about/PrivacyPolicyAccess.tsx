/*
 * Shows the privacy policy in the current language from text bundled with the application, either
 * bare or inside a fold. Only the button at its end leads out, to the online version for the same
 * locale.
 */
import { ExternalLink } from 'lucide-react';
import { getLocalizedAppUrl } from '../../../shared/identity';
import { openEditorLink } from '../../editor/openEditorLink';
import { useLocale } from '../../i18n';
import { Button, Fold } from '../../ui';
import styles from './PrivacyPolicyAccess.module.css';
import { applicationPrivacy } from './privacyPolicy';

export function PrivacyPolicyText() {
  const { t, locale } = useLocale();
  // There is no fallback: a locale without an entry in applicationPrivacy would throw here.
  // Paragraphs serve as their own React keys below, so two equal ones in a section would clash.
  const { intro, sections } = applicationPrivacy[locale];
  return (
    <div className={styles.text}>
      <p>{intro}</p>
      {sections.map(({ id, title, paragraphs }) => (
        <section key={id}>
          <h3>{title}</h3>
          {paragraphs.map((paragraph) => (
            <p key={paragraph}>{paragraph}</p>
          ))}
        </section>
      ))}
      <Button
        endIcon={ExternalLink}
        onClick={() => void openEditorLink(getLocalizedAppUrl(locale, 'app-privacy/'))}
      >
        {t('about.privacyReference')}
      </Button>
    </div>
  );
}

/** The application's privacy policy in a collapsible section, readable without a connection. */
export function PrivacyPolicyAccess() {
  const { t, locale } = useLocale();
  return (
    <Fold
      title={
        <>
          {applicationPrivacy[locale].title} <small>{t('about.privacyOffline')}</small>
        </>
      }
      className={styles.policy}
    >
      <PrivacyPolicyText />
    </Fold>
  );
}
