import { parsePublicationHtml } from '../../../shared/publication/sanitise';
import { type HtmlNode, isElement, mapImageSources } from '../../../shared/text/tree';
import { writeXhtml } from '../../../shared/text/xml';
import { turnUpright } from '../../database/media/images';
import { imageFilePath } from '../../database/media/pictureFile';
import { isDataUrl, readBookImage } from '../bookImages';
import type { ZipEntry } from '../zip';
import { item, type ManifestItem } from './package';

interface EpubImageAsset {
  zipPath: string;
  href: string;
  manifestId: string;
  mediaType: string;
  data: Buffer;
}

const EXTENSIONS: Record<string, string> = {
  'image/png': '.png',
  'image/webp': '.webp',
  'image/gif': '.gif',
};

export const extensionOf = (mediaType: string): string => EXTENSIONS[mediaType] ?? '.jpg';

/**
 * Removes images without a source, which are invalid in an ePUB, and fills the empty lines between paragraphs: some
 * e-readers don't know the style that gives them a height. An empty last line is removed, because the editor leaves one
 * below a page break at the end of a chapter, and it would get a page of its own.
 */
const forReaders = (nodes: readonly HtmlNode[]): HtmlNode[] =>
  nodes.flatMap((node, index): HtmlNode[] => {
    if (!isElement(node)) return [node];
    const { name, attributes, children } = node;
    if (name === 'img' && !attributes.src) return [];
    const isEmptyLine = name === 'p' && children.length === 0;
    if (isEmptyLine && index === nodes.length - 1) return [];
    return [{ ...node, children: isEmptyLine ? ['\u00a0'] : forReaders(children) }];
  });

/** Collects the images of a book. Each file is packed once, even if it is shown several times. */
export class EpubInlineImageBundler {
  readonly #assets = new Map<string, EpubImageAsset>();

  constructor(private readonly workspacePath: string) {}

  embedImagesForEpub(html: string): string {
    const nodes = forReaders(parsePublicationHtml(html));
    return writeXhtml(
      mapImageSources(nodes, (source) => (isDataUrl(source) ? source : this.resolveHref(source))),
    );
  }

  resolveHref(source: string): string {
    const path = imageFilePath(source);
    const asset = this.#assets.get(path) ?? this.#pack(source);
    this.#assets.set(path, asset);
    return asset.href;
  }

  #pack(source: string): EpubImageAsset {
    const { body: data, type: mediaType } = readBookImage(this.workspacePath, source);
    const number = this.#assets.size + 1;
    const href = `images/inline-${number}${extensionOf(mediaType)}`;
    return { zipPath: `OEBPS/${href}`, href, manifestId: `inline-image-${number}`, mediaType, data };
  }

  async getEntries(): Promise<ZipEntry[]> {
    // Each replaces its original at once, because a book may hold more photos than fit into memory twice.
    for (const asset of this.#assets.values())
      if (asset.mediaType === 'image/jpeg') asset.data = await turnUpright(asset.data);
    return [...this.#assets.values()].map(({ zipPath: path, data }) => ({
      path,
      data,
      compression: 'deflate',
    }));
  }

  getManifestItems(): ManifestItem[] {
    return [...this.#assets.values()].map(({ manifestId, href, mediaType }) =>
      item(manifestId, href, mediaType),
    );
  }
}
