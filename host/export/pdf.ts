import { readFile } from 'node:fs/promises';
import { getPreviewPreset, inchToMicrons, type PreviewPreset } from '../../shared/publication/presets';
import { writeFileAtomically } from '../database/atomicFile';
import { fitForPrint, imageFilePath } from '../database/media/images';
import type { Shell } from '../shell';
import { bookImageType, missingImage } from './bookImages';

const A4 = { width: 8.27, height: 11.69 };
const MARGINS = { top: 0.45, right: 0.5, bottom: 0.55, left: 0.5 };
const FOOTER =
  '<div style="width:100%;font-size:8px;text-align:center;color:#666"><span class="pageNumber"></span></div>';

const pageSize = ({ pdfPageSize }: PreviewPreset) =>
  pdfPageSize
    ? {
        width: pdfPageSize.widthMicrons / inchToMicrons(1),
        height: pdfPageSize.heightMicrons / inchToMicrons(1),
      }
    : A4;

/** Prints a page whose images stand under media addresses. */
export async function exportPdf(
  html: string,
  outputPath: string,
  { presetKey }: { presetKey: string },
  printToPdf: Shell['printToPdf'],
): Promise<void> {
  const missing: string[] = [];
  const paper = pageSize(getPreviewPreset(presetKey));
  const pdf = await printToPdf(html, {
    headerTemplate: '<div></div>',
    footerTemplate: FOOTER,
    margins: MARGINS,
    pageSize: paper,
    async media(address) {
      const file = await readFile(imageFilePath(address)).catch(() => null);
      if (!file) {
        missing.push(address);
        return null;
      }
      const body = await fitForPrint(file, paper);
      return { body, type: bookImageType(body, address) };
    },
  });
  // An empty frame in the place of a picture is no finished book.
  for (const address of missing) throw missingImage(address);
  await writeFileAtomically(outputPath, pdf);
}
