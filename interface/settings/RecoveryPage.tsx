import { FolderOpen, ShieldAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import { APP_NAME } from '../../shared/identity';
import type {
  ActionAnswer,
  RecoveryCandidate,
  RecoveryOpenAnswer,
  RecoveryStatus,
  WorkspaceSnapshot,
} from '../../shared/records';
import { useLocale } from '../i18n';
import { Button, List, Row, Waiting } from '../ui';
import { useToast } from '../ui/toasts';
import { formatBackupDate } from './data/backupTexts';
import styles from './RecoveryPage.module.css';

type Action = 'restore' | 'open' | 'empty' | 'rollback' | 'folder';

/** What the host says of the failure, and what the author reads about it. */
const REASONS: [RegExp, key: string][] = [
  [/restore|recovery record/i, 'recovery.restoreInterrupted'],
  [/Another program left changes/, 'recovery.halfChanged'],
];

const FAILURES: Record<Action, string> = {
  restore: 'recovery.restoreFailed',
  open: 'recovery.openFailed',
  empty: 'recovery.emptyBlocked',
  rollback: 'recovery.rollbackFailed',
  folder: 'recovery.openBackupsFailed',
};

/** Takes the place of the whole interface when no workspace could be opened, and offers every way back to one. */
export function RecoveryPage({
  errorMessage,
  onRecovered,
}: {
  errorMessage: string;
  /** Without a snapshot the workspace has to be read again. */
  onRecovered(snapshot?: WorkspaceSnapshot): Promise<void> | void;
}) {
  const { t, dateLocale } = useLocale();
  const { showToast } = useToast();
  const { recovery } = window.lorewick;
  const [status, setStatus] = useState<RecoveryStatus | null>(null);
  // Every backup is read and checked first, which takes a while in a large library.
  const [isLooking, setLooking] = useState(true);
  const [working, setWorking] = useState<Action | null>(null);
  const [isEmptyArmed, armEmpty] = useState(false);

  useEffect(() => {
    recovery
      .getStatus()
      .then(setStatus, console.error)
      .finally(() => setLooking(false));
  }, [recovery]);

  /** One action at a time. A request that fails outright is told like one that the host refuses. */
  async function run<Answer extends ActionAnswer | RecoveryOpenAnswer>(
    action: Action,
    request: () => Promise<Answer>,
    onSuccess: (answer: Extract<Answer, { ok: true }>) => Promise<void> | void,
  ) {
    setWorking(action);
    try {
      const answer = await request();
      if (!answer.ok) throw new Error(answer.error);
      await onSuccess(answer as Extract<Answer, { ok: true }>);
    } catch (error) {
      console.error(error);
      showToast(t(FAILURES[action]), 'error');
      armEmpty(false);
    } finally {
      setWorking(null);
    }
  }

  const openWorkspace = (path: string) =>
    run(
      'open',
      () => recovery.openWorkspace(path),
      ({ snapshot }) => onRecovered(snapshot),
    );
  const restoreBackup = () =>
    run('restore', recovery.restoreLatestBackup, () => {
      showToast(t('recovery.restoreSucceeded'), 'success');
      return onRecovered();
    });
  const rollBack = () =>
    run('rollback', recovery.rollbackApp, () => showToast(t('recovery.rollbackStarted'), 'success'));
  const startEmpty = () =>
    run(
      'empty',
      () => recovery.acknowledgeEmpty({ confirmed: true }),
      ({ snapshot }) => onRecovered(snapshot),
    );

  const reason = status?.startupError ?? errorMessage;
  const candidates = (status?.candidates ?? []).filter(
    ({ state, isReadableInPart }) => state === 'nonempty' || state === 'empty' || isReadableInPart,
  );
  const canRollBack = !!status && (status.hasLocalAppSnapshot || status.hasOnlinePreviousVersion);
  const previousVersion = status?.previousAppVersion;
  const rollBackLabel = previousVersion
    ? t('recovery.rollbackVersion', { version: previousVersion })
    : t('recovery.rollbackApp');
  const describe = ({ backups, isReadableInPart }: RecoveryCandidate) =>
    [
      t(isReadableInPart ? 'recovery.readableInPart' : 'recovery.readyToOpen'),
      backups.length > 0 && t('recovery.ownBackups', { count: backups.length }),
    ]
      .filter(Boolean)
      .join(' · ');

  return (
    <main className={styles.page}>
      <section className={styles.card}>
        <header className={styles.head}>
          <ShieldAlert />
          <div>
            <h1>{t('recovery.title', { appName: APP_NAME })}</h1>
            <p>
              {t(REASONS.find(([sign]) => sign.test(reason))?.[1] ?? 'recovery.safeReason', {
                appName: APP_NAME,
              })}
            </p>
          </div>
        </header>
        <p>{t('recovery.description')}</p>
        {isLooking && <Waiting className="meta">{t('common.loading')}</Waiting>}
        {status && (
          <p className="meta">
            {status.backupCount > 0
              ? t('recovery.backupSummary', { count: status.backupCount })
              : t('recovery.noBackupsFound')}{' '}
            {status.latestBackupCreatedAt &&
              t('recovery.latestBackup', {
                name: status.latestBackupLibrary ?? '',
                date: formatBackupDate(status.latestBackupCreatedAt, dateLocale),
              })}
          </p>
        )}
        {candidates.length > 0 && (
          <div>
            <h2 className="caps">{t('recovery.workspacesFound')}</h2>
            <List className={styles.workspaces}>
              {candidates.map((candidate) => (
                <Row
                  key={candidate.path}
                  icon={FolderOpen}
                  title={candidate.path}
                  detail={describe(candidate)}
                  disabled={working !== null}
                  onClick={() => void openWorkspace(candidate.path)}
                >
                  {candidate.label}
                </Row>
              ))}
            </List>
          </div>
        )}
        <div className={styles.actions}>
          <Button
            tone="accent"
            size="large"
            busy={working === 'restore'}
            disabled={working !== null || !status?.latestBackupPath}
            onClick={() => void restoreBackup()}
          >
            {t(working === 'restore' ? 'common.restoring' : 'recovery.restoreLatestBackup')}
          </Button>
          <Button
            size="large"
            busy={working === 'rollback'}
            disabled={working !== null || !canRollBack}
            onClick={() => void rollBack()}
          >
            {working === 'rollback' ? t('recovery.working') : rollBackLabel}
          </Button>
          <Button
            size="large"
            busy={working === 'folder'}
            disabled={working !== null}
            onClick={() => void run('folder', recovery.openBackupsFolder, () => {})}
          >
            {t(working === 'folder' ? 'recovery.working' : 'recovery.openBackupsFolder')}
          </Button>
          <Button
            tone={isEmptyArmed ? 'danger' : 'ghost'}
            size="large"
            busy={working === 'empty'}
            disabled={working !== null}
            onClick={() => (isEmptyArmed ? void startEmpty() : armEmpty(true))}
          >
            {t(
              working === 'empty'
                ? 'recovery.working'
                : isEmptyArmed
                  ? 'recovery.confirmEmpty'
                  : 'recovery.startEmpty',
            )}
          </Button>
          {isEmptyArmed && working !== 'empty' && (
            <Button tone="plain" size="large" disabled={working !== null} onClick={() => armEmpty(false)}>
              {t('common.cancel')}
            </Button>
          )}
        </div>
      </section>
    </main>
  );
}
