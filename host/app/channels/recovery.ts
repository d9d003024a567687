import type { Handlers } from '../../../shared/bridge';
import { getRecoveryStatus, openBackupsFolder, rollbackToPreviousAppVersion } from '../../safety/recovery';
import { openFoundLibrary, startEmptyLibrary, type WorkspaceDoor } from '../../safety/recoveryOpening';
import { withAppLevelState } from '../overlay';
import { getDatabase, session } from '../session';
import { openWorkspaceSafely } from '../workspaces';
import { notBuilt } from './notBuilt';
import type { Sender } from './sender';

const door = (): WorkspaceDoor => ({
  userDataPath: session.dataFolder,
  open: openWorkspaceSafely,
  activate: async (path) => session.workspaceManager?.setActiveWorkspacePath(path),
  snapshot: async () => withAppLevelState(await getDatabase().getWorkspaceSnapshot()),
});

export const recovery: Handlers<Sender>['recovery'] = {
  ...notBuilt.recovery,
  getStatus: () => getRecoveryStatus(session.dataFolder, session.shell),
  openWorkspace: (path) => openFoundLibrary(door(), path),
  acknowledgeEmpty: (input) => startEmptyLibrary(door(), input),
  rollbackApp: () => rollbackToPreviousAppVersion(session.dataFolder, session.shell),
  openBackupsFolder: () => openBackupsFolder(session.dataFolder, session.shell),
};
