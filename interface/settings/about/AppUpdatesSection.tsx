import { Download, ExternalLink } from 'lucide-react';
import { useEffect, useState } from 'react';
import { APP_DOWNLOAD_URL } from '../../../shared/identity';
import type { UpdateDownloadProgress } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { saveEverything } from '../../session/unsavedWork';
import { Button, ButtonLink } from '../../ui';
import { useToast } from '../../ui/toasts';
import styles from './AboutPage.module.css';
import { LinuxInstallAction } from './LinuxInstallAction';
import { browserUpdateHint, translateUpdateErrorMessage } from './updateErrors';

const nothingYet: UpdateDownloadProgress = { state: 'idle', percent: 0, error: null };

/** Shows the installed version, and checks for updates when the author clicks a button. */
export function AppUpdatesSection() {
  const t = useTranslation();
  const { showToast } = useToast();
  const { app } = window.lorewick;
  const browserHint = browserUpdateHint(t);
  const [appVersion, setAppVersion] = useState('0.1.0');
  const [updateStatus, setUpdateStatus] = useState<string | null>(null);
  const [checkingUpdates, setCheckingUpdates] = useState(false);
  const [updateAvailable, setUpdateAvailable] = useState(false);
  const [autoUpdateSupported, setAutoUpdateSupported] = useState(false);
  const [downloadProgress, setDownloadProgress] = useState(nothingYet);
  const [downloadingUpdate, setDownloadingUpdate] = useState(false);
  const [browserFailed, setBrowserFailed] = useState(false);
  const [preparationFailed, setPreparationFailed] = useState(false);

  useEffect(() => {
    app.getVersion().then(setAppVersion, () => setAppVersion('0.1.0'));
    return app.onUpdateDownloadProgress((progress) => {
      setDownloadProgress(progress);
      if (progress.state === 'ready') setUpdateStatus(t('settings.updateDownloaded'));
      if (progress.state === 'error' && progress.error)
        setUpdateStatus(translateUpdateErrorMessage(t, progress.error));
    });
  }, [app, t]);

  async function check() {
    setCheckingUpdates(true);
    setBrowserFailed(false);
    setUpdateStatus(null);
    try {
      const result = await app.checkForUpdates();
      setAutoUpdateSupported(result.autoUpdateSupported);
      setDownloadProgress(result.downloadProgress);
      const newer = !result.error && result.updateAvailable ? result.latestVersion : null;
      setUpdateAvailable(newer !== null);
      if (result.error) setUpdateStatus(translateUpdateErrorMessage(t, result.error));
      else if (newer) setUpdateStatus(t('settings.updateAvailable', { version: newer }));
      else setUpdateStatus(t('settings.upToDate'));
    } catch {
      setUpdateAvailable(false);
      setUpdateStatus(t('settings.updateCheckFailed'));
    }
    setCheckingUpdates(false);
  }

  async function download() {
    setDownloadingUpdate(true);
    setBrowserFailed(false);
    // "Downloading" is shown before the request: when that ends, the status already shows the download's result.
    if (autoUpdateSupported) setUpdateStatus(t('settings.downloadingUpdate'));
    const answer = await app.downloadUpdate().catch(() => null);
    if (!answer?.ok) {
      setBrowserFailed(!autoUpdateSupported);
      setUpdateStatus(
        autoUpdateSupported
          ? translateUpdateErrorMessage(t, answer?.error || 'Download failed.')
          : t('about.browserFailed'),
      );
    } else if (!autoUpdateSupported) setUpdateStatus(browserHint);
    setDownloadingUpdate(false);
  }

  async function install() {
    const fail = () => {
      setPreparationFailed(true);
      setUpdateStatus(t('settings.updateBackupFailed'));
    };
    if (!(await saveEverything())) return fail();
    const answer = await app.quitAndInstall();
    if (answer.ok) return;
    fail();
    showToast(
      answer.error ? translateUpdateErrorMessage(t, answer.error) : t('settings.updateBackupFailed'),
      'error',
    );
  }

  const isDownloading = downloadProgress.state === 'downloading';
  const isReady = downloadProgress.state === 'ready';
  return (
    <section aria-labelledby="about-updates" className={styles.section}>
      <h2 id="about-updates">
        <Download />
        {t('settings.versionUpdates')}
      </h2>
      <p>{t('settings.versionDescriptionDetailed')}</p>
      <div className={styles.controls}>
        <LinuxInstallAction />
        <span className={styles.version}>v{appVersion}</span>
        <Button disabled={checkingUpdates} onClick={check}>
          {t(checkingUpdates ? 'settings.checking' : 'settings.checkForUpdates')}
        </Button>
        {updateAvailable && (
          <Button
            tone={isReady ? 'ghost' : 'accent'}
            disabled={downloadingUpdate || isDownloading}
            onClick={download}
          >
            {isDownloading
              ? t('settings.downloading', { percent: Math.round(downloadProgress.percent) })
              : t('settings.downloadUpdate')}
          </Button>
        )}
        {isReady && (
          <Button tone="accent" onClick={() => void install().catch((error) => console.error(error))}>
            {t(preparationFailed ? 'settings.tryBackupAgain' : 'settings.restartToInstall')}
          </Button>
        )}
        {browserFailed && (
          <ButtonLink href={APP_DOWNLOAD_URL} endIcon={ExternalLink}>
            {t('settings.downloadLatest')}
          </ButtonLink>
        )}
      </div>
      <p role="status" className={styles.status}>
        {updateStatus}
      </p>
      {updateAvailable && !autoUpdateSupported && !browserFailed && updateStatus !== browserHint && (
        <p>{browserHint}</p>
      )}
    </section>
  );
}
