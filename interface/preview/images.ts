import { parseAuthorMediaFilePath, toAuthorMediaUrl } from '../../shared/text/authorImage';
import { loadImageDataUrl } from '../editor/images/imageDataUrls';

/** An image with its size. Pagination needs the size, and an `img` element that was just created has none yet. */
export interface ShownImage {
  src: string;
  width: number;
  height: number;
}

const shownImages = new Map<string, ShownImage>();

/** Loads images and caches them by source. An image that can't be loaded is tried again in the next call. */
export async function loadImages(sources: Iterable<string>): Promise<ReadonlyMap<string, ShownImage>> {
  const found = [...new Set(sources)].map(async (source) => {
    const known = shownImages.get(source) ?? (await loadImage(source));
    if (known) shownImages.set(source, known);
    return [source, known] as const;
  });
  return new Map((await Promise.all(found)).filter((entry): entry is [string, ShownImage] => !!entry[1]));
}

async function loadImage(source: string): Promise<ShownImage | null> {
  if (/^(data|blob|https?):/.test(source)) return measure(source);
  const path = parseAuthorMediaFilePath(source);
  const shown = await measure(toAuthorMediaUrl(path));
  if (shown) return shown;
  const dataUrl = await loadImageDataUrl(path);
  return dataUrl ? measure(dataUrl) : null;
}

const measure = (src: string): Promise<ShownImage | null> =>
  new Promise((resolve) => {
    const image = new Image();
    image.onload = () => resolve({ src, width: image.naturalWidth, height: image.naturalHeight });
    image.onerror = () => resolve(null);
    image.src = src;
  });

/** Gives images the source and size that they were loaded with, and disables links. */
export function prepareForDrawing(content: ParentNode, images: ReadonlyMap<string, ShownImage>): void {
  for (const link of content.querySelectorAll('a')) link.removeAttribute('href');
  for (const element of content.querySelectorAll('img')) {
    const image = images.get(element.getAttribute('src') ?? '');
    if (!image) continue;
    element.setAttribute('src', image.src);
    element.setAttribute('width', String(image.width));
    element.setAttribute('height', String(image.height));
  }
}
