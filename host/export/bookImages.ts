/**
 * The pictures in the text of a book. Writers run beside the host, in a thread of their own, and read files as they
 * come to them: all the photos of a book need not fit into memory.
 */
import { readFileSync, statSync } from 'node:fs';
import { basename } from 'node:path';
import { type HtmlNode, mapImageSources } from '../../shared/publication/tree';
import { toAuthorMediaUrl } from '../../shared/text/authorImage';
import { imageType } from '../database/media/assets';
import { imageFilePath, typeOfBytes } from '../database/media/images';
import type { Media } from '../shell';

export const isDataUrl = (source: string): boolean => /^data:/i.test(source);

export const missingImage = (source: string): Error =>
  new Error(
    `An image used by this book is missing or unreadable: ${basename(imageFilePath(source)) || 'image'}`,
  );

/** The type that the file itself tells: names are often wrong. */
export const bookImageType = (data: Buffer, source: string): string =>
  typeOfBytes(data) ?? imageType(imageFilePath(source)) ?? 'image/jpeg';

export function readBookImage(source: string): Media {
  try {
    const body = readFileSync(imageFilePath(source));
    return { body, type: bookImageType(body, source) };
  } catch {
    throw missingImage(source);
  }
}

export function readImageAsDataUrl(source: string): string {
  const { type, body } = readBookImage(source);
  return `data:${type};base64,${body.toString('base64')}`;
}

/** The text with its images under media addresses, once each file is known to be there. */
export const withMediaAddresses = (nodes: readonly HtmlNode[]): HtmlNode[] =>
  mapImageSources(nodes, (source) => {
    if (isDataUrl(source)) return source;
    const path = imageFilePath(source);
    if (!statSync(path, { throwIfNoEntry: false })?.isFile()) throw missingImage(source);
    return toAuthorMediaUrl(path);
  });

// Written text and attribute values hold no plain quotation mark, so this is always an image's own source.
const MEDIA_SOURCE = /(?<= src=")(lorewick-media:\/\/asset\/[^"]*)/;

/** The same markup with the files in the place of their addresses, in pieces: together they may outgrow one text. */
export function* embedImages(html: string): Generator<string> {
  for (const [index, piece] of html.split(MEDIA_SOURCE).entries())
    yield index % 2 === 1 ? readImageAsDataUrl(piece) : piece;
}
