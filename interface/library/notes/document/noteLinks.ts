/*
 * Builds the choices for a note's parent from the flat list of documents. Each group is filtered,
 * labelled and sorted by itself, and the groups are then joined in the order of `GROUPS`.
 */
import { documentIndex, resolveManuscriptId } from '../../../../shared/books/documentBooks';
import type { DocumentRecord, Terminology } from '../../../../shared/records';

const GROUPS = ['manuscript', 'chapter', 'article'] as const;

/** A document that a note can be attached to. */
interface NoteLinkTarget {
  id: string;
  label: string;
  group: (typeof GROUPS)[number];
  groupLabel: string;
}

/** Books, then chapters, then posts, each group by name. */
export function getNoteLinkTargets(
  documents: readonly DocumentRecord[],
  terms: Pick<Terminology, 'manuscripts' | 'chapters'>,
): NoteLinkTarget[] {
  const groupLabels = { manuscript: terms.manuscripts, chapter: terms.chapters, article: 'Posts' };
  // Sorting comes after labelling, so chapters are ordered by the text that is shown: "Saltmarrow
  // · Ebb" sorts under S, next to the other chapters of its book.
  return GROUPS.flatMap((group) =>
    documents
      .filter(({ type }) => type === group)
      .map((document) => ({
        id: document.id,
        label: group === 'chapter' ? withBook(document, documents) : document.title,
        group,
        groupLabel: groupLabels[group],
      }))
      .sort((left, right) => left.label.localeCompare(right.label)),
  );
}

/**
 * A chapter whose book can't be found keeps its plain title.
 */
function withBook(chapter: DocumentRecord, documents: readonly DocumentRecord[]): string {
  const book = documentIndex(documents)(resolveManuscriptId(chapter, documents) ?? '');
  return book ? `${book.title} · ${chapter.title}` : chapter.title;
}
