import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { typeOfBytes } from '../database/media/pictureFile';

const TIMEOUT_MS = 15_000;
const MOST_REDIRECTS = 5;
const LARGEST_COVER = 20 * 2 ** 20;

/** Downloads a book's cover and returns the path of its file, or null if anything fails. */
export async function downloadCoverImage(
  address: string,
  coversFolder: string,
  bookId: string,
): Promise<string | null> {
  const path = join(coversFolder, `${bookId}${/jpe?g/.test(address) ? '.jpg' : '.png'}`);
  try {
    const image = await downloadFile(address);
    // A server's error page, stored as a picture, would make later exports of the book fail.
    if (!typeOfBytes(image)) return null;
    await mkdir(coversFolder).catch(() => {});
    await writeFile(path, image, { flush: true });
    return path;
  } catch {
    return null; // import the book without its cover; the import's summary has a warning
  }
}

async function downloadFile(address: string): Promise<Buffer> {
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  let url = new URL(address);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    if (!['https:', 'http:'].includes(url.protocol)) break;
    const response = await fetch(url, { redirect: 'manual', signal });
    const location = response.headers.get('location');
    const isRedirect = response.status >= 300 && response.status < 400 && location;
    if (!isRedirect) return await readBody(response, address);
    await response.body?.cancel();
    url = new URL(location, url);
  }
  throw new Error(`Failed to download ${address}`);
}

async function readBody({ ok, body }: Response, address: string): Promise<Buffer> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  if (!ok || !body) throw new Error(`Failed to download ${address}`);
  for await (const piece of body) {
    size += piece.length;
    if (size > LARGEST_COVER) throw new Error(`Failed to download ${address}`);
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}
