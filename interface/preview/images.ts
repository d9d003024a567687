import { parseAuthorMediaFilePath, toAuthorMediaUrl } from '../../shared/text/authorImage';
import { loadImageDataUrl } from '../editor/images/imageDataUrls';

/** An image as a page shows it. Its size is known before a page is filled: a copy just made measures nothing. */
export interface ShownImage {
  src: string;
  width: number;
  height: number;
}

const shownImages = new Map<string, ShownImage>();

/** Looks at every source once; one that cannot be shown is tried again the next time. */
export async function findImages(sources: Iterable<string>): Promise<ReadonlyMap<string, ShownImage>> {
  const found = [...new Set(sources)].map(async (source) => {
    const known = shownImages.get(source) ?? (await findImage(source));
    if (known) shownImages.set(source, known);
    return [source, known] as const;
  });
  return new Map((await Promise.all(found)).filter((entry): entry is [string, ShownImage] => !!entry[1]));
}

async function findImage(source: string): Promise<ShownImage | null> {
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

/** A text as it is drawn: images with the sources and sizes found for them, and links that lead nowhere. */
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
