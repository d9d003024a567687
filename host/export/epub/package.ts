/** Builds the metadata files of an ePUB: container, package document and table of contents. */
import { escapeHtml } from '../../../shared/text/xml';
import { type EpubContentItem, XHTML_TYPE, xhtmlPage } from './content';

export interface ManifestItem {
  id: string;
  href: string;
  mediaType: string;
  properties?: string;
}

export const item = (id: string, href: string, mediaType: string, properties?: string): ManifestItem => ({
  id,
  href,
  mediaType,
  properties,
});

const XML = '<?xml version="1.0" encoding="UTF-8"?>';
const PACKAGE_PATH = 'OEBPS/content.opf';

export const buildContainer = (): string =>
  [
    XML,
    '<container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container">',
    '  <rootfiles>',
    `    <rootfile full-path="${PACKAGE_PATH}" media-type="application/oebps-package+xml"/>`,
    '  </rootfiles>',
    '</container>',
    '',
  ].join('\n');

interface EpubMetadata {
  identifier: string;
  title: string;
  subtitle: string;
  author: string;
  hasCover: boolean;
}

function metadataLines({ identifier, title, subtitle, author, hasCover }: EpubMetadata): string[] {
  const titled = (id: string, type: string, text: string) => [
    `<dc:title id="${id}">${escapeHtml(text)}</dc:title>`,
    `<meta refines="#${id}" property="title-type">${type}</meta>`,
  ];
  return [
    `<dc:identifier id="book-id">${identifier}</dc:identifier>`,
    ...titled('main-title', 'main', title),
    ...(subtitle ? titled('subtitle', 'subtitle', subtitle) : []),
    ...(author
      ? [
          `<dc:creator id="creator">${escapeHtml(author)}</dc:creator>`,
          '<meta refines="#creator" property="role" scheme="marc:relators">aut</meta>',
        ]
      : []),
    '<dc:language>und</dc:language>',
    `<meta property="dcterms:modified">${new Date().toISOString().slice(0, 19)}Z</meta>`,
    ...(hasCover ? ['<meta name="cover" content="cover-image"/>'] : []),
  ];
}

const manifestLine = ({ id, href, mediaType, properties }: ManifestItem): string =>
  `<item id="${id}" href="${href}" media-type="${mediaType}"${properties ? ` properties="${properties}"` : ''}/>`;

export const buildPackageDocument = (
  metadata: EpubMetadata,
  manifest: readonly ManifestItem[],
  spine: readonly string[],
): string => {
  const indented = (lines: readonly string[]) => lines.map((line) => `    ${line}`);
  return [
    XML,
    '<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="book-id">',
    '  <metadata xmlns:dc="http://purl.org/dc/elements/1.1/">',
    ...indented(metadataLines(metadata)),
    '  </metadata>',
    '  <manifest>',
    ...indented(manifest.map(manifestLine)),
    '  </manifest>',
    '  <spine>',
    ...indented(spine.map((id) => `<itemref idref="${id}"/>`)),
    '  </spine>',
    '</package>',
    '',
  ].join('\n');
};

/** The table of contents. It lists the title page only if there is no other page, because the list may not be empty. */
export function buildNavigation(
  heading: string,
  [titlePage, ...sections]: readonly EpubContentItem[],
): string {
  const listed = sections.length > 0 || !titlePage ? sections : [titlePage];
  const rows = listed.map(({ href, title }) => `<li><a href="${href}">${escapeHtml(title)}</a></li>`);
  const body = `<nav epub:type="toc" id="toc">\n<h1>${escapeHtml(heading)}</h1>\n<ol>\n${rows.join('\n')}\n</ol>\n</nav>`;
  return xhtmlPage('Table of Contents', body);
}

export const contentManifestItem = ({ id, href }: EpubContentItem): ManifestItem =>
  item(id, href, XHTML_TYPE);
