import { useEffect, useRef, useState } from 'react';
import type {
  RecoveryOpenResult,
  RecoveryRestoreResult,
  RecoveryStatus,
  WorkspaceSnapshot,
} from '../../shared/records';
import { useTranslation } from '../i18n';
import { useToast } from '../ui/toasts';

type Action = 'again' | 'restore' | 'open' | 'empty' | 'rollback' | 'folder';

const FAILURES: Record<Action, string> = {
  again: 'recovery.notYet',
  restore: 'recovery.restoreFailed',
  open: 'recovery.openFailed',
  empty: 'recovery.emptyBlocked',
  rollback: 'recovery.rollbackFailed',
  folder: 'recovery.openBackupsFailed',
};

const LOOK_EVERY_MS = 5000;

/** The state and the operations of the recovery page. */
export function useRecovery(onRecovered: (snapshot?: WorkspaceSnapshot) => Promise<void> | void) {
  const t = useTranslation();
  const { showToast } = useToast();
  const { recovery } = window.lorewick;
  const [status, setStatus] = useState<RecoveryStatus | null>(null);
  // The host first checks every backup, which takes a while in a large library.
  const [isLooking, setLooking] = useState(true);
  const [working, setWorking] = useState<Action | null>(null);
  const [isEmptyArmed, armEmpty] = useState(false);

  useEffect(() => {
    recovery
      .getStatus()
      .then(setStatus, console.error)
      .finally(() => setLooking(false));
  }, [recovery]);

  const active = status?.candidates.find(({ id }) => id === 'config-active');
  // The last workspace may come back by itself: its drive isn't connected, or its file is still being synced.
  const isAwaited = active?.isArriving || (active?.state === 'missing' && !active.hasUserData);
  const awaited = isAwaited ? active : null;
  const best = awaited ? null : status?.candidates.find(({ path }) => path === status.bestLibraryPath);
  const lastLook = useRef<Promise<boolean>>(Promise.resolve(false));

  useEffect(() => {
    if (!awaited || working !== null) return;
    const look = async () => {
      const answer = await recovery.tryAgain();
      if (answer.ok) await onRecovered(answer.snapshot);
      return answer.ok;
    };
    let isLookingNow = false;
    const timer = setInterval(async () => {
      if (isLookingNow) return;
      isLookingNow = true;
      lastLook.current = look().catch(() => false);
      isLookingNow = await lastLook.current; // stays true once the missing workspace is open: no more checks follow
    }, LOOK_EVERY_MS);
    return () => clearInterval(timer);
  }, [awaited, working, recovery, onRecovered]);

  /** Runs an operation. A failed request is reported like one that the host refuses. */
  async function run<Answer extends RecoveryRestoreResult | RecoveryOpenResult>(
    action: Action,
    request: () => Promise<Answer>,
    onSuccess: (answer: Extract<Answer, { ok: true }>) => Promise<void> | void,
  ) {
    setWorking(action);
    try {
      if (await lastLook.current) return;
      const answer = await request();
      if (!answer.ok) throw new Error(answer.error);
      await onSuccess(answer as Extract<Answer, { ok: true }>);
    } catch (error) {
      console.error(error);
      const isFull = /\b(ENOSPC|EDQUOT)\b/.test(String(error));
      showToast(t(isFull ? 'appInfo.backupErrors.FULL' : FAILURES[action]), 'error');
      armEmpty(false);
      // The drive may be back, but its workspace damaged: then the author has to choose what to do.
      if (action === 'again') await recovery.getStatus().then(setStatus, console.error);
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
  const tryAgain = () => run('again', recovery.tryAgain, ({ snapshot }) => onRecovered(snapshot));
  const restoreBackup = () =>
    run('restore', recovery.restoreLatestBackup, ({ isWhole, replacedPath: path }) => {
      if (path) showToast(t('recovery.replacedKept', { path }), 'success', { lasting: true });
      else showToast(t(isWhole ? 'recovery.wholeAgain' : 'recovery.restoreSucceeded'), 'success');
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
  const openBackups = () => run('folder', recovery.openBackupsFolder, () => {});

  return {
    ...{ status, active, awaited, best, isLooking, working, isEmptyArmed, armEmpty },
    ...{ tryAgain, openWorkspace, restoreBackup, rollBack, startEmpty, openBackups },
  };
}
