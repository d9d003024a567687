import { ExternalLink, Heart } from 'lucide-react';
import { useEffect, useState } from 'react';
import {
  APP_CHANGELOG_URL,
  APP_CONTACT_URL,
  APP_COPYRIGHT,
  APP_NAME,
  APP_WEBSITE_URL,
  getLocalizedAppUrl,
} from '../../../shared/identity';
import { openEditorLink } from '../../editor/openEditorLink';
import { useLocale, useTranslation } from '../../i18n';
import { openHelpArticle } from '../../session/helpRequest';
import { Button, ButtonLink } from '../../ui';
import appLogo from '../../ui/icon.svg';
import page from '../../ui/pages.module.css';
import styles from './AboutPage.module.css';
import { AppUpdatesSection } from './AppUpdatesSection';
import { CopyDiagnosticsButton } from './CopyDiagnosticsButton';
import { PrivacyPolicyAccess } from './PrivacyPolicyAccess';
import { getLocalizedReleaseHighlights, getReleaseNotesForVersion } from './releaseNotes';
import { SocialIconLinks } from './SocialIconLinks';
import { EARLY_SUPPORTERS, formatSupporterAmount, formatSupporterTotals } from './supporters';

export function AboutPage() {
  const t = useTranslation();
  const [appVersion, setAppVersion] = useState('0.1.0');
  useEffect(() => {
    window.lorewick.app.getVersion().then(setAppVersion, () => {});
  }, []);
  return (
    <div className={page.content}>
      <Identity appVersion={appVersion} />
      <AppUpdatesSection />
      <Support />
      <div className={styles.section}>
        <PrivacyPolicyAccess />
      </div>
      <Supporters />
      <CurrentVersion appVersion={appVersion} />
      <footer className={styles.footer}>
        <p>{APP_COPYRIGHT}</p>
        <p>{t('appInfo.themeCredit')}</p>
      </footer>
    </div>
  );
}

const PLATFORM_NAMES: Record<string, string> = { darwin: 'macOS', win32: 'Windows', linux: 'Linux' };

function Identity({ appVersion }: { appVersion: string }) {
  const { locale, t } = useLocale();
  const { platform } = window.lorewick;
  return (
    <section aria-label={t('about.title')} className={styles.identity}>
      <img src={appLogo} alt="" />
      <div>
        <h1>{APP_NAME}</h1>
        <p>{t('appInfo.by')}</p>
        <ul className={styles.facts}>
          <li>v{appVersion}</li>
          <li>{t('appInfo.earlyAccess')}</li>
          {platform && <li>{PLATFORM_NAMES[platform] ?? platform}</li>}
        </ul>
        <p className={styles.summary}>{t('about.desktopSummary')}</p>
      </div>
      <div className={styles.controls}>
        <ButtonLink href={getLocalizedAppUrl(locale, 'help/')} endIcon={ExternalLink}>
          {t('about.knowledgeBase')}
        </ButtonLink>
        <ButtonLink href={APP_WEBSITE_URL} endIcon={ExternalLink}>
          {t('about.website')}
        </ButtonLink>
      </div>
    </section>
  );
}

function Support() {
  const t = useTranslation();
  return (
    <div className={styles.section}>
      <div className={styles.controls}>
        <CopyDiagnosticsButton />
        <Button onClick={() => openHelpArticle('hub')}>{t('help.title')}</Button>
        <Button onClick={() => openHelpArticle('terms')}>{t('help.legal.termsTitle')}</Button>
        <Button onClick={() => void openEditorLink(APP_CONTACT_URL)}>{t('help.reportTitle')}</Button>
      </div>
      <p className={styles.hint}>{t('appInfo.diagnosticsHint')}</p>
      <SocialIconLinks />
    </div>
  );
}

function Supporters() {
  const t = useTranslation();
  return (
    <section aria-labelledby="about-supporters" className={styles.section}>
      <header className={styles.head}>
        <div>
          <h2 id="about-supporters">
            <Heart />
            {t('about.supportersTitle')}
          </h2>
          <p>{t('about.supportersIntro')}</p>
        </div>
        <p className={styles.total}>
          <small>{t('about.supportersTotalLabel')}</small>
          {formatSupporterTotals()}
        </p>
      </header>
      <ul className={styles.supporters}>
        {EARLY_SUPPORTERS.map(({ id, name, amount, currency }) => (
          <li key={id}>
            <span>{name}</span>
            <b>{formatSupporterAmount(amount, currency)}</b>
          </li>
        ))}
      </ul>
    </section>
  );
}

function CurrentVersion({ appVersion }: { appVersion: string }) {
  const { locale, t } = useLocale();
  const release = getReleaseNotesForVersion(appVersion);
  return (
    <article className={styles.section}>
      <header className={styles.head}>
        <div>
          <h2>{t('about.versionTitle')}</h2>
          <p className={styles.largeVersion}>v{appVersion}</p>
          {release && <p>{t('about.releasedOn', { date: release.date })}</p>}
        </div>
        <ButtonLink href={APP_CHANGELOG_URL} endIcon={ExternalLink}>
          {t('about.fullChangelog')}
        </ButtonLink>
      </header>
      {release ? (
        <ul className={styles.highlights}>
          {getLocalizedReleaseHighlights(appVersion, locale).map((highlight) => (
            <li key={highlight}>{highlight}</li>
          ))}
        </ul>
      ) : (
        <p>{t('about.noReleaseNotes')}</p>
      )}
    </article>
  );
}
