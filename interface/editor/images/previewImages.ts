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

/** Parses outside the page, where nothing loads or runs. Null when the HTML has no image of a document. */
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

/** Shows what is known at once; other images come through their media address. Figures get the form of exports. */
export function applyCachedAuthorImagesInHtml(html: string): string {
  const found = findImages(html);
  if (!found) return html;
  for (const { image, path } of found.images) {
    image.setAttribute('src', peekCachedImageDataUrl(path) ?? toAuthorMediaUrl(path));
  }
  return normalizeAuthorImageBlocksInHtml(found.body.innerHTML);
}
