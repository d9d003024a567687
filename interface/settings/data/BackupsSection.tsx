/*
 * Draws the list of backups, the buttons that work on them and the report of the latest operation.
 * The operations and their state come in through `backups`; the section itself keeps only the
 * question that its dialog is asking. Creating, importing and copying start at once, while
 * restoring and deleting wait for the dialog's confirmation. A restore can lead back to the
 * dialog, because a damaged backup is returned instead of restored, and its losses are then part
 * of the next question.
 */
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { flushSync } from 'react-dom';
import type { BackupRecord } from '../../../shared/records';
import { useLocale } from '../../i18n';
import { Button, ConfirmDialog, IconButton, reveal, StatusCallout } from '../../ui';
import { SettingsSection } from '../general/settingsParts';
import { formatBackupDate, formatBytes, nameLosses } from './backupTexts';
import styles from './data.module.css';
import type { Backups } from './useBackups';

export function BackupsSection({ backups }: { backups: Backups }) {
  const { t, dateLocale } = useLocale();
  // Holds one question at a time, so at most one dialog is open. It keeps the whole record, not
  // just the path, because the record of a damaged backup carries the `lost` list that the dialog
  // shows and that the next restore looks at.
  const [question, ask] = useState<{ kind: 'restore' | 'delete'; backup: BackupRecord } | null>(null);
  const { status, message } = backups.report;
  // Copying to a folder doesn't set this status, so the buttons stay usable during a slow copy.
  const isWorking = status === 'working';

  // Nothing is asked if the import was cancelled or failed, as `add` then returns null. By the
  // time of the question the backup is already in the list, so declining it loses nothing.
  async function addAndRestore() {
    const backup = await backups.add();
    if (backup) ask({ kind: 'restore', backup });
  }
  // A damaged backup takes two rounds. The first call has no `lost` and demands a whole backup;
  // the host's list of losses comes back on a copy of the record. Confirming that copy calls this
  // again, now with `lost` set, and the damage is accepted. After a success or an error the result
  // is undefined and no question follows.
  async function restore(backup: BackupRecord) {
    const damaged = await backups.restore(backup);
    if (damaged) ask({ kind: 'restore', backup: damaged });
  }

  return (
    <SettingsSection
      title={t('appInfo.nativeBackup')}
      action={
        <>
          <Button disabled={isWorking} onClick={() => void addAndRestore()}>
            {t('settings.importBackup')}
          </Button>
          <Button
            tone="accent"
            busy={backups.report.isCreating}
            disabled={isWorking}
            onClick={() => void backups.create()}
          >
            {t('settings.createBackup')}
          </Button>
        </>
      }
      line={t('appInfo.nativeDescription')}
    >
      <p className={styles.note}>{t('appInfo.sameDriveBackup')}</p>
      {backups.backups.length > 0 ? (
        <ul className={styles.backups}>
          {backups.backups.map((backup) => (
            <li key={backup.path}>
              <div>
                <b title={backup.filename}>{backup.filename}</b>
                <small>
                  {formatBackupDate(backup.createdAt, dateLocale)} ·{' '}
                  {formatBytes(backup.sizeBytes, t, dateLocale)}
                </small>
              </div>
              <Button
                size="small"
                tone="plain"
                disabled={isWorking}
                onClick={() => void backups.copyToFolder(backup)}
              >
                {t('appInfo.copyBackup')}
              </Button>
              <Button
                size="small"
                tone="plain"
                busy={backup.path === backups.restoringPath}
                disabled={isWorking}
                onClick={() => ask({ kind: 'restore', backup })}
              >
                {t(backup.path === backups.restoringPath ? 'common.restoring' : 'common.restore')}
              </Button>
              <IconButton
                tone="danger"
                icon={Trash2}
                label={t('settings.deleteBackup')}
                disabled={isWorking}
                onClick={() => ask({ kind: 'delete', backup })}
              />
            </li>
          ))}
        </ul>
      ) : (
        <p className={styles.empty}>{t(backups.emptyKey)}</p>
      )}
      {message && (status === 'saved' || status === 'error') && (
        <div key={message} ref={reveal} className={styles.report}>
          <StatusCallout variant={status === 'saved' ? 'success' : 'error'}>{message}</StatusCallout>
        </div>
      )}
      {question && (
        <Question
          {...question}
          onClose={() => ask(null)}
          onConfirm={question.kind === 'restore' ? restore : backups.remove}
        />
      )}
    </SettingsSection>
  );
}

function Question({
  kind,
  backup,
  onClose,
  onConfirm,
}: {
  kind: 'restore' | 'delete';
  backup: BackupRecord;
  onClose(): void;
  onConfirm(backup: BackupRecord): Promise<void>;
}) {
  const { t } = useLocale();
  // An empty `lost` list still counts as damaged: the dialog then says so without naming any text.
  const { filename, lost } = backup;
  const isRestore = kind === 'restore';
  const question = t(isRestore ? 'settings.restoreConfirm' : 'settings.deleteBackupConfirm', { filename });
  return (
    <ConfirmDialog
      danger
      title={t(isRestore ? 'common.restore' : 'settings.deleteBackup')}
      message={lost ? `${t('settings.backupDamaged')} ${nameLosses(lost, t)}\n\n${question}` : question}
      confirmLabel={t(isRestore ? 'common.restore' : 'common.delete')}
      onCancel={onClose}
      onConfirm={() => {
        // Closes the dialog first: while it is open, no backup can be restored.
        flushSync(onClose);
        // The record comes from this render's properties, so it is still at hand after the dialog
        // has gone. Starting only now also means that the closing can't wipe out a follow-up
        // question about a damaged backup.
        void onConfirm(backup);
      }}
    />
  );
}
