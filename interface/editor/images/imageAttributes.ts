/*
 * Converts stored `<figure>` elements to image attributes and changes those attributes in a
 * transaction. Reading prefers the `data-` attributes and falls back to class names, inline styles
 * and the nested `<img>`, so each attribute gets a value even from a sparse figure.
 */
import { NodeSelection, type Transaction } from '@tiptap/pm/state';
import {
  type AuthorImageAlign,
  type AuthorImageWrap,
  canImageWrapText,
  clampImageWidthPercent,
  isAuthorImageAlign,
  parseAuthorMediaFilePath,
} from '../../../shared/text/authorImage';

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

/** Changes an image's attributes. If it was selected, it stays so: otherwise its toolbar would close. */
export function changeImage(
  tr: Transaction,
  position: number,
  changes: Partial<AuthorImageAttributes>,
): void {
  const image = tr.doc.nodeAt(position);
  // Read before the markup changes: that step replaces the node, and mapping the selection through
  // it no longer gives a `NodeSelection` on the image.
  const isSelected = tr.selection instanceof NodeSelection && tr.selection.from === position;
  // The old attributes come first, so those missing from `changes` survive.
  tr.setNodeMarkup(position, undefined, { ...image?.attrs, ...changes });
  if (isSelected) tr.setSelection(NodeSelection.create(tr.doc, position));
}

/**
 * `data-align` wins if it is a valid alignment, then the class names count. A figure with neither
 * is centered.
 */
function parseAuthorImageAlign({ dataset, classList }: HTMLElement): AuthorImageAlign {
  if (isAuthorImageAlign(dataset.align)) return dataset.align;
  if (classList.contains('author-image-block--left')) return 'left';
  if (classList.contains('author-image-block--right')) return 'right';
  const isFull = classList.contains('author-image-block--full') || classList.contains('book-full-page-image');
  return isFull ? 'full' : 'center';
}

/**
 * The alignment decides first: where it allows no wrapping, a stored `data-wrap="text"` is
 * ignored.
 */
function parseAuthorImageWrap(figure: HTMLElement): AuthorImageWrap {
  if (!canImageWrapText(parseAuthorImageAlign(figure))) return 'none';
  const { wrap } = figure.dataset;
  if (wrap === 'text' || wrap === 'none') return wrap;
  return figure.classList.contains('author-image-block--wrap') ? 'text' : 'none';
}

/**
 * Tries `data-width-percent`, the figure's own width, the width in the image's style, and then
 * 100. A missing attribute gives NaN and an empty one 0, and both fall through. With
 * `data-width-percent="0"` and a figure style of `width: 62.5%`, 62.5 is clamped and returned. A
 * figure width in pixels doesn't match.
 */
function getAuthorImageFigureWidthPercent(figure: HTMLElement): number {
  const stored = Number(figure.dataset.widthPercent);
  if (Number.isFinite(stored) && stored > 0) return clampImageWidthPercent(stored);
  const imageStyle = figure.querySelector('img')?.getAttribute('style') ?? '';
  const width =
    /^(\d+(?:\.\d+)?)%$/.exec(figure.style.width)?.[1] ?? /width:\s*(\d+(?:\.\d+)?)%/i.exec(imageStyle)?.[1];
  return clampImageWidthPercent(width === undefined ? 100 : Number(width));
}

/** Reads an image's attributes from its stored `<figure>`. */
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
