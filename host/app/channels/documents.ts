import type { Handlers } from '../../../shared/bridge';
import { getStartupFailure, isLibrarySafetyBlocked } from '../../safety/state';
import { withAppLevelState } from '../overlay';
import { getDatabase, session } from '../session';
import { notBuilt } from './notBuilt';
import type { Sender } from './sender';

export const documents: Handlers<Sender>['documents'] = {
  ...notBuilt.documents,
  /** The first request of the interface: where it fails, the interface shows Recovery. */
  async getInitialDocument() {
    const failure = getStartupFailure();
    if (failure.failed || isLibrarySafetyBlocked())
      throw new Error(
        failure.error ||
          session.discoveryDiagnostics?.reasonDetail ||
          'The workspace could not be loaded. Open Recovery to choose a library.',
      );
    return withAppLevelState(await getDatabase().getWorkspaceSnapshot());
  },
};
