/*
 * Offers the documents of one project as the possible books of a record; the value and its
 * handlers pass through to `BookSelect` unchanged, so the caller holds the choice and decides when
 * to save.
 */
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { BookSelect } from '../fields';

interface StoryBibleBookScopeFieldProps {
  projectId: string;
  documents: readonly DocumentRecord[];
  /** The book's id; "" for a record that all books share. */
  value: string;
  onChange(bookId: string): void;
  onBlur(): void;
}

export function StoryBibleBookScopeField({ projectId, documents, ...select }: StoryBibleBookScopeFieldProps) {
  const t = useTranslation();
  return (
    <BookSelect
      {...select}
      label={t('storyBible.shared.bookScope')}
      documents={documents.filter((document) => document.projectId === projectId)}
    />
  );
}
