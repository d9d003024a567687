import { Download, RefreshCw, X } from 'lucide-react';
import { useCallback, useEffect, useId, useState } from 'react';
import { APP_DOWNLOAD_URL } from '../../../shared/identity';
import { type Translator, useTranslation } from '../../i18n';
import { Button, ButtonLink, IconButton, ProgressBar } from '../../ui';
import { useToast } from '../../ui/toasts';
import styles from './AppUpdateBanner.module.css';
import type { AppUpdateState } from './appUpdate';
import { browserUpdateHint, MANUAL_UPDATE_ERROR } from './updateErrors';
import { useAppUpdate } from './useAppUpdate';

/** The banner below the top bar that offers updates. It is hidden if there is none. */
export const AppUpdate = () => <AppUpdateBanner update={useAppUpdate()} />;

export function AppUpdateBanner({ update }: { update: AppUpdateState }) {
  const t = useTranslation();
  const { showToast } = useToast();
  const titleId = useId();
  const [hasPreparationFailed, setHasPreparationFailed] = useState(false);

  const reportFailure = useCallback(() => {
    setHasPreparationFailed(true);
    showToast(t('settings.updateBackupFailed'), 'error');
  }, [t, showToast]);
  // Listens even while the banner is hidden: an update may fail that was to be installed on quitting.
  useEffect(() => window.lorewick.app.onUpdateInstallFailed(reportFailure), [reportFailure]);

  if (!update.bannerVisible) return null;
  const { state, percent } = update.downloadProgress;
  const isOffer = state !== 'downloading' && state !== 'ready';
  const downloadingText = t('settings.downloading', { percent: Math.round(percent) });
  return (
    <section aria-labelledby={titleId} className={styles.banner}>
      <div className={styles.text}>
        <h2 id={titleId}>
          {state === 'ready'
            ? t('settings.updateReadyTitle')
            : t('settings.updateBannerTitle', { version: update.latestVersion ?? '' })}
        </h2>
        <p role="status">{hasPreparationFailed ? t('settings.updateBackupFailed') : describe(t, update)}</p>
      </div>
      {state === 'downloading' && (
        <div className={styles.progress}>
          <ProgressBar value={Math.max(4, Math.round(percent))} label={downloadingText} />
          <p className="meta number">{downloadingText}</p>
        </div>
      )}
      {state === 'ready' && (
        <Button
          icon={RefreshCw}
          onClick={async () => {
            if (!(await update.restartToInstall())) reportFailure();
          }}
        >
          {t(hasPreparationFailed ? 'settings.tryBackupAgain' : 'settings.restartApp')}
        </Button>
      )}
      {isOffer && (
        <div className={styles.actions}>
          <Button
            icon={Download}
            disabled={update.downloading}
            onClick={() => void update.downloadAndInstallNow()}
          >
            {t(update.autoUpdateSupported ? 'settings.downloadAndInstallNow' : 'settings.downloadUpdate')}
          </Button>
          {state === 'error' && !update.autoUpdateSupported && (
            <ButtonLink href={APP_DOWNLOAD_URL}>{t('about.download')}</ButtonLink>
          )}
          <Button tone="plain" onClick={update.dismissPrompt}>
            {t('settings.updateLater')}
          </Button>
          <IconButton icon={X} label={t('common.dismiss')} onClick={update.dismissPrompt} />
        </div>
      )}
    </section>
  );
}

function describe(t: Translator, { downloadProgress, autoUpdateSupported }: AppUpdateState): string {
  const { state, error } = downloadProgress;
  if (state === 'ready') return t('settings.updateReadyDescription');
  if (state === 'downloading') return t('settings.updateDownloadingDescription');
  if (state === 'error') {
    if (error === MANUAL_UPDATE_ERROR) return t('about.browserFailed');
    if (error?.includes('packaged app')) return t('settings.devUpdateOnlyPackaged');
    return error || t('settings.updateDownloadFailed');
  }
  return autoUpdateSupported ? t('settings.updateBannerDescription') : browserUpdateHint(t);
}
