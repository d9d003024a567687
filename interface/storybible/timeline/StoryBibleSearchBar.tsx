import type { Ref } from 'react';
import { useTranslation } from '../../i18n';
import { SearchField } from '../../ui';

export function StoryBibleSearchBar({
  value,
  onChange,
  placeholder,
  ref,
}: {
  value: string;
  onChange(text: string): void;
  /** "Search…" unless given. */
  placeholder?: string;
  /** The input, for a caller that focuses it. */
  ref?: Ref<HTMLInputElement>;
}) {
  const t = useTranslation();
  const label = placeholder ?? t('storyBible.shared.searchDefault');
  return <SearchField ref={ref} label={label} value={value} onChange={onChange} />;
}
