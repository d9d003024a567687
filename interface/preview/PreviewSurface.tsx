import { type CSSProperties, memo, type RefObject, useLayoutEffect, useRef } from 'react';
import { getMirroredPrintPadding } from '../../shared/publication/folios';
import type { BookLayoutSettings } from '../../shared/publication/layoutSettings';
import type { PreviewPreset } from '../../shared/publication/presets';
import { buildEditorColorExportCss } from '../../shared/text/editorColors';
import { classes } from '../ui';
import {
  getDrawnTextArea,
  getHeightPerLetter,
  getPreviewFrameMetrics,
  getScaledPreviewTypography,
} from './geometry';
import styles from './PreviewSurface.module.css';
import type { PreviewPage } from './paginate';
import type { ColumnPiece } from './previewBlocks';
import './surface.css';

interface Design {
  preset: PreviewPreset;
  fontFamily: string;
  settings: BookLayoutSettings;
}

const BACKGROUNDS = {
  none: '',
  'classic-corners': 'preview-background-classic',
  'full-bleed': 'preview-background-full-bleed',
};

function drawingOf({ preset, fontFamily, settings }: Design) {
  const { width, height } = getPreviewFrameMetrics(preset);
  const { fontSize, lineHeight, padding } = getScaledPreviewTypography(preset);
  const textHeight = `${getDrawnTextArea(preset).height}px`;
  return {
    padding,
    surface: classes(
      BACKGROUNDS[settings.backgroundStyle],
      settings.fullBleed && 'preview-images-full-bleed',
    ),
    frame: { width, height, background: preset.previewBackground },
    type: { fontFamily, fontSize, lineHeight, '--text-height': textHeight } as CSSProperties,
  };
}

/** Text colours for light paper, where those of the editor's dark themes would be too pale. */
const inkColors = buildEditorColorExportCss().replaceAll('.editor-', '.prose-preview .editor-');

/** One printed page, with its running head and page number. Its HTML must be sanitised. */
export function PrintPage({ page, ...design }: Design & { page: PreviewPage | undefined }) {
  const { padding, surface, frame, type } = drawingOf(design);
  if (!page) return <div className={styles.page} style={frame} />;
  const hasRunningHead = page.runningHead && page.folio && !page.isOpener;
  return (
    <div className={styles.page} style={{ ...frame, ...type }}>
      <style>{inkColors}</style>
      <SanitizedHtml
        html={page.html}
        className={classes('prose-preview prose-preview--print', surface, styles.text)}
        padding={getMirroredPrintPadding(padding, page.side)}
      />
      {hasRunningHead && <div className={styles.runningHead}>{page.runningHead}</div>}
      {page.folio && <div className={styles.folio}>{page.folio}</div>}
    </div>
  );
}

/** Memoized, because React would otherwise set the same HTML again on every keystroke. */
const SanitizedHtml = memo(function SanitizedHtml(text: {
  html: string;
  className?: string;
  padding?: string;
  /** The estimated height, used until the text scrolls into view and is rendered. */
  height?: number;
}) {
  return (
    <div
      className={text.className}
      style={{ padding: text.padding, containIntrinsicHeight: text.height && `auto ${text.height}px` }}
      dangerouslySetInnerHTML={{ __html: text.html }}
    />
  );
});

/** The whole book as a column to scroll through. Its HTML must be sanitised. */
export function ReadingColumn({
  column,
  title,
  scrollTop,
  ...design
}: Design & {
  column: ColumnPiece[];
  /** Shown above the text of a book that has neither a title page nor a cover. */
  title: string | null;
  /** The scroll position, kept while another device is shown. */
  scrollTop: RefObject<number>;
}) {
  const { padding, surface, frame, type } = drawingOf(design);
  const element = useRef<HTMLDivElement>(null);
  const heightPerLetter = getHeightPerLetter(design.preset);
  useLayoutEffect(() => {
    if (element.current) element.current.scrollTop = scrollTop.current;
  }, [column]);
  return (
    <div
      ref={element}
      className={styles.column}
      style={{ ...frame, ...type }}
      onScroll={(event) => {
        scrollTop.current = event.currentTarget.scrollTop;
      }}
    >
      <style>{inkColors}</style>
      <div className={classes('prose-preview prose-preview--screen', surface)} style={{ padding }}>
        {title && <h1 className="preview-screen-title">{title}</h1>}
        {column.map(({ key, html, letters }) => (
          <SanitizedHtml key={key} html={html} className={styles.piece} height={letters * heightPerLetter} />
        ))}
      </div>
    </div>
  );
}
