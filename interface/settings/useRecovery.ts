import { useEffect, useState } from 'react';
import type {
  ActionAnswer,
  RecoveryOpenAnswer,
  RecoveryStatus,
  WorkspaceSnapshot,
} from '../../shared/records';
import { useTranslation } from '../i18n';
import { useToast } from '../ui/toasts';

type Action = 'restore' | 'open' | 'empty' | 'rollback' | 'folder';

const FAILURES: Record<Action, string> = {
  restore: 'recovery.restoreFailed',
  open: 'recovery.openFailed',
  empty: 'recovery.emptyBlocked',
  rollback: 'recovery.rollbackFailed',
  folder: 'recovery.openBackupsFailed',
};

/** The ways back to a workspace, and what the host has found out about them. */
export function useRecovery(onRecovered: (snapshot?: WorkspaceSnapshot) => Promise<void> | void) {
  const t = useTranslation();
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
  const openBackups = () => run('folder', recovery.openBackupsFolder, () => {});

  return {
    ...{ status, isLooking, working, isEmptyArmed, armEmpty },
    ...{ openWorkspace, restoreBackup, rollBack, startEmpty, openBackups },
  };
}
