import { basename } from 'node:path';
import { ImageRun } from 'docx';
import type { HtmlElement } from '../../../shared/text/tree';
import { type DocxImage, missingCover, type Size } from '../../database/media/images';
import { imageFilePath } from '../../database/media/pictureFile';
import { isDataUrl } from '../bookImages';

/** Reads an image, with no more pixels than are printed at the size that `sizeShown` returns. Null if there is none. */
export type ImageResolver = (source: string, sizeShown: (picture: Size) => Size) => Promise<DocxImage | null>;

/** The largest width of an image in the text, in CSS pixels like the other sizes here. */
const TEXT_WIDTH = 520;
/** The largest height of an image. Word cuts off what is taller than the page. */
const TEXT_HEIGHT = 850;
const SMALLEST_LIMIT = 120;
const COVER: Size = { width: 576, height: TEXT_HEIGHT };

/** Shrinks a size to a limit, but to no less than one pixel. Smaller images are not enlarged. */
function scaled(size: Size, limit: Size): Size {
  const width = Math.max(1, size.width);
  const height = Math.max(1, size.height);
  const scale = Math.min(1, limit.width / width, limit.height / height);
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
}

export function imageDisplaySize(size: Size, widthPercent: number): Size {
  const percent = Math.min(100, Math.max(20, widthPercent));
  const width = Math.max(SMALLEST_LIMIT, Math.round((TEXT_WIDTH * percent) / 100));
  return scaled(size, { width, height: TEXT_HEIGHT });
}

/** A figure's width in percent of the text's width. */
export function imageWidthPercent({ attributes }: HtmlElement): number {
  const [, percent] = /width:\s*(\d+(?:\.\d+)?)%/i.exec(attributes.style ?? '') ?? [];
  return percent === undefined ? 100 : Number(percent);
}

const picture = ({ data, type }: DocxImage, shown: Size, altText: ImageAltText): ImageRun =>
  new ImageRun({ type, data, transformation: shown, altText });

interface ImageAltText {
  name: string;
  title: string;
  description: string;
}

export async function imageRun(
  { attributes: { src = '', alt = '' } }: HtmlElement,
  resolveImage: ImageResolver,
  widthPercent = 100,
): Promise<ImageRun> {
  const sizeShown = (size: Size) => imageDisplaySize(size, widthPercent);
  const image = src ? await resolveImage(src, sizeShown) : null;
  if (!image) {
    const name = src && !isDataUrl(src) ? basename(imageFilePath(src)) : 'embedded image';
    throw new Error(`An image used by this book is missing or unsupported: ${name}`);
  }
  const text = alt.trim() || 'Book image';
  return picture(image, sizeShown(image), { name: text, title: text, description: text });
}

export async function coverRun(path: string, title: string, resolveImage: ImageResolver): Promise<ImageRun> {
  const sizeShown = (size: Size) => scaled(size, COVER);
  const image = await resolveImage(path, sizeShown);
  if (!image || image.width <= 0 || image.height <= 0) throw missingCover();
  return picture(image, sizeShown(image), { name: 'Book cover', title, description: title });
}
