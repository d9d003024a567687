import { referencePlainText } from '../../../shared/library/referenceText';
import type { ReferenceEntryRecord, ReferenceListEntry } from '../../../shared/records';

/** The editable fields of an entry. Changes are detected by comparing JSON, so their order must stay the same. */
export type ReferenceForm = Pick<
  ReferenceEntryRecord,
  | 'content'
  | 'contentFormat'
  | 'title'
  | 'type'
  | 'source'
  | 'attribution'
  | 'context'
  | 'favorite'
  | 'bookIds'
>;

export const emptyReference = (): ReferenceForm => ({
  content: '',
  contentFormat: 'plain',
  title: '',
  type: 'general',
  source: '',
  attribution: '',
  context: '',
  favorite: false,
  bookIds: [],
});

export const formOf = (entry: ReferenceEntryRecord): ReferenceForm => ({
  content: entry.content,
  contentFormat: entry.contentFormat ?? 'plain',
  title: entry.title,
  type: entry.type,
  source: entry.source,
  attribution: entry.attribution,
  context: entry.context,
  favorite: entry.favorite,
  bookIds: entry.bookIds,
});

const LONGEST_CONTENT = 65_536;

export const isTooLong = ({ content }: ReferenceForm): boolean => content.length > LONGEST_CONTENT;

export const isBlank = ({ content, contentFormat }: ReferenceForm): boolean =>
  referencePlainText(content, contentFormat).trim() === '';

/** The preview below an entry's title in the list. It omits the title if the text begins with it. */
export function referenceListPreview({
  preview,
  displayTitle,
}: Pick<ReferenceListEntry, 'preview' | 'displayTitle'>): string {
  const text = preview.trim();
  const title = displayTitle.trim();
  return title && text.startsWith(title) ? text.slice(title.length).trim() : text;
}
