/** Renders a book as one column to scroll through, as phones and e-readers show it. */
import type { PreviewBook } from '../../shared/publication/previewBook';
import { buildPrintUnits, type PrintUnit, renderPrintUnitHtml } from '../../shared/publication/printUnits';
import { escapePrintHtml } from '../../shared/text/xml';
import { prepareForDrawing, type ShownImage } from './images';
import { parseInertly, setParagraphs, setParagraphsOfUnit } from './paragraphs';
import type { YieldIfDue } from './slices';
import { inPieces } from './texts';

/** A part of the column. CSS (`content-visibility`) delays its rendering until it scrolls into view. */
export interface ColumnPiece {
  /** Section and index, as a stable key for React: a change then doesn't re-render the whole book. */
  key: string;
  html: string;
  /** The length in letters, to estimate the height before it is rendered. */
  letters: number;
}

/** An image takes up about as much space as this many letters. */
const LETTERS_PER_IMAGE = 500;

const countLetters = (html: string): number =>
  html.replace(/<[^>]*>/g, (tag) => (tag.startsWith('<img') ? ' '.repeat(LETTERS_PER_IMAGE) : '')).length;

export async function buildPreviewBlocks(
  book: PreviewBook,
  includeChapterTitles: boolean,
  { dropCap, images }: { dropCap: boolean; images: ReadonlyMap<string, ShownImage> },
  yieldIfDue: YieldIfDue = async () => {},
): Promise<ColumnPiece[]> {
  const pieces: ColumnPiece[] = [];
  const add = async (id: string, content: DocumentFragment) => {
    prepareForDrawing(content, images);
    content.firstElementChild?.classList.add('preview-section-start');
    let index = 0;
    for (const html of inPieces(content)) {
      pieces.push({ key: `${id} ${index++}`, html, letters: countLetters(html) });
      await yieldIfDue();
    }
  };
  const units = new Map(buildPrintUnits(book).map((unit) => [unit.id, unit]));
  const addUnit = async (unit: PrintUnit | undefined) => {
    if (unit) await add(unit.id, parseInertly(renderPrintUnitHtml(unit, book, setParagraphsOfUnit)));
  };

  await addUnit(units.get('cover:front'));
  if (book.covers.front && !book.hasExplicitTitlePage)
    await add('title', parseInertly(`<h1 class="preview-screen-title">${escapePrintHtml(book.title)}</h1>`));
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
    await add(section.id, content);
  }
  await addUnit(units.get('cover:back'));
  return pieces;
}
