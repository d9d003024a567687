import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Select, type SelectProps } from '../../ui';

interface BookSelectProps extends Omit<SelectProps<string>, 'options'> {
  /** The book's id; "" for a record that all books share. */
  value: string;
  documents: readonly DocumentRecord[];
  /** "Workspace-wide" unless given. */
  sharedLabel?: string;
}

/** The book that a record belongs to. A book that was deleted stays visible, so that another can be chosen. */
export function BookSelect({ documents, sharedLabel, ...select }: BookSelectProps) {
  const t = useTranslation();
  const books = documents.filter(({ type }) => type === 'manuscript');
  const options = [
    { value: '', label: sharedLabel ?? t('storyBible.shared.workspaceWide') },
    ...books.map(({ id, title }) => ({ value: id, label: title })),
  ];
  if (!options.some(({ value }) => value === select.value))
    options.push({ value: select.value, label: t('storyBible.locations.hierarchyGuard.bookUnavailable') });
  return <Select {...select} options={options} />;
}
