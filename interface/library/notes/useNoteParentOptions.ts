import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';

/** What a note can be attached to, as options for a select: the book, then its chapters. */
export function useNoteParentOptions(
  book: DocumentRecord,
  current: DocumentRecord | null,
  chapters: readonly DocumentRecord[],
): { value: string; label: string }[] {
  const t = useTranslation();
  return [
    { value: book.id, label: t('ai.chapterNotes.thisBook', { title: book.title }) },
    ...chapters.map(({ id, title }) => ({
      value: id,
      label: id === current?.id ? t('ai.chapterNotes.currentChapter', { title }) : title,
    })),
  ];
}
