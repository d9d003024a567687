/** A device or paper size for previews and exports. The first of the `previewPresets` is the default. */
export interface PreviewPreset {
  key: string;
  label: string;
  shortLabel: string;
  description: string;
  width: string;
  maxWidth: string;
  fontFamily: string;
  fontSize: string;
  lineHeight: string;
  /** Page margins in print, column padding on a screen. */
  padding: string;
  pageMode: 'paginated' | 'scroll';
  exportCategory: 'print' | 'screen';
  previewAspectRatio: string;
  previewBackground: string;
  pdfPageSize?: { widthMicrons: number; heightMicrons: number };
}

export const inchToMicrons = (inches: number): number => Math.round(inches * 25_400);

const PRINT_FONT = 'Georgia, "Times New Roman", serif';
const inPrint = { width: '100%', pageMode: 'paginated', exportCategory: 'print' } as const;
const onScreen = { pageMode: 'scroll', exportCategory: 'screen' } as const;

export const previewPresets: readonly [PreviewPreset, ...PreviewPreset[]] = [
  {
    ...inPrint,
    key: 'print-6x9',
    label: 'Print (6×9")',
    shortLabel: '6×9"',
    description: 'Trade paperback trim size',
    maxWidth: '432px',
    fontFamily: PRINT_FONT,
    fontSize: '10.5pt',
    lineHeight: '1.5',
    padding: '0.55in 0.5in',
    previewAspectRatio: '2 / 3',
    previewBackground: '#ffffff',
    pdfPageSize: { widthMicrons: inchToMicrons(6), heightMicrons: inchToMicrons(9) },
  },
  {
    ...inPrint,
    key: 'print-5x8',
    label: 'Print (5×8")',
    shortLabel: '5×8"',
    description: 'Compact trade paperback',
    maxWidth: '360px',
    fontFamily: PRINT_FONT,
    fontSize: '10pt',
    lineHeight: '1.48',
    padding: '0.5in 0.45in',
    previewAspectRatio: '5 / 8',
    previewBackground: '#ffffff',
    pdfPageSize: { widthMicrons: inchToMicrons(5), heightMicrons: inchToMicrons(8) },
  },
  {
    ...inPrint,
    key: 'print-a5',
    label: 'Print (A5)',
    shortLabel: 'A5',
    description: 'International paperback size',
    maxWidth: '420px',
    fontFamily: PRINT_FONT,
    fontSize: '10.5pt',
    lineHeight: '1.5',
    padding: '0.52in 0.48in',
    previewAspectRatio: '148 / 210',
    previewBackground: '#ffffff',
    pdfPageSize: { widthMicrons: 148_000, heightMicrons: 210_000 },
  },
  {
    ...onScreen,
    key: 'iphone',
    label: 'iPhone',
    shortLabel: 'iPhone',
    description: 'Mobile reading column',
    width: '390px',
    maxWidth: '390px',
    fontFamily: '-apple-system, BlinkMacSystemFont, "Segoe UI", sans-serif',
    fontSize: '16px',
    lineHeight: '1.55',
    padding: '44px 18px 28px',
    previewAspectRatio: '9 / 19.5',
    previewBackground: '#ffffff',
  },
  {
    ...onScreen,
    key: 'ipad',
    label: 'iPad',
    shortLabel: 'iPad',
    description: 'Tablet reading layout',
    width: '768px',
    maxWidth: '768px',
    fontFamily: 'Georgia, "Iowan Old Style", serif',
    fontSize: '17px',
    lineHeight: '1.6',
    padding: '36px 32px',
    previewAspectRatio: '3 / 4',
    previewBackground: '#ffffff',
  },
  {
    ...onScreen,
    key: 'kindle',
    label: 'Kindle',
    shortLabel: 'Kindle',
    description: 'E-ink style e-reader',
    width: '100%',
    maxWidth: '600px',
    fontFamily: '"Bookerly", Georgia, serif',
    fontSize: '15px',
    lineHeight: '1.65',
    padding: '28px 22px 24px',
    previewAspectRatio: '3 / 4',
    previewBackground: '#f4f1ea',
  },
];

export const getPreviewPreset = (key?: string | null): PreviewPreset =>
  previewPresets.find((preset) => preset.key === key) ?? previewPresets[0];
