/** Reads the images in a book's text. Books are written in a worker thread, which may read files synchronously. */
import { readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { toAuthorMediaUrl } from '../../shared/text/authorImage';
import { type HtmlNode, mapImageSources } from '../../shared/text/tree';
import { findPicture, imageFilePath, type PictureFile } from '../database/media/pictureFile';
import type { Media } from '../shell';

export const isDataUrl = (source: string): boolean => /^data:/i.test(source);

export const missingImage = (source: string): Error =>
  new Error(
    `An image used by this book is missing or unreadable: ${basename(imageFilePath(source)) || 'image'}`,
  );

function requirePicture(workspacePath: string, source: string): PictureFile {
  const picture = findPicture(workspacePath, source);
  if (!picture) throw missingImage(source);
  return picture;
}

export function readBookImage(workspacePath: string, source: string): Media {
  const { path, type } = requirePicture(workspacePath, source);
  try {
    return { body: readFileSync(path), type };
  } catch {
    throw missingImage(source);
  }
}

export function readImageAsDataUrl(workspacePath: string, source: string): string {
  const { type, body } = readBookImage(workspacePath, source);
  return `data:${type};base64,${body.toString('base64')}`;
}

/** Gives the images in a text `lorewick-media:` addresses, as `embedImages` needs. Throws if a file is missing. */
export const withMediaAddresses = (workspacePath: string, nodes: readonly HtmlNode[]): HtmlNode[] =>
  mapImageSources(nodes, (source) =>
    isDataUrl(source) ? source : toAuthorMediaUrl(requirePicture(workspacePath, source).path),
  );

// `writeXhtml` escapes quotation marks in texts and attributes, so this matches only the source of an image.
const MEDIA_SOURCE = /(?<= src=")(lorewick-media:\/\/asset\/[^"]*)/;

/** Replaces `lorewick-media:` addresses with the images. Yields pieces: the whole may be too long for a string. */
export function* embedImages(workspacePath: string, html: string): Generator<string> {
  for (const [index, piece] of html.split(MEDIA_SOURCE).entries())
    yield index % 2 === 1 ? readImageAsDataUrl(workspacePath, piece) : piece;
}
