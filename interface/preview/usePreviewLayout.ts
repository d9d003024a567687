import { startTransition, useEffect, useRef, useState } from 'react';
import type { BookLayoutSettings } from '../../shared/publication/layoutSettings';
import type { PreviewPreset } from '../../shared/publication/presets';
import type { PreviewBook } from '../../shared/publication/previewBook';
import type { TitlePageMode } from '../../shared/publication/printUnits';
import { escapePrintHtml } from '../../shared/text/xml';
import type { BookCoverImages } from './covers/loaders';
import { loadImages, type ShownImage } from './images';
import { loadFonts } from './measure';
import { type PreviewPage, paginatePrintBook } from './paginate';
import { buildPreviewBlocks, type ColumnPiece } from './previewBlocks';
import { createYieldIfDue, type YieldIfDue } from './slices';
import { type KnownTexts, sanitizeTexts } from './texts';

/** Debounces changes that follow each other at once, so that they cause only one layout. */
const LAYOUT_DELAY_MS = 32;

interface LayoutRequest {
  book: PreviewBook;
  covers: BookCoverImages;
  preset: PreviewPreset;
  fontFamily: string;
  settings: BookLayoutSettings;
  titlePageMode: TitlePageMode;
}

/** The pages of a print device, or the column of a screen in pieces. */
interface PreviewLayout {
  pages: PreviewPage[];
  column: ColumnPiece[];
}

/** Caches that are kept between layouts. */
interface Known {
  texts: KnownTexts;
  pages: Map<string, string[]>;
}

const NOTHING: PreviewLayout = { pages: [], column: [] };

/**
 * Lays the book out in the background, and returns the previous layout until the new one is ready. `isPaused` aborts a
 * layout under way and starts none.
 */
export function usePreviewLayout(
  given: LayoutRequest | null,
  isPaused: boolean,
): { layout: PreviewLayout; isUpdating: boolean } {
  const [layout, setLayout] = useState(NOTHING);
  const [isUpdating, setIsUpdating] = useState(false);
  const known = useRef<Known>({ texts: new Map(), pages: new Map() });
  // Requests are compared by value: a save brings new objects, but only new content must start a new layout.
  const latest = useRef(given);
  if (!isEqual(latest.current, given)) latest.current = given;
  const request = latest.current;

  useEffect(() => {
    if (!request) setLayout(NOTHING);
    setIsUpdating(request !== null && !isPaused);
    if (!request || isPaused) return;
    const controller = new AbortController();
    const apply = (done: PreviewLayout) => {
      if (controller.signal.aborted) return;
      startTransition(() => {
        setLayout(done);
        setIsUpdating(false);
      });
    };
    const timer = setTimeout(() => {
      layOut(request, known.current, createYieldIfDue(controller.signal)).then(apply, (error) => {
        if (controller.signal.aborted) return;
        console.error(error);
        apply({ pages: [titlePageAlone(request.book.title)], column: [] });
      });
    }, LAYOUT_DELAY_MS);
    return () => {
      clearTimeout(timer);
      controller.abort();
    };
  }, [request, isPaused]);

  return { layout, isUpdating };
}

async function layOut(request: LayoutRequest, known: Known, yieldIfDue: YieldIfDue): Promise<PreviewLayout> {
  const { preset, fontFamily, titlePageMode, covers } = request;
  const { dropCap, fullBleed } = request.settings;
  const texts = await sanitizeTexts(request.book, known.texts, yieldIfDue);
  const [loaded] = await Promise.all([loadImages(texts.images), loadFonts(fontFamily)]);
  const images = new Map<string, ShownImage>(loaded);
  for (const cover of [covers.front, covers.back]) if (cover) images.set(cover.src, cover);
  const shown = { front: covers.front?.src ?? null, spine: null, back: covers.back?.src ?? null };
  const book = { ...texts.book, covers: shown };
  if (preset.pageMode === 'scroll')
    return { pages: [], column: await buildPreviewBlocks(book, true, { dropCap, images }, yieldIfDue) };
  const pages = await paginatePrintBook(
    { preset, book, fontFamily, dropCap, fullBleed, titlePageMode, images, known: known.pages },
    yieldIfDue,
  );
  return { pages, column: [] };
}

/** The only page that is shown if the layout fails. */
const titlePageAlone = (title: string): PreviewPage => ({
  html: `<div class="print-title-page"><h1 class="print-title-heading">${escapePrintHtml(title)}</h1></div>`,
  folio: null,
  tocFolio: null,
  side: 'recto',
  role: 'front',
  layout: 'title',
  unitId: null,
  isOpener: true,
  runningHead: null,
  pageNumber: 1,
});

function isEqual(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (!one || !other || typeof one !== 'object' || typeof other !== 'object') return false;
  const [entries, others] = [Object.entries(one), Object.entries(other)];
  return (
    entries.length === others.length &&
    entries.every(([key, value]) => isEqual(value, (other as Record<string, unknown>)[key]))
  );
}
