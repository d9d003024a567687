/**
 * An image in a stored document is a `figure` element with `data-author-image`. This file has the layout rules of such
 * images, which the editor uses too, and functions that find and change them in HTML text, without parsing it.
 */
export type AuthorImageAlign = 'left' | 'center' | 'right' | 'full';
export type AuthorImageWrap = 'none' | 'text';

const AUTHOR_IMAGE_ALIGNS: readonly AuthorImageAlign[] = ['left', 'center', 'right', 'full'];
/** The width that an image gets when its "full" alignment is switched off and its earlier width is unknown. */
export const DEFAULT_EXIT_FULL_WIDTH_PERCENT = 75;
export const AUTHOR_IMAGE_INNER_STYLE = 'width: 100%; height: auto; max-width: 100%;';
const MEDIA_ADDRESS = 'lorewick-media://asset/';

export const isAuthorImageAlign = (value: unknown): value is AuthorImageAlign =>
  (AUTHOR_IMAGE_ALIGNS as readonly unknown[]).includes(value);

export const canImageWrapText = (align: string | null | undefined): boolean =>
  align === 'left' || align === 'right';

export const normalizeImageWrap = (
  wrap: string | null | undefined,
  align: string | null | undefined,
): AuthorImageWrap => (canImageWrapText(align) && wrap === 'text' ? 'text' : 'none');

export const clampImageWidthPercent = (value: number): number =>
  Math.min(100, Math.max(20, Math.round(value)));

export function getAuthorImageBlockClassName(align: AuthorImageAlign, wrap: AuthorImageWrap = 'none') {
  const block = `author-image-block author-image-block--${align}`;
  return normalizeImageWrap(wrap, align) === 'text' ? `${block} author-image-block--wrap` : block;
}

export const getAuthorImageWidthStyle = (align: AuthorImageAlign, widthPercent: number) =>
  align === 'full' ? undefined : `width: ${clampImageWidthPercent(widthPercent)}%`;

/** Returns an image's new layout after a click on an alignment button. A second click on "full" switches it off. */
export function resolveAuthorImageAlignChange(change: {
  currentAlign: AuthorImageAlign;
  nextAlign: AuthorImageAlign;
  currentWrap: AuthorImageWrap;
  /** The current width, but for an image aligned "full" the width that it had before. */
  currentWidthPercent?: number | null;
}): { align: AuthorImageAlign; wrap: AuthorImageWrap; widthPercent?: number } {
  const { currentAlign, nextAlign, currentWrap } = change;
  if (nextAlign === 'full' && currentAlign === 'full') {
    const width = change.currentWidthPercent ?? 100;
    const isNarrower = Number.isFinite(width) && width > 0 && width < 100;
    return {
      align: 'center',
      wrap: 'none',
      widthPercent: isNarrower ? clampImageWidthPercent(width) : DEFAULT_EXIT_FULL_WIDTH_PERCENT,
    };
  }
  if (!canImageWrapText(nextAlign)) return { align: nextAlign, wrap: 'none' };
  const wrap = canImageWrapText(currentAlign) ? normalizeImageWrap(currentWrap, nextAlign) : 'text';
  return { align: nextAlign, wrap };
}

/** The URL under which the interface can load a file of the workspace. */
export const toAuthorMediaUrl = (filePath: string): string => MEDIA_ADDRESS + encodeURIComponent(filePath);

/** Reverses `toAuthorMediaUrl`. Other image sources are returned unchanged. */
export function parseAuthorMediaFilePath(value: string | null | undefined): string {
  if (!value?.startsWith(MEDIA_ADDRESS)) return value ?? '';
  const path = value.slice(MEDIA_ADDRESS.length);
  try {
    return decodeURIComponent(path);
  } catch {
    return path; // an unencoded path, such as "50%.png", must not keep its chapter from opening
  }
}

