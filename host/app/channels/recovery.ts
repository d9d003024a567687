import type { Handlers } from '../../../shared/bridge';
import { getRecoveryStatus, openBackupsFolder, rollbackToPreviousAppVersion } from '../../safety/recovery';
import {
  openFoundLibrary,
  restoreLatestBackup,
  startEmptyLibrary,
  tryAgain,
  type WorkspaceDoor,
} from '../../workspace/recoveryOpening';
import { tellAuthor } from '../libraryNotices';
import { withAppLevelState } from '../overlay';
import { getDatabase, session } from '../session';
import { openWorkspaceSafely, requireSavedText } from '../workspaces';
import type { Sender } from './sender';

const door = ({ window }: Sender): WorkspaceDoor => ({
  userDataPath: session.dataFolder,
  async open(path, allowCreate, takesPart) {
    await requireSavedText(window);
    await openWorkspaceSafely(path, allowCreate, { takesPart });
  },
  activate: async (path) => session.workspaceManager?.setActiveWorkspacePath(path),
  tellAuthor,
  snapshot: async () => withAppLevelState(await getDatabase().getWorkspaceSnapshot()),
});

/** Where the author's folders are not known yet, nothing can be opened. */
const whenReady = <Input extends unknown[], Answer>(
  action: (sender: Sender, ...input: Input) => Promise<Answer>,
) =>
  async function (this: Sender, ...input: Input) {
    return session.workspaceManager
      ? action(this, ...input)
      : ({ ok: false, error: 'Workspace manager is not ready.' } as const);
  };

export const recovery: Handlers<Sender>['recovery'] = {
  getStatus: () => getRecoveryStatus(session.dataFolder, session.shell),
  tryAgain: whenReady((sender) => tryAgain(door(sender))),
  restoreLatestBackup: whenReady((sender) => restoreLatestBackup(door(sender), session.database)),
  openWorkspace: whenReady((sender, path) => openFoundLibrary(door(sender), path)),
  acknowledgeEmpty: whenReady((sender, input) => startEmptyLibrary(door(sender), input)),
  rollbackApp: () => rollbackToPreviousAppVersion(session.dataFolder, session.shell),
  openBackupsFolder: whenReady(() => openBackupsFolder(session.dataFolder, session.shell)),
};
