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

  saveDocument: (input) => getDatabase().saveDocument(input),
  createWorkspaceDocument: (input) => getDatabase().createWorkspaceDocument(input),
  deleteDocument: (input) => getDatabase().deleteDocument(input),
  setWordGoal: (input) => getDatabase().setWordGoal(input),
  setNoteColor: (input) => getDatabase().setNoteColor(input),
  updateNoteMetadata: (input) => getDatabase().updateNoteMetadata(input),
  createManuscript: (input) => getDatabase().createManuscript(input),
  createChapter: (input) => getDatabase().createChapter(input),
  createBookPart: (input) => getDatabase().createBookPart(input),
  savePartDetails: (input) => getDatabase().savePartDetails(input),
  createBookSection: (input) => getDatabase().createBookSection(input),
  createBookFullPageImage: (input) => getDatabase().createBookFullPageImage(input),
  reorderBookStructure: (input) => getDatabase().reorderBookStructure(input),
  setManuscriptCover: (input) => getDatabase().setManuscriptCover(input),
  setBookCoverComponent: (input) => getDatabase().setBookCoverComponent(input),
  setManuscriptStatus: (input) => getDatabase().setManuscriptStatus(input),
  setManuscriptKind: (input) => getDatabase().setManuscriptKind(input),
  setManuscriptParagraphStyle: (input) => getDatabase().setManuscriptParagraphStyle(input),
  setManuscriptLayoutSettings: (input) => getDatabase().setManuscriptLayoutSettings(input),
};
