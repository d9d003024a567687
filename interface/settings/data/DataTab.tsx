/*
 * Lays out the settings for backups, portable backups, document import and workspaces. It keeps no
 * state of its own: `backups` and `workspaces` arrive with their operations and are handed on to
 * the sections. The two meet in the portable panel, which gets `workspaces.refresh` as its
 * `onImported` callback.
 */
import { useTranslation } from '../../i18n';
import { Button } from '../../ui';
import { SettingsSection } from '../general/settingsParts';
import { PortableBackupPanel } from '../portable/PortableBackupPanel';
import type { SettingsPageProperties } from '../SettingsPage';
import { BackupsSection } from './BackupsSection';
import type { Backups } from './useBackups';
import type { Workspaces } from './useWorkspaces';
import { WorkspacesSection } from './WorkspacesSection';

export function DataTab({
  projectId,
  importProgress,
  onImportDocuments,
  onWorkspaceRestored,
  onOpenLocation,
  backups,
  workspaces,
}: SettingsPageProperties & { backups: Backups; workspaces: Workspaces }) {
  // Importing documents needs an open project. The button is busy as soon as `importProgress`
  // isn't null, but keeps its usual label until `total` is above zero.
  const t = useTranslation();
  return (
    <>
      <SettingsSection title={t('appInfo.protectWriting')} line={t('appInfo.backupIntro')} />
      <BackupsSection backups={backups} />
      <PortableBackupPanel {...{ onWorkspaceRestored, onOpenLocation }} onImported={workspaces.refresh} />
      <SettingsSection
        title={t('appInfo.importContent')}
        line={t('appInfo.importDescription')}
        action={
          <Button
            disabled={!projectId}
            busy={importProgress !== null}
            onClick={() => void onImportDocuments()}
          >
            {importProgress?.total
              ? t('common.importProgress', { ...importProgress })
              : t('settings.importDocumentsAction')}
          </Button>
        }
      />
      <WorkspacesSection workspaces={workspaces} />
    </>
  );
}
