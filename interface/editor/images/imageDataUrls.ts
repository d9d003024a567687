import { parseAuthorMediaFilePath } from '../../../shared/text/authorImage';

/** A cache of images as data URLs, by file path. It lasts as long as the window. */
const dataUrls = new Map<string, string>();
const requests = new Map<string, Promise<string | null>>();

export const peekCachedImageDataUrl = (filePath: string): string | null =>
  dataUrls.get(parseAuthorMediaFilePath(filePath)) ?? null;

/** Returns null if the file can't be read. The next call tries again. */
export async function loadImageDataUrl(filePath: string): Promise<string | null> {
  const path = parseAuthorMediaFilePath(filePath);
  if (!path) return null;
  const known = dataUrls.get(path);
  if (known) return known;
  const request = requests.get(path) ?? read(path).finally(() => requests.delete(path));
  requests.set(path, request);
  return request;
}

async function read(path: string): Promise<string | null> {
  try {
    const dataUrl = await window.lorewick.media.readImageDataUrl(path);
    if (!dataUrl) return null;
    dataUrls.set(path, dataUrl);
    return dataUrl;
  } catch {
    return null; // the view shows its own notice in place of the image
  }
}
