import type { ReferenceEntryRecord } from '../records';
import { parseHtmlFragment, readLines } from '../text/htmlFragment';
import { REFERENCE_BLOCKS, sanitizeReferenceHtml } from './referenceHtml';

type Format = ReferenceEntryRecord['contentFormat'];

/** What an entry of the reference library says, without its formatting. */
export const referencePlainText = (content: string, format: Format = 'plain'): string =>
  format === 'plain'
    ? content
    : readLines(parseHtmlFragment(sanitizeReferenceHtml(content, true)), REFERENCE_BLOCKS);

export const referencePreview = (content: string, format: Format = 'plain'): string =>
  referencePlainText(content, format).trim().slice(0, 400);

/** The title, or the first line that says something. */
export function referenceDisplayTitle({
  title,
  content,
  contentFormat,
}: {
  title: string;
  content: string;
  contentFormat?: Format;
}): string {
  const firstLine = () =>
    referencePlainText(content, contentFormat)
      .split(/\r?\n/)
      .map((line) => line.trim())
      .find(Boolean);
  return (title.trim() || firstLine() || '').slice(0, 160);
}

/** Folds a text for searching and sorting: case counts for nothing, nor does the place of a Greek sigma. */
export const normalizeReferenceSearch = (value: string): string =>
  value.normalize('NFC').toLowerCase().replaceAll('ς', 'σ');
