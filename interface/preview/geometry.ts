/** Sizes of the preview, where page, type and margins are scaled down alike. In px unless the name has another unit. */
import { getMirroredPrintPadding } from '../../shared/publication/folios';
import type { PreviewPreset } from '../../shared/publication/presets';

const PREVIEW_PRINT_DPI = 96;
/** The frame's width for a page 6 inches wide, and for devices that `SCREEN_FRAME_WIDTHS` doesn't list. */
const PREVIEW_MAX_FRAME_WIDTH = 300;
const PRINT_REFERENCE_WIDTH_PX = 6 * PREVIEW_PRINT_DPI;

const MICRONS_PER_INCH = 25_400;
const POINTS_PER_INCH = 72;
const DEFAULT_PROPORTION = 3 / 2;
const DEFAULT_TYPE_PX = 16;
const SMALLEST_TEXT_AREA = { width: 120, height: 160 };
const FALLBACK_MARGINS = { top: 24, right: 20, bottom: 24, left: 20 };
const SCREEN_FRAME_WIDTHS: Record<string, number> = { iphone: 188, ipad: 248, kindle: 220 };

/** Height divided by width: 1.5 for the CSS ratio "2 / 3". */
export function parsePreviewAspectRatio(text: string | undefined): number {
  const [width, height] = (text ?? '').split('/').map((side) => Number.parseFloat(side));
  return width && height ? height / width : DEFAULT_PROPORTION;
}

function parseCssLength(text: string): { value: number; unit: string } | null {
  const [, value, unit] = /^(-?(?:\d+(?:\.\d*)?|\.\d+))([a-z]+|%)?$/i.exec(text.trim()) ?? [];
  return value ? { value: Number(value), unit: unit ?? 'px' } : null;
}

function toPx(text: string, { perInch, perEm }: { perInch: number; perEm: number }): number {
  const length = parseCssLength(text);
  if (!length) return Number.parseFloat(text) || 0;
  const factors: Record<string, number> = {
    in: perInch,
    pt: perInch / POINTS_PER_INCH,
    em: perEm,
    rem: perEm,
  };
  return length.value * (factors[length.unit.toLowerCase()] ?? 1);
}

const pageLengthToPx = (text: string, dpi = PREVIEW_PRINT_DPI): number =>
  toPx(text, { perInch: dpi, perEm: DEFAULT_TYPE_PX });

const typeLengthToPx = (text: string, basePx = DEFAULT_TYPE_PX): number =>
  toPx(text, { perInch: PREVIEW_PRINT_DPI, perEm: basePx });

function getPreviewPageDimensionsPx(preset: PreviewPreset): { width: number; height: number } {
  if (preset.pdfPageSize) {
    const toPixels = (microns: number) => (microns / MICRONS_PER_INCH) * PREVIEW_PRINT_DPI;
    const { widthMicrons, heightMicrons } = preset.pdfPageSize;
    return { width: toPixels(widthMicrons), height: toPixels(heightMicrons) };
  }
  const width = pageLengthToPx(preset.maxWidth || preset.width);
  return { width, height: width * parsePreviewAspectRatio(preset.previewAspectRatio) };
}

export function getPreviewFrameWidth(preset: PreviewPreset): number {
  if (preset.pageMode !== 'paginated') return SCREEN_FRAME_WIDTHS[preset.key] ?? PREVIEW_MAX_FRAME_WIDTH;
  const { width } = getPreviewPageDimensionsPx(preset);
  return Math.round((PREVIEW_MAX_FRAME_WIDTH * width) / PRINT_REFERENCE_WIDTH_PX);
}

function getPreviewScale(preset: PreviewPreset, frameWidth = getPreviewFrameWidth(preset)): number {
  if (preset.pageMode === 'paginated') return frameWidth / getPreviewPageDimensionsPx(preset).width;
  const column = parseCssLength(preset.maxWidth) ?? parseCssLength(preset.width);
  return frameWidth / (column?.value ?? PREVIEW_MAX_FRAME_WIDTH);
}

function scaleCssLength(text: string, scale: number): string {
  const length = parseCssLength(text);
  return length ? `${Math.round(length.value * scale * 100) / 100}${length.unit}` : text;
}

const scalePadding = (text: string, scale: number): string =>
  text
    .trim()
    .split(/\s+/)
    .map((length) => scaleCssLength(length, scale))
    .join(' ');

interface PreviewTypography {
  fontFamily: string;
  fontSize: string;
  lineHeight: string;
  padding: string;
}

export function getScaledPreviewTypography(
  preset: PreviewPreset,
  frameWidth = getPreviewFrameWidth(preset),
  fontFamily = preset.fontFamily,
): PreviewTypography {
  const scale = getPreviewScale(preset, frameWidth);
  return {
    fontFamily,
    fontSize: scaleCssLength(preset.fontSize, scale),
    lineHeight: preset.lineHeight,
    padding: scalePadding(preset.padding, scale),
  };
}

export function parsePadding(text: string, baseFontPx = DEFAULT_TYPE_PX) {
  const lengths = text.trim().split(/\s+/);
  if (lengths.length > 4 || lengths.length === 3) return FALLBACK_MARGINS;
  const [top = 0, right = top, bottom = top, left = right] = lengths.map((length) =>
    typeLengthToPx(length, baseFontPx),
  );
  return { top, right, bottom, left };
}

/** The text area of a page, without regard to the wider inner margin (gutter) of printed pages. */
export function getContentBox(preset: PreviewPreset, frameWidth = getPreviewFrameWidth(preset)) {
  const typography = getScaledPreviewTypography(preset, frameWidth);
  const page = getPreviewPageDimensionsPx(preset);
  const frameHeight = (frameWidth * page.height) / page.width;
  return { ...textArea(typography, typography.padding, frameWidth, frameHeight), frameHeight };
}

/** The text area of a printed page as drawn, with its gutter. Left and right pages have the same size. */
export function getDrawnTextArea(preset: PreviewPreset) {
  const typography = getScaledPreviewTypography(preset);
  const { width, height } = getPreviewFrameMetrics(preset);
  return textArea(typography, getMirroredPrintPadding(typography.padding, 'recto'), width, height);
}

function textArea({ fontSize }: PreviewTypography, padding: string, width: number, height: number) {
  const margins = parsePadding(padding, typeLengthToPx(fontSize));
  return {
    width: Math.max(SMALLEST_TEXT_AREA.width, width - margins.left - margins.right),
    height: Math.max(SMALLEST_TEXT_AREA.height, height - margins.top - margins.bottom),
  };
}

export function getPreviewFrameMetrics(preset: PreviewPreset): { width: number; height: number } {
  const width = getPreviewFrameWidth(preset);
  return { width, height: getContentBox(preset, width).frameHeight };
}

/** A letter is about half as wide as high. */
const LETTER_PROPORTION = 0.45;

/** The approximate height of a reading column per letter, to estimate how high text is before it is rendered. */
export function getHeightPerLetter(preset: PreviewPreset): number {
  const { fontSize, lineHeight } = getScaledPreviewTypography(preset);
  const typePx = typeLengthToPx(fontSize);
  const lettersInLine = getPreviewFrameWidth(preset) / (typePx * LETTER_PROPORTION);
  return (typePx * Number(lineHeight)) / lettersInLine;
}
