/*
 * Draws the preview of a book, either its text on a chosen device or its covers. The saved
 * documents are resolved into a book, the unsaved text of the editor is laid over it, and
 * `usePreviewLayout` turns the result into pages and a scrolling column. The preset of the device
 * decides which of the two is drawn. Layout is held back while the author types or the front or
 * back cover is still being read, and the last layout stays visible meanwhile. The page number is
 * stored together with a key of what it belongs to, so it lapses by itself when that changes.
 */
import {
  BookOpen,
  ChevronLeft,
  ChevronRight,
  type LucideIcon,
  Printer,
  Smartphone,
  Tablet,
} from 'lucide-react';
import { type CSSProperties, memo, type ReactNode, useMemo, useRef, useState } from 'react';
import { getBookFontCss, parseBookLayoutSettings } from '../../shared/publication/layoutSettings';
import { type PreviewPreset, previewPresets } from '../../shared/publication/presets';
import {
  applyLivePreviewContent,
  type BookCoverPaths,
  getBookCoverPaths,
  type PreviewBook,
  resolvePreviewBook,
  shouldRenderScreenPreviewTitle,
} from '../../shared/publication/previewBook';
import type { TitlePageMode } from '../../shared/publication/printUnits';
import type { DocumentRecord, Terminology } from '../../shared/records';
import {
  getBookLabels,
  getLocalizedPreviewPreset,
  getLocalizedPreviewPresets,
  useTranslation,
} from '../i18n';
import { EmptyState, IconButton, SegmentedControl, usePagerFocus } from '../ui';
import styles from './BookPreviewPanel.module.css';
import { BookCoverPreview } from './CoverPreview';
import { useBookCoverImages } from './covers/loaders';
import { PreviewDeviceFrame } from './DeviceFrame';
import { getPreviewFrameWidth } from './geometry';
import { PrintPage, ReadingColumn } from './PreviewSurface';
import type { PreviewPage } from './paginate';
import { usePreviewLayout } from './usePreviewLayout';

export interface BookPreviewPanelProps {
  documents: DocumentRecord[];
  /** The book whose covers and design are used. `resolvePreviewBook` decides whose text is shown. */
  manuscriptId: string | null;
  selectedDocument: DocumentRecord | null;
  /** The text in the editor, which may not be saved yet. */
  livePreviewContent?: { documentId: string; content: string } | null;
  /** Whether the author is typing: the preview then waits for a pause. */
  previewRefreshPending?: boolean;
  terms: Terminology;
  authorName?: string | null;
  titlePageMode?: TitlePageMode;
}

type View = 'interior' | 'front' | 'spread';

/**
 * A preset without an entry here gets the `BookOpen` icon in `DeviceChoice`.
 */
const deviceIcons: Record<string, LucideIcon> = {
  'print-6x9': Printer,
  'print-5x8': Printer,
  'print-a5': Printer,
  iphone: Smartphone,
  ipad: Tablet,
};

/**
 * Used when no manuscript has the given id, for example because `manuscriptId` is null.
 */
const NO_COVERS: BookCoverPaths = { front: null, spine: null, back: null };

