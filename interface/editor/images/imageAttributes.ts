import type { Transaction } from '@tiptap/pm/state';
import {
  type AuthorImageAlign,
  type AuthorImageWrap,
  canImageWrapText,
  clampImageWidthPercent,
  isAuthorImageAlign,
  parseAuthorMediaFilePath,
} from '../../../shared/authorImage';

export interface AuthorImageAttributes {
  mediaId: string | null;
  filePath: string;
  alt: string;
  caption: string;
  align: AuthorImageAlign;
  widthPercent: number;
  wrap: AuthorImageWrap;
  commentId: string | null;
}

/** Step by step: replacing the whole node would take its selection, and the toolbar with it. */
export function changeImage(
  tr: Transaction,
  position: number,
  changes: Partial<AuthorImageAttributes>,
): void {
  for (const [name, value] of Object.entries(changes)) {
    if (tr.doc.nodeAt(position)?.attrs[name] !== value) tr.setNodeAttribute(position, name, value);
  }
}

export function parseAuthorImageAlign({ dataset, classList }: HTMLElement): AuthorImageAlign {
  if (isAuthorImageAlign(dataset.align)) return dataset.align;
  if (classList.contains('author-image-block--left')) return 'left';
  if (classList.contains('author-image-block--right')) return 'right';
  const isFull = classList.contains('author-image-block--full') || classList.contains('book-full-page-image');
  return isFull ? 'full' : 'center';
}

export function parseAuthorImageWrap(figure: HTMLElement): AuthorImageWrap {
  if (!canImageWrapText(parseAuthorImageAlign(figure))) return 'none';
  const { wrap } = figure.dataset;
  if (wrap === 'text' || wrap === 'none') return wrap;
  return figure.classList.contains('author-image-block--wrap') ? 'text' : 'none';
}

export function getAuthorImageFigureWidthPercent(figure: HTMLElement): number {
  const stored = Number(figure.dataset.widthPercent);
  if (Number.isFinite(stored) && stored > 0) return clampImageWidthPercent(stored);
  const imageStyle = figure.querySelector('img')?.getAttribute('style') ?? '';
  const width =
    /^(\d+(?:\.\d+)?)%$/.exec(figure.style.width)?.[1] ?? /width:\s*(\d+(?:\.\d+)?)%/i.exec(imageStyle)?.[1];
  return clampImageWidthPercent(width === undefined ? 100 : Number(width));
}

/** What the editor knows of a stored figure. */
export function readFigureAttrs(figure: HTMLElement): AuthorImageAttributes {
  const image = figure.querySelector('img');
  return {
    mediaId: figure.getAttribute('data-media-id'),
    filePath: parseAuthorMediaFilePath(figure.getAttribute('data-file-path') ?? image?.getAttribute('src')),
    alt: image?.getAttribute('alt') ?? '',
    caption: figure.querySelector('figcaption')?.textContent?.trim() ?? '',
    align: parseAuthorImageAlign(figure),
    widthPercent: getAuthorImageFigureWidthPercent(figure),
    wrap: parseAuthorImageWrap(figure),
    commentId: figure.getAttribute('data-comment-id'),
  };
}
