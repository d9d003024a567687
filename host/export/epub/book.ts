import { randomUUID } from 'node:crypto';
import { getPreviewPreset } from '../../../shared/publication/presets';
import { buildTitlePageInnerHtml } from '../../../shared/publication/titlePage';
import { escapeHtml } from '../../../shared/text/xml';
import { readStoredCover, turnUpright } from '../../database/media/images';
import { typeOfBytes } from '../../database/media/pictureFile';
import { type ExportOptions, exportedSections, findCustomTitlePage, type TextExportBook } from '../textBook';
import { writeZipArchive, type ZipEntry } from '../zip';
import { buildEpubXhtml, type EpubContentItem, epubSemanticType, sectionBody, XHTML_TYPE } from './content';
import { EpubInlineImageBundler, extensionOf } from './images';
import {
  buildContainer,
  buildNavigation,
  buildPackageDocument,
  contentManifestItem,
  item,
  type ManifestItem,
} from './package';
import { buildEpubStyles } from './styles';

interface Cover {
  /** The cover image, then the page that shows it. */
  entries: [ZipEntry, ZipEntry];
  manifest: ManifestItem[];
}

const entry = (path: string, data: string | Buffer): ZipEntry => ({
  path,
  data: Buffer.from(data),
  compression: 'deflate',
});

async function readCover(
  { covers, workspacePath }: TextExportBook,
  bookTitle: string,
): Promise<Cover | null> {
  if (!covers.front) return null;
  const stored = await readStoredCover(workspacePath, covers.front);
  const data = await turnUpright(stored.data);
  const mediaType = typeOfBytes(data) ?? 'image/jpeg';
  const href = `images/cover${extensionOf(mediaType)}`;
  const image = `<img src="${href}" alt="Cover for ${escapeHtml(bookTitle)}"/>`;
  const page = buildEpubXhtml(`Cover — ${bookTitle}`, 'cover', `<div class="cover-page">${image}</div>`);
  return {
    entries: [entry(`OEBPS/${href}`, data), entry('OEBPS/cover.xhtml', page)],
    manifest: [
      item('cover-page', 'cover.xhtml', XHTML_TYPE),
      item('cover-image', href, mediaType, 'cover-image'),
    ],
  };
}

/** Each page of an ePUB must have a title. */
const titleOr = (title: string, label: string): string => (title.trim() ? title : label);

function titlePage(book: TextExportBook, title: string, embed: (html: string) => string): EpubContentItem {
  const custom = findCustomTitlePage(book);
  const html = custom ? embed(custom.content) : buildTitlePageInnerHtml(book);
  const xhtml = buildEpubXhtml(title, 'titlepage', `<div class="title-page">${html}</div>`);
  return { id: 'titlepage', href: 'title.xhtml', title, xhtml };
}

export async function exportEpub(
  book: TextExportBook,
  outputPath: string,
  options: ExportOptions,
): Promise<void> {
  const bookTitle = titleOr(book.title, options.manuscriptLabel);
  const cover = await readCover(book, bookTitle);
  const images = new EpubInlineImageBundler(book.workspacePath);
  const embed = (html: string) => images.embedImagesForEpub(html);
  // Build the pages in reading order, because their images are numbered in the order of this list.
  const pages: EpubContentItem[] = [
    titlePage(book, bookTitle, embed),
    ...exportedSections(book).map((section, index) => {
      const title = titleOr(section.title, options.chapterLabel);
      const id = `publication-${index + 1}`;
      const xhtml = buildEpubXhtml(title, epubSemanticType(section), sectionBody(section, embed));
      return { id, href: `${id}.xhtml`, title, xhtml };
    }),
  ];
  const packageDocument = buildPackageDocument(
    {
      identifier: `urn:uuid:${randomUUID()}`,
      title: bookTitle,
      subtitle: book.subtitle?.trim() ?? '',
      author: book.author?.trim() ?? '',
      hasCover: cover !== null,
    },
    [
      item('nav', 'nav.xhtml', XHTML_TYPE, 'nav'),
      item('stylesheet', 'styles.css', 'text/css'),
      ...pages.map(contentManifestItem),
      ...images.getManifestItems(),
      ...(cover?.manifest ?? []),
    ],
    [...(cover ? ['cover-page'] : []), ...pages.map(({ id }) => id)],
  );
  const [coverImage, coverPage] = cover?.entries ?? [];
  await writeZipArchive(outputPath, [
    // E-readers recognize an ePUB by this entry. It has to be the first, and uncompressed.
    { path: 'mimetype', data: Buffer.from('application/epub+zip'), compression: 'store' },
    entry('META-INF/container.xml', buildContainer()),
    entry('OEBPS/content.opf', packageDocument),
    entry('OEBPS/nav.xhtml', buildNavigation(book.labels.contents, pages)),
    entry('OEBPS/styles.css', buildEpubStyles(getPreviewPreset(options.presetKey))),
    ...(coverImage ? [coverImage] : []),
    ...pages.map(({ href, xhtml }) => entry(`OEBPS/${href}`, xhtml)),
    ...(await images.getEntries()),
    ...(coverPage ? [coverPage] : []),
  ]);
}
