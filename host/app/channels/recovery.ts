import type { Handlers } from '../../../shared/bridge';
import { getRecoveryStatus, openBackupsFolder, rollbackToPreviousAppVersion } from '../../safety/recovery';
import {
  openFoundLibrary,
  restoreLatestBackup,
  startEmptyLibrary,
  tryAgain,
  type WorkspaceOpener,
} from '../../workspace/recoveryOpening';
import { appState, getDatabase } from '../appState';
import { addNotice } from '../libraryNotices';
import { withAppLevelState } from '../overlay';
import { openWorkspaceSafely, requireSavedText } from '../workspaces';
import type { Sender } from './sender';

const opener = ({ window }: Sender): WorkspaceOpener => ({
  userDataPath: appState.dataFolder,
  async open(path, allowCreate, acceptsLoss) {
    await requireSavedText(window);
    await openWorkspaceSafely(path, allowCreate, { acceptsLoss });
  },
  activate: async (path) => appState.workspaceManager?.setActiveWorkspacePath(path),
  addNotice,
  snapshot: async () => withAppLevelState(await getDatabase().getWorkspaceSnapshot()),
});

/** Rejects an action while the workspace manager doesn't exist yet. */
const whenReady = <Input extends unknown[], Answer>(
  action: (sender: Sender, ...input: Input) => Promise<Answer>,
) =>
  async function (this: Sender, ...input: Input) {
    return appState.workspaceManager
      ? action(this, ...input)
      : ({ ok: false, error: 'Workspace manager is not ready.' } as const);
  };

export const recovery: Handlers<Sender>['recovery'] = {
  getStatus: () => getRecoveryStatus(appState.dataFolder, appState.shell),
  tryAgain: whenReady((sender) => tryAgain(opener(sender))),
  restoreLatestBackup: whenReady((sender) => restoreLatestBackup(opener(sender), appState.database)),
  openWorkspace: whenReady((sender, path) => openFoundLibrary(opener(sender), path)),
  acknowledgeEmpty: whenReady((sender, input) => startEmptyLibrary(opener(sender), input)),
  rollbackApp: () => rollbackToPreviousAppVersion(appState.dataFolder, appState.shell),
  openBackupsFolder: whenReady(() => openBackupsFolder(appState.dataFolder, appState.shell)),
};
