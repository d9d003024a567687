import { readFile } from 'node:fs/promises';
import { getBookCoverMediaIds, parseSettings } from '../../../shared/books/bookStructure';
import { imageType } from '../../../shared/library/imageFiles';
import type { BookCoverRole, DocumentResult } from '../../../shared/records';
import { saveColumn } from '../documents/save';
import { getMediaAsset } from '../media/assets';
import { ensureManuscriptCoverStored, findCover } from '../media/bookCovers';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { requireBook } from './settings';

async function setManuscriptCover(
  ws: WorkspaceDatabase,
  { manuscriptId, coverImagePath }: { manuscriptId: string; coverImagePath: string | null },
): Promise<DocumentResult> {
  const book = requireBook(ws, manuscriptId, 'Cover images can only be set on books.');
  const path = coverImagePath && (await ensureManuscriptCoverStored(ws, book, coverImagePath));
  return saveColumn(ws, book.id, 'cover_image_path', path);
}

interface CoverChoice {
  projectId: string;
  manuscriptId: string;
  role: BookCoverRole;
  mediaId: string | null;
}

/** Sets a cover of a book. The front is stored as a file path, spine and back as ids of images in the media library. */
async function setBookCoverComponent(ws: WorkspaceDatabase, input: CoverChoice): Promise<DocumentResult> {
  const { projectId, manuscriptId, role, mediaId } = input;
  const refusal = 'Choose a cover for the selected Book.';
  const book = requireBook(ws, manuscriptId, refusal);
  if (book.projectId !== projectId || !['front', 'spine', 'back'].includes(role)) throw new Error(refusal);
  const filePath = mediaId === null ? null : await requireCoverImage(ws, projectId, mediaId);
  if (role === 'front') return setManuscriptCover(ws, { manuscriptId, coverImagePath: filePath });
  const settings = {
    ...parseSettings(book.layoutSettings),
    bookCovers: { ...getBookCoverMediaIds(book.layoutSettings), [role]: mediaId },
  };
  return saveColumn(ws, book.id, 'layout_settings', JSON.stringify(settings));
}

async function requireCoverImage(ws: WorkspaceDatabase, projectId: string, mediaId: string): Promise<string> {
  const asset = getMediaAsset(ws, mediaId ?? '');
  if (asset?.projectId !== projectId) throw new Error('Choose an image from this workspace Media Library.');
  if (!imageType(asset.filePath)) throw new Error('Choose a supported image.');
  const file = await findCover(ws, asset.filePath);
  const image = file && (await readFile(file).catch(() => null));
  if (!image?.length) throw new Error('The selected cover image is missing or unreadable.');
  return asset.filePath;
}

export const coverOperations = { coordinated: { setManuscriptCover, setBookCoverComponent }, direct: {} };
