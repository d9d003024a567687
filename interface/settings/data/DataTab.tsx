import type { ComponentType } from 'react';
import type { WorkspaceSnapshot } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type { SettingsPageProperties } from '../../shell/pages/pageProperties';
import { Button } from '../../ui';
import { SettingsSection } from '../general/settingsParts';
import { BackupsSection } from './BackupsSection';
import type { Backups } from './useBackups';
import type { Workspaces } from './useWorkspaces';
import { WorkspacesSection } from './WorkspacesSection';

/** Readable copies of the workspace. To put the panel in, import it and replace the null. */
const PortableBackupPanel: ComponentType<{
  onWorkspaceRestored(snapshot: WorkspaceSnapshot): void;
  onOpenLocation(projectId: string, locationId: string): void;
  /** A copy became a new workspace. */
  onImported(): void;
}> | null = null;

export function DataTab({
  projectId,
  onImportDocuments,
  onWorkspaceRestored,
  onOpenLocation,
  backups,
  workspaces,
}: SettingsPageProperties & { backups: Backups; workspaces: Workspaces }) {
  const t = useTranslation();
  return (
    <>
      <SettingsSection title={t('appInfo.protectWriting')} line={t('appInfo.backupIntro')} />
      <BackupsSection backups={backups} />
      {PortableBackupPanel && (
        <PortableBackupPanel {...{ onWorkspaceRestored, onOpenLocation }} onImported={workspaces.refresh} />
      )}
      <SettingsSection
        title={t('appInfo.importContent')}
        line={t('appInfo.importDescription')}
        action={
          <Button disabled={!projectId} onClick={() => void onImportDocuments()}>
            {t('settings.importDocumentsAction')}
          </Button>
        }
      />
      <WorkspacesSection workspaces={workspaces} />
    </>
  );
}
