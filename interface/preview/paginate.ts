/** Splits a book into printed pages, with page numbers (folios) and a table of contents. */
import type { PrintLayout, PrintRole } from '../../shared/books/bookMatter';
import { shouldSuppressFolio, toRomanNumeral } from '../../shared/publication/folios';
import type { PreviewPreset } from '../../shared/publication/presets';
import type { PreviewBook } from '../../shared/publication/previewBook';
import {
  BLANK_PAGE_HTML,
  buildPrintUnits,
  type PrintUnit,
  renderPrintUnitHtml,
  type TitlePageMode,
  TOC_FOLIO_PLACEHOLDER,
} from '../../shared/publication/printUnits';
import { fillPages } from './fillPages';
import { prepareForDrawing, type ShownImage } from './images';
import { createMeasuringPage } from './measure';
import { parseInertly, setParagraphsOfUnit } from './paragraphs';
import type { YieldIfDue } from './slices';

export interface PreviewPage {
  html: string;
  /** The number printed on the page. */
  folio: string | null;
  /** The page's number in the table of contents, even if the page itself doesn't show it. */
  tocFolio: string | null;
  side: 'recto' | 'verso';
  role: PrintRole;
  layout: PrintLayout;
  unitId: string | null;
  /** Whether the unit (chapter, title page, …) begins on this page. */
  isOpener: boolean;
  runningHead: string | null;
  /** From 1, blank pages included. */
  pageNumber: number;
}

type UnnumberedPage = Omit<PreviewPage, 'folio' | 'tocFolio' | 'side' | 'pageNumber'>;

export interface PaginationRequest {
  preset: PreviewPreset;
  /** Its texts must be sanitised. */
  book: PreviewBook;
  fontFamily?: string;
  dropCap?: boolean;
  /** Extends full-width images into the margins, which also makes them higher. */
  fullBleed?: boolean;
  includeToc?: boolean;
  titlePageMode?: TitlePageMode;
  images?: ReadonlyMap<string, ShownImage>;
  /** A cache of the pages of each unit (chapter, title page, …), so that only changed units are measured again. */
  known?: Map<string, string[]>;
}

const NO_IMAGES: ReadonlyMap<string, ShownImage> = new Map();

export async function paginatePrintBook(
  request: PaginationRequest,
  yieldIfDue: YieldIfDue = async () => {},
): Promise<PreviewPage[]> {
  const { preset, book, fontFamily = preset.fontFamily, images = NO_IMAGES, known = new Map() } = request;
  const { dropCap, fullBleed = false, includeToc = true, titlePageMode } = request;
  const units = buildPrintUnits(book, { dropCap, includeToc, titlePageMode, includeFallbackTitle: true });
  const measuring = createMeasuringPage(preset, fontFamily, fullBleed);
  const used = new Set<string>();
  const pages: UnnumberedPage[] = [];
  try {
    for (const unit of units) {
      const key = JSON.stringify([
        preset.key,
        fontFamily,
        fullBleed,
        images.size,
        { ...unit, id: null, runningHead: null },
      ]);
      const texts =
        known.get(key) ??
        (await fillPages(unitContent(unit, book, images), unit.layout, { measuring, yieldIfDue }));
      used.add(key);
      known.set(key, texts);
      const { role, layout, runningHead } = unit;
      // A unit that has to begin on a right-hand page (recto) may need a blank page before it.
      if (unit.breakBefore === 'recto' && pages.length % 2 === 1 && texts.length > 0)
        pages.push(blankPage(role));
      for (const [index, html] of texts.entries())
        pages.push({ html, role, layout, runningHead, unitId: unit.id, isOpener: index === 0 });
      await yieldIfDue();
    }
  } finally {
    measuring.remove();
  }
  for (const key of known.keys()) if (!used.has(key)) known.delete(key);
  return fillTocFolios(assignPreviewFolios(pages.length > 0 ? pages : [blankPage('front')]));
}

function unitContent(unit: PrintUnit, book: PreviewBook, images: ReadonlyMap<string, ShownImage>) {
  const content = parseInertly(renderPrintUnitHtml(unit, book, setParagraphsOfUnit));
  prepareForDrawing(content, images);
  return content;
}

const blankPage = (role: PrintRole): UnnumberedPage => ({
  html: BLANK_PAGE_HTML,
  role,
  layout: 'blank',
  runningHead: null,
  unitId: null,
  isOpener: false,
});

/** Numbers front matter i, ii, iii, without pages that show no number, and the rest from 1. Blank pages never count. */
function assignPreviewFolios(pages: readonly UnnumberedPage[]): PreviewPage[] {
  let front = 0;
  let body = 0;
  return pages.map((page, index) => {
    const pageNumber = index + 1;
    const side = pageNumber % 2 ? 'recto' : 'verso';
    const unnumbered: PreviewPage = { ...page, pageNumber, side, folio: null, tocFolio: null };
    if (page.layout === 'blank' || page.layout === 'cover') return unnumbered;
    const isSuppressed = shouldSuppressFolio(page);
    if (page.role === 'front') {
      if (isSuppressed) return unnumbered;
      const folio = toRomanNumeral(++front);
      return { ...unnumbered, folio, tocFolio: folio };
    }
    const tocFolio = String(++body);
    return { ...unnumbered, folio: isSuppressed ? null : tocFolio, tocFolio };
  });
}

const TOC_FOLIO = new RegExp(`(data-toc-folio="([^"]*)">)${TOC_FOLIO_PLACEHOLDER}`, 'g');

/** Writes the page numbers of parts and chapters into the table of contents. */
function fillTocFolios(pages: readonly PreviewPage[]): PreviewPage[] {
  const folios = new Map(
    pages.filter(({ isOpener }) => isOpener).map(({ unitId, tocFolio }) => [unitId, tocFolio]),
  );
  const fill = (html: string) =>
    html.replace(TOC_FOLIO, (row, start: string, id: string) => {
      const folio = folios.get(id);
      return folio ? start + folio : row;
    });
  return pages.map((page) => (page.layout === 'toc' ? { ...page, html: fill(page.html) } : page));
}
