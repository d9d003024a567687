import {
  normalizeAuthorImageBlocksInHtml,
  parseAuthorMediaFilePath,
  toAuthorMediaUrl,
} from '../../../shared/text/authorImage';
import { peekCachedImageDataUrl } from './imageDataUrls';

interface PreviewImage {
  image: HTMLImageElement;
  path: string;
}

/** Finds the images in a document's HTML; null if it has none. In `DOMParser`'s document, nothing loads or runs. */
function findImages(html: string): { body: HTMLElement; images: PreviewImage[] } | null {
  if (!html.includes('data-author-image') && !html.includes('data-file-path')) return null;
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  const found = body.querySelectorAll<HTMLImageElement>('figure[data-author-image] img, img[data-file-path]');
  const images = [...found].flatMap((image) => {
    const figure = image.closest('figure[data-author-image]');
    const source =
      figure?.getAttribute('data-file-path') ||
      image.getAttribute('data-file-path') ||
      image.getAttribute('src');
    return source && !source.startsWith('data:') ? [{ image, path: parseAuthorMediaFilePath(source) }] : [];
  });
  return { body, images };
}

/** Gives images from files their cached data URL, or else their media URL. Figures get the same form as in exports. */
export function applyCachedAuthorImagesInHtml(html: string): string {
  const found = findImages(html);
  if (!found) return html;
  for (const { image, path } of found.images) {
    image.setAttribute('src', peekCachedImageDataUrl(path) ?? toAuthorMediaUrl(path));
  }
  return normalizeAuthorImageBlocksInHtml(found.body.innerHTML);
}
