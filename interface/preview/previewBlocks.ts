/** A book as one column, the way phones and e-readers show it. */
import type { PreviewBook } from '../../shared/publication/previewBook';
import { buildPrintUnits, type PrintUnit, renderPrintUnitHtml } from '../../shared/publication/printUnits';
import { escapePrintHtml } from '../../shared/publication/xml';
import { prepareForDrawing, type ShownImage } from './images';
import { parseInertly, setParagraphs, setParagraphsOfUnit } from './paragraphs';
import type { Breathe } from './slices';
import { inPieces, PIECE_LENGTH } from './texts';

/** Answers the column in pieces, which are drawn only once they come into view. */
export async function buildPreviewBlocks(
  book: PreviewBook,
  includeChapterTitles: boolean,
  { dropCap, images }: { dropCap: boolean; images: ReadonlyMap<string, ShownImage> },
  breathe: Breathe = async () => {},
): Promise<string[]> {
  const pieces: string[] = [];
  const add = async (content: DocumentFragment) => {
    prepareForDrawing(content, images);
    content.firstElementChild?.classList.add('preview-section-start');
    for (const piece of inPieces(content)) {
      const last = pieces.at(-1) ?? '';
      if (last && last.length + piece.length <= PIECE_LENGTH) pieces[pieces.length - 1] = last + piece;
      else pieces.push(piece);
      await breathe();
    }
  };
  const units = new Map(buildPrintUnits(book).map((unit) => [unit.id, unit]));
  const addUnit = async (unit: PrintUnit | undefined) => {
    if (unit) await add(parseInertly(renderPrintUnitHtml(unit, book, setParagraphsOfUnit)));
  };

  await addUnit(units.get('cover:front'));
  if (book.covers.front && !book.hasExplicitTitlePage)
    await add(parseInertly(`<h1 class="preview-screen-title">${escapePrintHtml(book.title)}</h1>`));
  for (const section of book.sections) {
    if (section.layout === 'part') {
      await addUnit(units.get(section.id));
      continue;
    }
    const hasHeading = includeChapterTitles && book.sections.length > 1 && section.showHeading;
    const heading = hasHeading ? `<h2>${escapePrintHtml(section.title)}</h2>` : '';
    const content = parseInertly(heading + section.content);
    setParagraphs(content, {
      paragraphStyle: section.paragraphStyle,
      dropCap: dropCap && section.role !== 'front',
      isFirstFlush: false,
    });
    await add(content);
  }
  await addUnit(units.get('cover:back'));
  return pieces;
}
