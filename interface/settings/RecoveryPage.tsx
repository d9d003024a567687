import { FolderOpen, ShieldAlert } from 'lucide-react';
import { APP_NAME } from '../../shared/identity';
import type { RecoveryCandidate, RecoveryStatus, WorkspaceSnapshot } from '../../shared/records';
import { useLocale } from '../i18n';
import { Button, List, Row, Waiting } from '../ui';
import { formatBackupDate, nameLosses } from './data/backupTexts';
import styles from './RecoveryPage.module.css';
import { useRecovery } from './useRecovery';

/** Patterns for the host's error message, with the text that explains the error to the author. */
const REASONS: [RegExp, key: string][] = [
  [/\b(EACCES|EPERM)\b/, 'recovery.forbidden'],
  [/restore|recovery record/i, 'recovery.restoreInterrupted'],
  [/Another program left changes/, 'recovery.halfChanged'],
];

/** The translation key of a text about a workspace that the author may open, e.g. that it is empty. */
function offerOf({ isArriving, isReadableInPart, signals }: RecoveryCandidate): string {
  if (isArriving) return 'recovery.partlyThere';
  if (isReadableInPart) return 'recovery.readableInPart';
  const isEmpty = signals?.documents === 0 && signals.projects === 0;
  return isEmpty ? 'recovery.holdsNothing' : 'recovery.readyToOpen';
}

function BackupsFound(status: RecoveryStatus) {
  const { t, dateLocale } = useLocale();
  const { latestBackupLost: lost, latestBackupCreatedAt: time } = status;
  const latest = {
    name: status.latestBackupLibrary ?? '',
    date: time ? formatBackupDate(time, dateLocale) : '',
  };
  const newer = status.candidates
    .find(({ backups }) => backups.some(({ path }) => path === status.latestBackupPath))
    ?.backups.find((backup) => backup.lost);
  if (lost) {
    return (
      <p>
        {t('recovery.damagedBackup', latest)} {nameLosses(lost, t)}
      </p>
    );
  }
  return (
    <p className="meta">
      {status.backupCount > 0
        ? t('recovery.backupSummary', { count: status.backupCount })
        : t('recovery.noBackupsFound')}{' '}
      {time && t('recovery.latestBackup', latest)}{' '}
      {newer && t('recovery.newerIsDamaged', { date: formatBackupDate(newer.createdAt, dateLocale) })}
    </p>
  );
}

/** Replaces the whole interface if no workspace could be opened: offers backups, other workspaces, and a new start. */
export function RecoveryPage({
  errorMessage,
  onRecovered,
}: {
  errorMessage: string;
  /** Called without a snapshot if the workspace must be loaded again. */
  onRecovered(snapshot?: WorkspaceSnapshot): Promise<void> | void;
}) {
  const { t } = useLocale();
  const { status, active, awaited, best, isLooking, working, isEmptyArmed, armEmpty, ...recovery } =
    useRecovery(onRecovered);

  const reason = status?.startupError ?? errorMessage;
  const cause = awaited?.isArriving
    ? 'recovery.arriving'
    : awaited
      ? 'recovery.folderGone'
      : active?.isReadableInPart
        ? best === active
          ? 'recovery.damagedButBest'
          : 'recovery.damaged'
        : (REASONS.find(([sign]) => sign.test(reason))?.[1] ?? 'recovery.safeReason');
  const candidates = (status?.candidates ?? []).filter(
    ({ state, isReadableInPart }) => state === 'nonempty' || state === 'empty' || isReadableInPart,
  );
  const canRollBack = !!status && (status.hasLocalAppSnapshot || status.hasOnlinePreviousVersion);
  const previousVersion = status?.previousAppVersion;
  const rollBackLabel = previousVersion
    ? t('recovery.rollbackVersion', { version: previousVersion })
    : t('recovery.rollbackApp');
  const describe = (candidate: RecoveryCandidate) =>
    [
      t(offerOf(candidate)),
      candidate.backups.length > 0 && t('recovery.ownBackups', { count: candidate.backups.length }),
    ]
      .filter(Boolean)
      .join(' · ');

  return (
    <main className={styles.page}>
      <section className={styles.card}>
        <header className={styles.head}>
          <ShieldAlert />
          <div>
            <h1>{t(awaited ? 'recovery.waiting' : 'recovery.title', { appName: APP_NAME })}</h1>
            <p>
              {!isLooking &&
                t(cause, { appName: APP_NAME, name: active?.label ?? '', path: active?.path ?? '' })}
            </p>
          </div>
        </header>
        {!awaited && !best && !isLooking && <p>{t('recovery.description')}</p>}
        {isLooking && <Waiting className="meta">{t('recovery.looking')}</Waiting>}
        {status && <BackupsFound {...status} />}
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
                  onClick={() => void recovery.openWorkspace(candidate.path)}
                >
                  {candidate.label}
                </Row>
              ))}
            </List>
          </div>
        )}
        <div className={styles.actions}>
          {awaited && (
            <Button
              tone="accent"
              size="large"
              busy={working === 'again'}
              disabled={working !== null}
              onClick={() => void recovery.tryAgain()}
            >
              {t('recovery.tryAgain')}
            </Button>
          )}
          {best && (
            <Button
              tone="accent"
              size="large"
              busy={working === 'open'}
              disabled={working !== null}
              onClick={() => void recovery.openWorkspace(best.path)}
            >
              {t('recovery.openBest', { name: best.label })}
            </Button>
          )}
          <Button
            tone={awaited || best ? 'ghost' : 'accent'}
            size="large"
            busy={working === 'restore'}
            disabled={working !== null || !status?.latestBackupPath}
            onClick={() => void recovery.restoreBackup()}
          >
            {t(
              working === 'restore'
                ? 'common.restoring'
                : status?.latestBackupLost
                  ? 'recovery.restoreDamagedBackup'
                  : 'recovery.restoreLatestBackup',
            )}
          </Button>
          <Button
            size="large"
            busy={working === 'rollback'}
            disabled={working !== null || !canRollBack}
            onClick={() => void recovery.rollBack()}
          >
            {working === 'rollback' ? t('recovery.working') : rollBackLabel}
          </Button>
          <Button
            size="large"
            busy={working === 'folder'}
            disabled={working !== null}
            onClick={() => void recovery.openBackups()}
          >
            {t(working === 'folder' ? 'recovery.working' : 'recovery.openBackupsFolder')}
          </Button>
          <Button
            tone={isEmptyArmed ? 'danger' : 'ghost'}
            size="large"
            busy={working === 'empty'}
            disabled={working !== null}
            onClick={() => (isEmptyArmed ? void recovery.startEmpty() : armEmpty(true))}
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