/** The book as it will look, beside the text that is being written. */
export const BookPreviewPanel = memo(function BookPreviewPanel({
  documents,
  manuscriptId,
  selectedDocument,
  livePreviewContent = null,
  previewRefreshPending = false,
  terms,
  authorName = null,
  titlePageMode = 'auto',
}: BookPreviewPanelProps) {
  const t = useTranslation();
  const [view, setView] = useState<View>('interior');
  const [device, setDevice] = useState(previewPresets[0].key);
  // The page last turned to, and the key it was turned under. The empty key matches no real one,
  // because real keys contain separators, so the preview starts at index 0.
  const [turned, setTurned] = useState({ key: '', index: 0 });
  // A ref, so that scrolling doesn't redraw the panel. It is kept here and not in `ReadingColumn`,
  // because the column is unmounted when the covers or a paginated device are shown.
  const scrollTop = useRef(0);

  const manuscript = documents.find(({ id, type }) => id === manuscriptId && type === 'manuscript');
  const covers = manuscript ? getBookCoverPaths(manuscript) : NO_COVERS;
  const images = useBookCoverImages(covers);
  // An image is undefined while it is being read and null when there is none to show. The layout
  // uses the covers, so it waits until both are settled. The spine isn't waited for.
  const areCoversKnown = images.front !== undefined && images.back !== undefined;
  // Null alone isn't an error, since a book may have no cover. It counts as missing only if a path
  // was assigned.
  const isCoverMissing = (covers.front && images.front === null) || (covers.back && images.back === null);

  // Depends on the saved documents and not on the live text, so a keystroke that changes only
  // `livePreviewContent` doesn't resolve the book again.
  const savedBook = useMemo(
    () =>
      resolvePreviewBook(documents, manuscriptId, selectedDocument, {
        author: authorName,
        labels: getBookLabels(t),
      }),
    [documents, manuscriptId, selectedDocument, authorName, t],
  );
  // Cheaply redone on each render, on top of the memoized book. Without a saved book it stays
  // null, and `interior` shows the empty state.
  const book = savedBook && applyLivePreviewContent(savedBook, livePreviewContent);
  const settings = parseBookLayoutSettings(manuscript?.layoutSettings);
  const preset = getLocalizedPreviewPreset(t, device);
  const design = { preset, settings, fontFamily: getBookFontCss(settings.fontFamily) };
  const { layout, isUpdating } = usePreviewLayout(
    book && { ...design, book, covers: images, titlePageMode },
    previewRefreshPending || !areCoversKnown,
  );

  // The current page is kept while text changes. Another book, title, device or number of sections resets it.
  const pageKey = getPreviewPageResetKey(manuscriptId, device, savedBook);
  // Clamped on reading, while `turned` keeps its value. If page 7 is open and the text shrinks to
  // 5 pages, page 5 is shown, and page 7 returns when the text grows again.
  const pageIndex = clampPreviewPageIndex(turned.key === pageKey ? turned.index : 0, layout.pages.length);
  // Stores the index under the key of the current render, so a page number can't be carried over
  // to another book or device.
  const turnTo = (index: number) => setTurned({ key: pageKey, index });

  const interior = () => {
    if (!savedBook || !book)
      return (
        <EmptyState icon={BookOpen}>
          {t('book.previewPanel.emptyState', {
            chapters: terms.chapters.toLowerCase(),
            manuscript: terms.manuscript.toLowerCase(),
          })}
        </EmptyState>
      );
    // Paginated presets show one page at a time with buttons to turn it. The others get the whole
    // text as one column and have no page number.
    if (preset.pageMode === 'paginated')
      return (
        <>
          <PageTurner pages={layout.pages} index={pageIndex} onTurn={turnTo} />
          <DrawnDevice preset={preset}>
            <PrintPage {...design} page={layout.pages[pageIndex]} />
          </DrawnDevice>
        </>
      );
    return (
      <DrawnDevice preset={preset}>
        <ReadingColumn
          {...design}
          column={layout.column}
          title={shouldRenderScreenPreviewTitle(book) && !images.front ? book.title : null}
          scrollTop={scrollTop}
        />
      </DrawnDevice>
    );
  };

  return (
    <div className={styles.panel}>
      <SegmentedControl
        label={t('book.covers.previewHeading')}
        value={view}
        onChange={setView}
        options={[
          { value: 'interior', label: t('book.covers.interior') },
          { value: 'front', label: t('book.covers.front') },
          { value: 'spread', label: t('book.covers.spread') },
        ]}
        className={styles.views}
      />
      {view === 'interior' ? (
        <>
          {isCoverMissing && <p role="status">{t('book.covers.previewUnavailable')}</p>}
          <div className={styles.about}>
            <p>{preset.description}</p>
            <p role="status">
              {previewRefreshPending
                ? t('book.previewPanel.willUpdateOnPause')
                : isUpdating && t('book.previewPanel.updating')}
            </p>
          </div>
          <DeviceChoice
            device={device}
            onChange={(chosen) => {
              setDevice(chosen);
              // This still uses the key of the old device. The new device starts at its first page
              // anyway, as its key differs. Resetting the old one means that coming back to it
              // also starts at the first page instead of where it was left.
              turnTo(0);
            }}
          />
          {interior()}
        </>
      ) : (
        <BookCoverPreview covers={covers} spread={view === 'spread'} />
      )}
    </div>
  );
});

