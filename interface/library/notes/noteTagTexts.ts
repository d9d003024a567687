import type { DocumentRecord } from '../../../shared/records';

type Tagged = Pick<DocumentRecord, 'canonicalTags'>;

/** A note's own tags are stored as one text, separated by commas. */
export const parseNoteTags = (text: string | null | undefined): string[] =>
  (text ?? '')
    .split(',')
    .map((tag) => tag.trim())
    .filter((tag) => tag !== '');

export const formatNoteTags = (tags: readonly string[]): string =>
  tags
    .map((tag) => tag.trim())
    .filter((tag) => tag !== '')
    .join(', ');

/** The names of the workspace's tags that a note carries. */
const canonicalNoteTags = ({ canonicalTags }: Tagged): string[] =>
  (canonicalTags ?? []).map(({ name }) => name);

export const collectNoteTags = (notes: readonly Tagged[]): string[] =>
  [...new Set(notes.flatMap(canonicalNoteTags))].sort((left, right) => left.localeCompare(right));

export function noteMatchesTag(note: Tagged, tag: string | null): boolean {
  if (!tag) return true;
  const wanted = tag.toLowerCase();
  return canonicalNoteTags(note).some((name) => name.toLowerCase() === wanted);
}
