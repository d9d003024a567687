import { useMemo } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Select, type SelectProps } from '../../ui';

interface BookSelectProps extends Omit<SelectProps<string>, 'options'> {
  /** The book's id; "" for a record that all books share. */
  value: string;
  documents: readonly DocumentRecord[];
  /** The option for records that all books share: "Workspace-wide" unless given. */
  sharedLabel?: string;
}

/** Returns a function that names a record's book, or says that all books share it or that its book is gone. */
export function useBookNames(
  documents: readonly DocumentRecord[],
): (record: { manuscriptId: string | null }) => string {
  const t = useTranslation();
  return useMemo(() => {
    const titles = new Map(documents.map(({ id, title }) => [id, title]));
    return ({ manuscriptId }) =>
      manuscriptId === null
        ? t('storyBible.shared.workspaceWide')
        : (titles.get(manuscriptId) ?? t('storyBible.shared.unavailableBook'));
  }, [documents, t]);
}

/** Selects the book that a record belongs to. If that was deleted, it is shown as unavailable. */
export function BookSelect({ documents, sharedLabel, ...select }: BookSelectProps) {
  const t = useTranslation();
  const books = documents.filter(({ type }) => type === 'manuscript');
  const options = [
    { value: '', label: sharedLabel ?? t('storyBible.shared.workspaceWide') },
    ...books.map(({ id, title }) => ({ value: id, label: title })),
  ];
  if (!options.some(({ value }) => value === select.value))
    options.push({ value: select.value, label: t('storyBible.shared.unavailableBook') });
  return <Select {...select} options={options} />;
}
