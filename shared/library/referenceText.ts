import type { ReferenceEntryRecord } from '../records';
import { parseHtmlFragment, readLines } from '../text/htmlFragment';
import { REFERENCE_BLOCKS, sanitizeReferenceHtml } from './referenceHtml';

type Format = ReferenceEntryRecord['contentFormat'];

/** The plain text of an entry in the reference library. */
export const referencePlainText = (content: string, format: Format = 'plain'): string =>
  format === 'plain'
    ? content
    : readLines(parseHtmlFragment(sanitizeReferenceHtml(content, true)), REFERENCE_BLOCKS);

export const referencePreview = (content: string, format: Format = 'plain'): string =>
  referencePlainText(content, format).trim().slice(0, 400);

/** An entry's title, or else the first line of its text that isn't blank. */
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

/** Normalizes a text for searching and sorting: case doesn't matter, nor does the Greek final sigma. */
export const normalizeReferenceSearch = (value: string): string =>
  value.normalize('NFC').toLowerCase().replaceAll('ς', 'σ');
