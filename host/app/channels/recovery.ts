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

/** Where the author's folders are not known yet, nothing can be opened. */
const whenReady =
  <Input extends unknown[], Answer>(action: (...input: Input) => Promise<Answer>) =>
  async (...input: Input) =>
    session.workspaceManager
      ? action(...input)
      : ({ ok: false, error: 'Workspace manager is not ready.' } as const);

export const recovery: Handlers<Sender>['recovery'] = {
  ...notBuilt.recovery,
  getStatus: () => getRecoveryStatus(session.dataFolder, session.shell),
  openWorkspace: whenReady((path) => openFoundLibrary(door(), path)),
  acknowledgeEmpty: whenReady((input) => startEmptyLibrary(door(), input)),
  rollbackApp: () => rollbackToPreviousAppVersion(session.dataFolder, session.shell),
  openBackupsFolder: whenReady(() => openBackupsFolder(session.dataFolder, session.shell)),
};
