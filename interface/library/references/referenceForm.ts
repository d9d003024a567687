import { referencePlainText } from '../../../shared/library/referenceText';
import type { ReferenceEntryRecord, ReferenceListEntry } from '../../../shared/records';

/** What the author edits of an entry. As JSON it tells whether something was changed, so the order is fixed. */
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

/** What a row of the list shows under its title, which is often the beginning of the text itself. */
export function referenceListPreview({
  preview,
  displayTitle,
}: Pick<ReferenceListEntry, 'preview' | 'displayTitle'>): string {
  const text = preview.trim();
  const title = displayTitle.trim();
  return title && text.startsWith(title) ? text.slice(title.length).trim() : text;
}
