/**
 * Lets an open window go on with the version of the library that another computer has saved: the next word typed here
 * would otherwise replace it by the older one. Reading a long library takes seconds, in which the author may type. So the
 * page asks in two steps: `readNewerVersion` leaves the open library as it is, and `openNewerVersion` replaces it at once.
 */
import type { WorkspaceSnapshot } from '../../shared/records';
import { isResponsive } from '../database/registry/unresponsiveFolders';
import { writeWorkspaceSetting } from '../database/settings';
import { LorewickDatabase } from '../workspace/lorewickDatabase';
import { appState, closeDatabase } from './appState';
import { addNotice } from './libraryNotices';
import { withAppLevelState } from './overlay';
import { isTaskRunning } from './runningTasks';
import { runExclusively } from './workspaces';

/** What `readNewerVersion` has read, and the state of the open library by then. */
let newer: { database: LorewickDatabase; open: LorewickDatabase; stamp: string } | null = null;

/** Whether something is being written into the open library. It would end up in its older version. */
const isInUse = (open: LorewickDatabase): boolean => isTaskRunning() || open.writesArePending;

async function hasNewerVersion(open: LorewickDatabase): Promise<boolean> {
  if (open.recoveryRequired || isInUse(open) || !(await isResponsive(open.workspacePath))) return false;
  return (await open.isOutdated()) || open.isSetAside();
}

/** The other computer may have gone to another project. Saving that would make its window follow in turn. */
function stayInProject(open: LorewickDatabase, next: LorewickDatabase): void {
  const shown = open.tryGetActiveProject()?.id;
  if (shown && next.listProjects().some(({ id }) => id === shown))
    next.changeWithNextSave(() => writeWorkspaceSetting(next, 'active_project_id', shown));
}

/** Returns null if no other computer has continued the open library. */
export const readNewerVersion = (): Promise<WorkspaceSnapshot | null> =>
  runExclusively(async () => {
    newer?.database.close(); // the page has not opened it
    newer = null;
    const { database: open } = appState;
    if (!open || !(await hasNewerVersion(open))) return null;
    const database = new LorewickDatabase(open.workspacePath);
    database.onNotice = addNotice;
    const requireSound = () => {
      if (database.file.isDamaged) throw new Error('The newer version is damaged.'); // the open one is whole
    };
    try {
      await database.initialize({ mustExist: true, judge: requireSound });
      stayInProject(open, database);
      await database.prepareSnapshot();
      const snapshot = withAppLevelState(await database.getWorkspaceSnapshot());
      const { stamp } = open.database;
      if (!(await hasNewerVersion(open))) return null; // the author has written here meanwhile
      newer = { database, open, stamp };
      return snapshot;
    } finally {
      if (!newer) database.close();
    }
  });

/**
 * Replaces the open library before the host handles another request: the page already shows the newer version. Fails if
 * something was changed in the open one since, or a task such as an import writes into it.
 */
export async function openNewerVersion(): Promise<void> {
  const { database: open } = appState;
  if (!newer || newer.open !== open || isInUse(open) || newer.stamp !== open.database.stamp)
    throw new Error('The open library is in use.');
  const closing = closeDatabase();
  appState.database = newer.database;
  newer = null;
  await closing;
}
