import type { Handlers } from '../../../shared/bridge';
import { IMAGE_EXTENSIONS } from '../../../shared/library/imageFiles';
import { findCover, readCover } from '../../database/media/bookCovers';
import { translate } from '../../shell/language';
import { appState, getDatabase } from '../appState';
import { coverCache } from '../coverCache';
import { requireStandalonePlugin } from '../gates';
import { findOwnFile, readImageDataUrl } from '../mediaFiles';
import { confirmCloseDuring } from '../runningTasks';
import { forwards } from './forwards';
import type { Sender } from './sender';

export const media: Handlers<Sender>['media'] = {
  ...forwards({
    list: 'getMediaAssets',
    listPage: 'getMediaAssetsPage',
    get: 'getMediaAsset',
  }),
  import: (input) =>
    confirmCloseDuring('Images are still being imported.', getDatabase().importMediaAssets(input)),
  rename(input, databasePath) {
    const database = getDatabase();
    if (databasePath !== database.databasePath) throw new Error('The image workspace has changed.');
    return database.renameMediaAsset(input);
  },
  async delete(input) {
    const result = await getDatabase().deleteMediaAsset(input);
    coverCache.clear();
    return result;
  },
  pickFiles: () =>
    appState.shell.openDialog({
      title: translate('Import images'),
      choose: 'files',
      filters: [{ name: 'Images', extensions: [...IMAGE_EXTENSIONS] }],
    }),
  async reveal(filePath) {
    const file = await findOwnFile(filePath);
    if (file) appState.shell.revealFile(file);
  },
  readImageDataUrl,
  async readBookCardCover(filePath, databasePath) {
    const database = getDatabase();
    if (typeof filePath !== 'string' || databasePath !== database.databasePath) return null;
    const file = await findCover(database, filePath);
    const cover = file === null ? null : await coverCache.read(databasePath, file);
    return appState.database === database ? cover : null;
  },
  readCoverPreview: (filePath) =>
    readCover(getDatabase(), filePath).then(
      ({ preview, width, height }) => ({ src: preview, width, height }),
      () => null,
    ),
};

/** Returns the open workspace. Throws if its author has switched Graph View off. */
function workspaceWithGraph() {
  const database = getDatabase();
  requireStandalonePlugin(database, 'graph-view', 'Graph View');
  return database;
}

export const graph: Handlers<Sender>['graph'] = {
  getWorkspaceSnapshot: (workspacePath, manuscriptId, includeReferences) =>
    workspaceWithGraph().getWorkspaceGraphSnapshot(workspacePath, manuscriptId, includeReferences !== false),
  // Also used without Graph View, to find the book of a record that is opened from another page.
  resolveNode: (workspacePath, entityType, entityId) =>
    getDatabase().resolveGraphNode(workspacePath, entityType, entityId),
  getSnapshot: (projectId, manuscriptId, includeReferences) =>
    workspaceWithGraph().getGraphSnapshot(projectId, manuscriptId, includeReferences === true),
};
