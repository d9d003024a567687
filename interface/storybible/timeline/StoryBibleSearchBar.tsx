import { Search } from 'lucide-react';
import type { Ref } from 'react';
import { useTranslation } from '../../i18n';
import { TextField } from '../../ui';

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
  /** The field, for a caller that leads to it. */
  ref?: Ref<HTMLInputElement>;
}) {
  const t = useTranslation();
  const label = placeholder ?? t('storyBible.shared.searchDefault');
  return (
    <TextField
      ref={ref}
      hideLabel
      type="search"
      icon={Search}
      label={label}
      placeholder={label}
      value={value}
      onChange={onChange}
    />
  );
}
