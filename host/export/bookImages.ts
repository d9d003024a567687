/**
 * The pictures in the text of a book. Writers run beside the host, in a thread of their own, and read files as they
 * come to them: all the photos of a book need not fit into memory.
 */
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

/** The text with its images under media addresses, once each file is known to be there. */
export const withMediaAddresses = (workspacePath: string, nodes: readonly HtmlNode[]): HtmlNode[] =>
  mapImageSources(nodes, (source) =>
    isDataUrl(source) ? source : toAuthorMediaUrl(requirePicture(workspacePath, source).path),
  );

// Written text and attribute values hold no plain quotation mark, so this is always an image's own source.
const MEDIA_SOURCE = /(?<= src=")(lorewick-media:\/\/asset\/[^"]*)/;

/** The same markup with the files in the place of their addresses, in pieces: together they may outgrow one text. */
export function* embedImages(workspacePath: string, html: string): Generator<string> {
  for (const [index, piece] of html.split(MEDIA_SOURCE).entries())
    yield index % 2 === 1 ? readImageAsDataUrl(workspacePath, piece) : piece;
}
