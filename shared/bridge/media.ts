import type {
  CoverImage,
  ExportBookInput,
  ExportBookResult,
  ExportFormat,
  GraphNode,
  GraphSnapshot,
  MediaAssetDeleteResult,
  MediaAssetRecord,
  MediaAssetsPage,
  WorkspaceGraphSnapshot,
} from '../records';
import { request } from './define';

export const graph = {
  getWorkspaceSnapshot: request<
    [workspacePath: string, manuscriptId?: string | null, includeReferences?: boolean],
    WorkspaceGraphSnapshot
  >('lorewick:graph:get-workspace-snapshot', 'any', 'any', 'any'),
  resolveNode: request<[workspacePath: string, entityType: string, entityId: string], GraphNode | null>(
    'lorewick:graph:resolve-node',
    'any',
    'any',
    'any',
  ),
  getSnapshot: request<
    [projectId: string, manuscriptId?: string | null, includeReferences?: boolean],
    GraphSnapshot
  >('lorewick:graph:get-snapshot', 'any', 'any', 'any'),
};

export const media = {
  list: request<[projectId: string], MediaAssetRecord[]>('lorewick:media:list', 'text'),
  listPage: request<[input: { projectId: string; limit?: number; offset?: number }], MediaAssetsPage>(
    'lorewick:media:list-page',
    ['projectId'],
  ),
  get: request<[assetId: string], MediaAssetRecord | null>('lorewick:media:get', 'text'),
  import: request<
    [input: { projectId: string; filePaths: string[]; returnLimit?: number }],
    MediaAssetRecord[]
  >('lorewick:media:import', ['projectId']),
  rename: request<
    [input: { assetId: string; projectId: string; title: string }, databasePath: string],
    MediaAssetRecord
  >('lorewick:media:rename', ['assetId', 'projectId'], 'any'),
  delete: request<[input: { assetId: string; returnLimit?: number }], MediaAssetDeleteResult>(
    'lorewick:media:delete',
    ['assetId'],
  ),
  pickFiles: request<[], string[]>('lorewick:media:pick-files'),
  reveal: request<[filePath: string], void>('lorewick:media:reveal', 'any'),
  readImageDataUrl: request<[filePath: string], string | null>('lorewick:media:read-image-data-url', 'any'),
  readBookCardCover: request<[filePath: string, databasePath: string], CoverImage | null>(
    'lorewick:media:read-book-card-cover',
    'any',
    'any',
  ),
  readCoverPreview: request<[filePath: string], CoverImage | null>(
    'lorewick:media:read-cover-preview',
    'any',
  ),
};

/** `window.lorewick.export`. The variable needs another name, because `export` is a keyword. */
export const bookExport = {
  book: request<[input: ExportBookInput], ExportBookResult>('lorewick:export:book', [
    'projectId',
    'manuscriptId',
  ]),
  pickCoverImage: request<[], string | null>('lorewick:export:pick-cover-image'),
  pickExportPath: request<[input: { format: ExportFormat; defaultFileName: string }], string | null>(
    'lorewick:export:pick-export-path',
    'record',
  ),
};
