import { useCallback, useEffect, useState } from 'react';
import type { BackupRecord, WorkspaceSnapshot } from '../../../shared/records';
import { hostSentence, useLocale } from '../../i18n';
import { useToast } from '../../ui/toasts';
import { nativeBackupMessage } from './backupTexts';

/** The state of the latest operation, and its message. */
interface Report {
  status: 'idle' | 'working' | 'saved' | 'error';
  isCreating?: boolean;
  message?: string;
}

/** The backups of the open workspace, and the operations on them. */
export function useBackups(onWorkspaceRestored: (snapshot: WorkspaceSnapshot) => void) {
  const { t, locale } = useLocale();
  const { showToast } = useToast();
  const { workspace } = window.lorewick;
  const [backups, setBackups] = useState<BackupRecord[]>([]);
  /** The key of the text that stands for an empty list. With years of backups, reading them takes many seconds. */
  const [emptyKey, setEmptyKey] = useState('common.loading');
  const [report, setReport] = useState<Report>({ status: 'idle' });
  const [restoringPath, setRestoringPath] = useState<string | null>(null);

  const refresh = useCallback(
    () =>
      workspace.listBackups().then(
        (answer) => {
          setBackups(answer.backups);
          setEmptyKey('settings.noBackupsYet');
        },
        () => setEmptyKey('settings.backupsUnreadable'), // for example, they are on a network drive that is off
      ),
    [workspace],
  );
  // `locale` reloads the list when the language changes.
  useEffect(() => void refresh(), [refresh, locale]);

  const succeed = (message: string) => setReport({ status: 'saved', message });
  const fail = useCallback(
    (error: unknown, fallbackKey: string) => {
      console.error(error);
      const message = nativeBackupMessage(error, t(fallbackKey), t);
      setReport({ status: 'error', message });
      return message;
    },
    [t],
  );

  async function create() {
    setReport({ status: 'working', isCreating: true });
    try {
      const answer = await workspace.createBackup();
      setBackups(answer.backups);
      succeed(t('settings.backupSaved', { filename: answer.backup.filename }));
    } catch (error) {
      fail(error, 'settings.couldNotCreateBackup');
    }
  }

  /** Imports a backup file. Returns the backup, so that the caller can offer to restore it. */
  async function add(): Promise<BackupRecord | null> {
    setReport({ status: 'working' });
    try {
      const { backup, backups: all, canceled } = await workspace.importBackup();
      if (canceled) {
        setReport({ status: 'idle' });
        return null;
      }
      setBackups(all);
      succeed(
        backup ? t('settings.backupAdded', { filename: backup.filename }) : t('settings.backupImported'),
      );
      return backup;
    } catch (error) {
      fail(error, 'settings.couldNotImportBackup');
      return null;
    }
  }

  /**
   * Doesn't block other operations, because copying to a slow drive may take long. The result is also shown as a toast,
   * because the author may have left this page by then.
   */
  async function copyToFolder({ path }: BackupRecord) {
    try {
      const { exportedPath, canceled } = await workspace.exportBackup({ backupPath: path });
      if (canceled) return;
      const message = t('settings.backupExported', { path: exportedPath });
      succeed(message);
      showToast(message, 'success');
    } catch (error) {
      showToast(fail(error, 'settings.couldNotExportBackup'), 'error', { lasting: true });
    }
  }

  /** Before the author has agreed to its losses, a damaged backup isn't restored, but returned with a list of them. */
  async function restore(backup: BackupRecord): Promise<BackupRecord | undefined> {
    const { path, lost } = backup;
    setRestoringPath(path);
    setReport({ status: 'working' });
    let answer: Awaited<ReturnType<typeof workspace.restoreBackup>>;
    try {
      answer = await workspace.restoreBackup({ backupPath: path, mustBeWhole: !lost });
    } catch (error) {
      fail(error, 'settings.couldNotRestoreBackup');
      return;
    } finally {
      setRestoringPath(null);
    }
    if ('lost' in answer) {
      setReport({ status: 'idle' });
      return { ...backup, ...answer };
    }
    const message = t(
      answer.preRestoreSnapshotPath ? 'settings.workspaceRestoredWithSnapshot' : 'settings.workspaceRestored',
    );
    succeed(message);
    // Also as a toast: after a restore the home page opens, and this page's message is gone.
    showToast(message, 'success');
    onWorkspaceRestored(answer);
  }

  async function remove({ path, filename }: BackupRecord) {
    setReport({ status: 'working' });
    try {
      setBackups((await workspace.deleteBackup({ backupPath: path })).backups);
      const message = t('settings.backupDeleted', { filename });
      succeed(message);
      showToast(message, 'success');
    } catch (error) {
      const failure = t('settings.couldNotDeleteBackup');
      setReport({ status: 'error', message: hostSentence(error, failure) });
      showToast(failure, 'error');
      void refresh(); // the list may be out of date: the backup's file may be gone
    }
  }

  return { backups, emptyKey, report, restoringPath, create, add, copyToFolder, restore, remove };
}

export type Backups = ReturnType<typeof useBackups>;