// The inside of a tag. Quoted values are matched as a whole, because an `alt` text may contain ">".
const TAG_TEXT = `(?:[^"'<>]|"[^"]*"|'[^']*')*`;
const IMAGE_TAG = new RegExp(`<img\\b(${TAG_TEXT})>`, 'gi');
const ANY_TAG = new RegExp(`<[a-z](${TAG_TEXT})>`, 'gi');
const ATTRIBUTE = /(?<!\s)\s*([^\s"'<>/=]+)(?:\s*=\s*("[^"]*"|'[^']*'|[^\s"'=<>`]+))?/g;

/** Matches an image's `figure`. Captures the attributes, the inner HTML and the closing tag, which may be missing. */
const authorImageFigurePattern = new RegExp(
  `<figure\\b(?=${TAG_TEXT}?\\bdata-author-image)(${TAG_TEXT})>([\\s\\S]*?)(</figure>|$)`,
  'gi',
);

function parseAuthorImageAlignFromMarkup(attrs: string, inner = ''): AuthorImageAlign {
  const align = readAttribute(attrs, 'data-align');
  if (isAuthorImageAlign(align)) return align;
  const classes = readAttribute(attrs, 'class') ?? '';
  if (classes.includes('author-image-block--left')) return 'left';
  if (classes.includes('author-image-block--right')) return 'right';
  if (classes.includes('author-image-block--full') || classes.includes('book-full-page-image')) return 'full';
  return inner.includes('data-full-page-image') ? 'full' : 'center';
}

function parseAuthorImageWrapFromMarkup(attrs: string, align: AuthorImageAlign): AuthorImageWrap {
  if (!canImageWrapText(align)) return 'none';
  const wrap = readAttribute(attrs, 'data-wrap');
  if (wrap === 'text' || wrap === 'none') return wrap;
  return readAttribute(attrs, 'class')?.includes('author-image-block--wrap') ? 'text' : 'none';
}

function parseAuthorImageWidthFromMarkup(attrs: string, inner = ''): number {
  const stored = readAttribute(attrs, 'data-width-percent');
  if (stored && /^\d+(\.\d+)?$/.test(stored)) return clampImageWidthPercent(Number(stored));
  const images = [...inner.matchAll(IMAGE_TAG)].map(([, imageAttrs]) => lastStyleWidth(imageAttrs ?? ''));
  const width = lastStyleWidth(attrs) ?? images.find((found) => found !== null) ?? 100;
  return clampImageWidthPercent(width);
}

function lastStyleWidth(attrs: string): number | null {
  const widths = [...(readAttribute(attrs, 'style') ?? '').matchAll(/width:\s*(\d+(?:\.\d+)?)%/gi)];
  const last = widths.at(-1)?.[1];
  return last === undefined ? null : Number(last);
}

const stripAuthorImageLayoutAttrs = (attrs: string): string =>
  removeAttributes(attrs, ['class', 'style', 'data-align', 'data-width-percent', 'data-wrap']);

const normalizeAuthorImageInnerHtml = (inner: string): string =>
  inner.replace(IMAGE_TAG, (_tag, attrs: string) => {
    const [, kept = '', slash = ''] = /^(.*?)((?<=["'\s]|^)\/)?$/s.exec(attrs.trim()) ?? [];
    const rest = removeAttributes(` ${kept}`, ['style']).trim();
    return `<img${rest && ` ${rest}`} style="${AUTHOR_IMAGE_INNER_STYLE}"${slash && ' /'}>`;
  });

/** Rewrites the layout attributes of a figure in the one form that previews and exports expect. */
function rebuildAuthorImageFigure(attrs: string, inner: string): string {
  const align = parseAuthorImageAlignFromMarkup(attrs, inner);
  const wrap = parseAuthorImageWrapFromMarkup(attrs, align);
  const isFullPage = /\bbook-full-page-image\b/i.test(attrs) || inner.includes('data-full-page-image');
  const width = isFullPage || align === 'full' ? 100 : parseAuthorImageWidthFromMarkup(attrs, inner);
  const layout = {
    class: isFullPage ? fullPageClassName(attrs) : getAuthorImageBlockClassName(align, wrap),
    style: `width: ${width}%;`,
    'data-align': align,
    'data-wrap': isFullPage ? 'none' : wrap,
    'data-width-percent': width,
  };
  const written = Object.entries(layout).map(([name, value]) => ` ${name}="${value}"`);
  const rest = stripAuthorImageLayoutAttrs(attrs).trimEnd();
  return `<figure${rest}${written.join('')}>${normalizeAuthorImageInnerHtml(inner)}</figure>`;
}

// Adds each class only once, although the preview rebuilds each figure twice.
function fullPageClassName(attrs: string): string {
  const own = readAttribute(attrs, 'class')?.trim() || 'book-full-page-image';
  return [...new Set([...own.split(/\s+/), 'author-image-block', 'author-image-block--full'])].join(' ');
}

export const normalizeAuthorImageBlocksInHtml = (html: string): string =>
  html.includes('data-author-image')
    ? html.replace(authorImageFigurePattern, (figure, attrs: string, inner: string, end: string) =>
        end ? rebuildAuthorImageFigure(attrs, inner) : figure,
      )
    : html;

export interface RemovedImage {
  figure: string;
  /** The index of the figure in the HTML, and up to 200 characters before and after it. */
  at: number;
  before: string;
  after: string;
}

/** Removes the images for which `isGone` returns true. */
export function stripAuthorImagesFromHtml(
  html: string,
  isGone: (image: { mediaId: string | null; filePath: string }) => boolean,
): { html: string; removed: RemovedImage[] } {
  const removed: RemovedImage[] = [];
  const kept = html.replace(authorImageFigurePattern, (figure, attrs: string, _, close, at: number) => {
    if (!close || !isGone({ mediaId: readText(attrs, 'data-media-id'), filePath: readFilePath(attrs) }))
      return figure;
    const end = at + figure.length;
    removed.push({
      figure,
      at,
      before: html.slice(Math.max(0, at - 200), at),
      after: html.slice(end, end + 200),
    });
    return '';
  });
  return { html: kept, removed };
}

/** The end of a block, or the start of a quotation, which may begin with an image. */
const BLOCK_EDGE = /<\/(?:p|h[1-6]|ul|ol|pre|div|blockquote|figure)>|<(?:hr|blockquote)[^<>]*>/g;

/** Inserts a removed image where the text, which may have changed since, matches its old surroundings best. */
export function putAuthorImageBack(html: string, image: RemovedImage): string {
  let [position, best] = [0, Number.NEGATIVE_INFINITY];
  for (const at of [0, ...[...html.matchAll(BLOCK_EDGE)].map((edge) => edge.index + edge[0].length)]) {
    const score = countMatchingCharacters(html, at, image) - Math.abs(at - image.at) / html.length;
    if (score > best) [position, best] = [at, score];
  }
  return html.slice(0, position) + image.figure + html.slice(position);
}

/** Counts the characters directly before and after `position` that match the image's old surroundings. */
function countMatchingCharacters(html: string, position: number, { before, after }: RemovedImage): number {
  let back = 0;
  while (back < before.length && html[position - back - 1] === before[before.length - back - 1]) back++;
  let ahead = 0;
  while (ahead < after.length && html[position + ahead] === after[ahead]) ahead++;
  return back + ahead;
}

/** The paths of the image files in an HTML text, in its order and without duplicates. */
export function extractAuthorImageFilePaths(html: string): string[] {
  if (!html.includes('data-file-path')) return [];
  const paths = [...html.matchAll(ANY_TAG)].map(([, attrs = '']) => readFilePath(attrs));
  return [...new Set(paths)].filter(Boolean);
}

/** The HTML of a page that consists of one image. */
export function buildFullPageImageContent(
  imagePath: string,
  page: { altText: string; printExtent: string; verticalAlign: string },
): string {
  const figure = {
    'data-author-image': 'true',
    'data-file-path': imagePath,
    'data-align': 'full',
    'data-width-percent': '100',
    'data-full-page-image': 'true',
    'data-print-extent': page.printExtent,
    'data-vertical-align': page.verticalAlign,
    class: ['', `--${page.printExtent}`, `--${page.verticalAlign}`]
      .map((variant) => `book-full-page-image${variant}`)
      .join(' '),
  };
  const image = { src: imagePath, alt: page.altText };
  return `<figure${writeAttributes(figure)}><img${writeAttributes(image)} /></figure>`;
}

const writeAttributes = (attributes: Record<string, string>): string =>
  Object.entries(attributes)
    .map(([name, value]) => ` ${name}="${value.replaceAll('&', '&amp;').replaceAll('"', '&quot;')}"`)
    .join('');

const ENTITIES: readonly (readonly [written: string, meant: string])[] = [
  ['&quot;', '"'],
  ['&#39;', "'"],
  ['&lt;', '<'],
  ['&gt;', '>'],
  ['&amp;', '&'], // must be last, or "&amp;lt;" would become "<"
];

/** The value of an attribute with its entities decoded: "Tom &amp; Ann" becomes "Tom & Ann". */
function readText(attrs: string, name: string): string | null {
  const value = readAttribute(attrs, name);
  return value && ENTITIES.reduce((text, [written, meant]) => text.replaceAll(written, meant), value);
}

const readFilePath = (attrs: string): string => parseAuthorMediaFilePath(readText(attrs, 'data-file-path'));

function readAttribute(attrs: string, name: string): string | null {
  for (const [, found, value] of attrs.matchAll(ATTRIBUTE)) {
    if (found?.toLowerCase() === name && value?.startsWith('"')) return value.slice(1, -1);
  }
  return null;
}

const removeAttributes = (attrs: string, names: string[]): string =>
  attrs.replace(ATTRIBUTE, (whole, name: string, value?: string) =>
    value?.startsWith('"') && names.includes(name.toLowerCase()) ? '' : whole,
  );

const EXPORT_RULES: [selector: string, declarations: string][] = [
  ['.author-image-block', 'clear: both; display: block; margin: 0.35em 0 0.85em; max-width: 100%'],
  ['.author-image-block--left', 'margin-left: 0; margin-right: auto'],
  ['.author-image-block--center', 'margin-left: auto; margin-right: auto'],
  ['.author-image-block--right', 'margin-left: auto; margin-right: 0'],
  ['.author-image-block--full,\n.author-image-block--full img', 'width: 100%'],
  ['.author-image-block--wrap', 'clear: none'],
  ['.author-image-block--wrap.author-image-block--left', 'float: left; margin: 0.35em 1.75em 0.85em 0'],
  ['.author-image-block--wrap.author-image-block--right', 'float: right; margin: 0.35em 0 0.85em 1.75em'],
  [
    '.author-image-block img',
    'display: block; height: auto; max-width: 100%; object-fit: contain; width: 100%',
  ],
  [
    '.author-image-block figcaption',
    'color: #555; font-size: 0.82rem; font-style: italic; margin-top: 0.35rem; text-align: center',
  ],
  ['.author-image-block--left figcaption', 'text-align: left'],
  ['.author-image-block--right figcaption', 'text-align: right'],
];

/** CSS for exported books, which lays out images as the editor does. */
export const getAuthorImageExportCss = (): string =>
  EXPORT_RULES.map(([selector, declarations]) => {
    const lines = declarations.split('; ').map((declaration) => `  ${declaration};\n`);
    return `${selector} {\n${lines.join('')}}`;
  }).join('\n');
