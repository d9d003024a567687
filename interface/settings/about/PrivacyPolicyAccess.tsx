import { ExternalLink } from 'lucide-react';
import { getLocalizedAppUrl } from '../../../shared/identity';
import { openEditorLink } from '../../editor/openEditorLink';
import { useLocale } from '../../i18n';
import { Button, Fold } from '../../ui';
import styles from './PrivacyPolicyAccess.module.css';
import { applicationPrivacy } from './privacyPolicy';

/** The application's own privacy policy, to be read in place and without a connection. */
export function PrivacyPolicyAccess() {
  const { t, locale } = useLocale();
  const policy = applicationPrivacy[locale];
  return (
    <Fold
      title={
        <>
          {policy.title} <small>{t('about.privacyOffline')}</small>
        </>
      }
      className={styles.policy}
    >
      <div className={styles.text}>
        <p>{policy.intro}</p>
        {policy.sections.map(({ id, title, paragraphs }) => (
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
    </Fold>
  );
}