/**
 * For example, `book|iphone|3|Ebb` for a book of three sections. The text itself isn't part of the
 * key, so editing a paragraph keeps the page, while adding a chapter changes the 3 to a 4 and
 * resets it.
 */
const getPreviewPageResetKey = (
  manuscriptId: string | null,
  device: string,
  book: PreviewBook | null,
): string => [manuscriptId ?? '', device, book?.sections.length ?? 0, book?.title ?? ''].join('|');

/**
 * The outer `Math.max` matters before the first layout: with 0 pages, the inner minimum is -1, and
 * the result must still be 0.
 */
const clampPreviewPageIndex = (pageIndex: number, totalPages: number): number =>
  Math.max(0, Math.min(pageIndex, totalPages - 1));

function DeviceChoice({ device, onChange }: { device: string; onChange: (device: string) => void }) {
  const t = useTranslation();
  return (
    <SegmentedControl
      label={t('ai.rightSidebar.preview')}
      value={device}
      onChange={onChange}
      options={getLocalizedPreviewPresets(t).map(({ key, label, shortLabel }) => ({
        value: key,
        label: shortLabel,
        hint: label,
        icon: deviceIcons[key] ?? BookOpen,
      }))}
      className={styles.devices}
    />
  );
}

/**
 * Buttons to turn the page, with the position between them. `index` counts from 0 and must already
 * be clamped, while the label counts from 1.
 */
function PageTurner({
  pages,
  index,
  onTurn,
}: {
  pages: PreviewPage[];
  index: number;
  onTurn: (index: number) => void;
}) {
  const t = useTranslation();
  // At least 1, so an empty layout reads as page 1 of 1 with both buttons disabled.
  const total = Math.max(1, pages.length);
  // The number printed on the page, shown beside the position because the two can differ. A page
  // without one shows only the position.
  const folio = pages[index]?.folio;
  const pager = usePagerFocus<HTMLDivElement>(index);
  return (
    <div ref={pager} className={styles.turner}>
      <IconButton
        icon={ChevronLeft}
        label={t('book.previewPanel.previousPage')}
        disabled={index === 0}
        onClick={() => onTurn(index - 1)}
      />
      <span className="number">
        {t('book.previewPanel.pageOf', { current: index + 1, total })}
        {folio && ` · ${folio}`}
      </span>
      <IconButton
        icon={ChevronRight}
        label={t('book.previewPanel.nextPage')}
        disabled={index >= total - 1}
        onClick={() => onTurn(index + 1)}
      />
    </div>
  );
}

/** The most that the drawn case of a phone, tablet or e-reader adds to the width of its screen. */
const WIDEST_CASE_PX = 36;

/** A device in its own size, or scaled down if the panel is too narrow. */
function DrawnDevice({ preset, children }: { preset: PreviewPreset; children: ReactNode }) {
  // Only scrolling presets are given room for a case. A screen 400 px wide thus asks for 436 px,
  // while a paginated page asks for its own width.
  const caseWidth = preset.pageMode === 'scroll' ? WIDEST_CASE_PX : 0;
  const width = `${getPreviewFrameWidth(preset) + caseWidth}px`;
  return (
    <div className={styles.area}>
      <div className={styles.fitted} style={{ '--device-width': width } as CSSProperties}>
        <PreviewDeviceFrame device={preset.key}>{children}</PreviewDeviceFrame>
      </div>
    </div>
  );
}
