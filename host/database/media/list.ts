import type { MediaAssetRecord, MediaAssetsPage } from '../../../shared/records';
import type { Database } from '../engine';
import { mapMediaAsset } from '../rows/mappers';
import {
  DEFAULT_MEDIA_PAGE_LIMIT,
  MAX_MEDIA_PAGE_LIMIT,
  normalizePaginationLimit,
  normalizePaginationOffset,
} from '../rows/pagination';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { writeUsedImages } from './sync';

interface PageInput {
  projectId: string;
  limit?: number;
  offset?: number;
}

/** The project's media library, the last changed image first. Adds images that only books and texts use so far. */
export async function getMediaAssets(ws: WorkspaceDatabase, projectId: string): Promise<MediaAssetRecord[]> {
  await syncProjectMediaAssets(ws, projectId);
  return readAssets(ws, projectId);
}

export async function getMediaAssetsPage(ws: WorkspaceDatabase, input: PageInput): Promise<MediaAssetsPage> {
  await syncProjectMediaAssets(ws, input.projectId);
  return readPage(ws, input);
}

/** For each project: the database's change count when `writeUsedImages` ran last. It must run again after a change. */
const syncedAt = new WeakMap<Database, Map<string, number>>();

async function syncProjectMediaAssets(ws: WorkspaceDatabase, projectId: string): Promise<void> {
  const { database } = ws;
  const { changes } = database;
  const synced = syncedAt.get(database) ?? new Map<string, number>();
  if (synced.get(projectId) === changes) return;
  await writeUsedImages(ws, projectId);
  if (database.changes !== changes) await ws.persist();
  syncedAt.set(database, synced.set(projectId, database.changes));
}

/** Persists a change of the project's media library, and returns its images, at most `returnLimit`. */
export async function persistAndList(
  ws: WorkspaceDatabase,
  projectId: string,
  returnLimit: number | undefined,
): Promise<MediaAssetRecord[]> {
  await writeUsedImages(ws, projectId);
  await ws.persist();
  return returnLimit === undefined
    ? readAssets(ws, projectId)
    : readPage(ws, { projectId, limit: returnLimit }).assets;
}

// Images that were imported together differ only by milliseconds, which datetime() cuts off.
const NEWEST_FIRST = 'ORDER BY datetime(updated_at) DESC, updated_at DESC, id';

const readAssets = (ws: WorkspaceDatabase, projectId: string): MediaAssetRecord[] =>
  ws.database
    .rows(`SELECT * FROM media_assets WHERE project_id = :projectId ${NEWEST_FIRST}`, {
      ':projectId': projectId,
    })
    .map(mapMediaAsset);

function readPage(ws: WorkspaceDatabase, input: PageInput): MediaAssetsPage {
  const limit = normalizePaginationLimit(input.limit, DEFAULT_MEDIA_PAGE_LIMIT, MAX_MEDIA_PAGE_LIMIT);
  const offset = normalizePaginationOffset(input.offset);
  const project = { ':projectId': input.projectId };
  const total = ws.database.number(
    'SELECT count(*) FROM media_assets WHERE project_id = :projectId',
    project,
  );
  const assets = ws.database
    .rows(
      `SELECT * FROM media_assets WHERE project_id = :projectId
       ${NEWEST_FIRST} LIMIT :limit OFFSET :offset`,
      { ...project, ':limit': limit, ':offset': offset },
    )
    .map(mapMediaAsset);
  return { assets, total, limit, offset, hasMore: offset + assets.length < total };
}
