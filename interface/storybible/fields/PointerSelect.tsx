import { useRef } from 'react';
import { useTranslation } from '../../i18n';
import { Select, type SelectProps } from '../../ui';

interface PointerSelectProps extends Omit<SelectProps<string>, 'options'> {
  /** The record's id; "" for none. */
  value: string;
  /** The records that can be chosen, in order. */
  offered: readonly { id: string; label: string }[];
  /** The option that selects no record: "None" unless given. */
  noneLabel?: string;
  /** Names the chosen record if it isn't offered. Without this function, only records offered before have a name. */
  nameOf?: (id: string) => string | undefined;
}

/** Selects a record that another one refers to. The chosen record stays visible even if it is no longer offered. */
export function PointerSelect({ offered, noneLabel, nameOf, ...select }: PointerSelectProps) {
  const t = useTranslation();
  const names = useRef(new Map<string, string>());
  for (const { id, label } of offered) names.current.set(id, label);
  const options = [
    { value: '', label: noneLabel ?? t('storyBible.shared.none') },
    ...offered.map(({ id, label }) => ({ value: id, label })),
  ];
  const { value } = select;
  if (!options.some((option) => option.value === value)) {
    const label = nameOf?.(value) ?? names.current.get(value) ?? t('book.quickView.unavailable');
    options.push({ value, label });
  }
  return <Select {...select} options={options} />;
}
