/** The texts of a book, cleaned for the preview. Each version of a text is read once. */
import type { PreviewBook } from '../../shared/publication/previewBook';
import { parsePublicationHtml, wrapLooseText } from '../../shared/publication/sanitise';
import { imageSources } from '../../shared/text/tree';
import { writeXhtml } from '../../shared/text/xml';
import { applyCachedAuthorImagesInHtml } from '../editor/images/previewImages';
import { parseInertly } from './paragraphs';
import type { Breathe } from './slices';

interface ShownText {
  html: string;
  images: string[];
}

/** By the stored HTML. */
export type KnownTexts = Map<string, ShownText>;

/** Answers the book as it is shown, and the images in it. */
export async function readTexts<Book extends PreviewBook>(
  book: Book,
  known: KnownTexts,
  breathe: Breathe,
): Promise<{ book: Book; images: string[] }> {
  const used = new Set<string>();
  const images: string[] = [];
  const read = async (stored: string): Promise<string> => {
    const text = known.get(stored) ?? (await readText(stored, breathe));
    known.set(stored, text);
    used.add(stored);
    images.push(...text.images);
    return text.html;
  };
  const sections = [];
  for (const section of book.sections)
    sections.push({
      ...section,
      content: await read(section.content),
      partDescriptionHtml: await read(section.partDescriptionHtml),
    });
  for (const stored of known.keys()) if (!used.has(stored)) known.delete(stored);
  return { book: { ...book, sections }, images };
}

async function readText(stored: string, breathe: Breathe): Promise<ShownText> {
  const text: ShownText = { html: '', images: [] };
  for (const piece of inPieces(parseInertly(applyCachedAuthorImagesInHtml(stored)))) {
    const nodes = wrapLooseText(parsePublicationHtml(piece));
    text.html += writeXhtml(nodes);
    text.images.push(...imageSources(nodes));
    await breathe();
  }
  return text;
}

/** Short enough to be cleaned, or drawn, within one frame. */
const PIECE_LENGTH = 10_000;
const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, ul, ol, blockquote, div, figure, pre, hr, table';

/** The HTML of a long text in pieces that end between two blocks. */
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
