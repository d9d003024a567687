/** Sanitises the texts of a book for the preview, with a cache for unchanged texts. */
import type { PreviewBook } from '../../shared/publication/previewBook';
import { parsePublicationHtml, wrapLooseText } from '../../shared/publication/sanitise';
import { imageSources } from '../../shared/text/tree';
import { writeXhtml } from '../../shared/text/xml';
import { applyCachedAuthorImagesInHtml } from '../editor/images/previewImages';
import { parseInertly } from './paragraphs';
import type { YieldIfDue } from './slices';

interface ShownText {
  html: string;
  images: string[];
}

/** The cache of sanitised texts, by their stored HTML. */
export type KnownTexts = Map<string, ShownText>;

/** Returns the book with sanitised texts, and the sources of the images in them. */
export async function sanitizeTexts<Book extends PreviewBook>(
  book: Book,
  known: KnownTexts,
  yieldIfDue: YieldIfDue,
): Promise<{ book: Book; images: string[] }> {
  const used = new Set<string>();
  const images: string[] = [];
  const sanitize = async (stored: string): Promise<string> => {
    const text = known.get(stored) ?? (await sanitizeText(stored, yieldIfDue));
    known.set(stored, text);
    used.add(stored);
    images.push(...text.images);
    return text.html;
  };
  const sections = [];
  for (const section of book.sections)
    sections.push({
      ...section,
      content: await sanitize(section.content),
      partDescriptionHtml: await sanitize(section.partDescriptionHtml),
    });
  for (const stored of known.keys()) if (!used.has(stored)) known.delete(stored);
  return { book: { ...book, sections }, images };
}

async function sanitizeText(stored: string, yieldIfDue: YieldIfDue): Promise<ShownText> {
  const text: ShownText = { html: '', images: [] };
  for (const piece of inPieces(parseInertly(applyCachedAuthorImagesInHtml(stored)))) {
    const nodes = wrapLooseText(parsePublicationHtml(piece));
    text.html += writeXhtml(nodes);
    text.images.push(...imageSources(nodes));
    await yieldIfDue();
  }
  return text;
}

/** Long texts are sanitised and rendered in pieces of about this many letters of HTML, to keep the page responsive. */
const PIECE_LENGTH = 10_000;
const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, ul, ol, blockquote, div, figure, pre, hr, table';

/** Splits the HTML of a long text into pieces, always after a block. */
export function* inPieces(text: DocumentFragment): Generator<string> {
  const holder = document.createElement('template');
  let piece = '';
  for (const node of text.childNodes) {
    holder.content.replaceChildren(node.cloneNode(true));
    piece += holder.innerHTML;
    if (piece.length < PIECE_LENGTH || !(node instanceof Element) || !node.matches(BLOCKS)) continue;
    yield piece;
    piece = '';
  }
  if (piece) yield piece;
}
