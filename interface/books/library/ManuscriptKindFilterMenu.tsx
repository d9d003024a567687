/*
 * Draws the menu that limits the library to one kind of book. The page owns the choice: `value`
 * comes in, and a selected id goes out through `onChange`.
 */
import { ChevronDown } from 'lucide-react';
import { useTranslation } from '../../i18n';
import { Button, Menu, MenuItem } from '../../ui';
import type { ManuscriptKindOption } from '../kinds/kindStore';
import { ALL_KINDS } from './bookStats';
import styles from './ManuscriptsPage.module.css';

export function ManuscriptKindFilterMenu({
  value,
  options,
  onChange,
}: {
  value: string;
  options: readonly ManuscriptKindOption[];
  onChange(id: string): void;
}) {
  const t = useTranslation();
  const name = t('pages.manuscripts.createBook.type');
  // A value that isn't among the options shows the first one, which the page makes "All". With no
  // options at all, the translated "All" stands in.
  const current = options.find(({ id }) => id === value) ?? options[0];
  return (
    <Menu
      label={name}
      width={280}
      trigger={
        <Button endIcon={ChevronDown} className={value === ALL_KINDS ? undefined : styles.filtered}>
          {name}: {current?.label ?? t('pages.manuscripts.all')}
        </Button>
      }
    >
      {options.map(({ id, label, description }) => (
        <MenuItem key={id} checked={id === value} detail={description} onSelect={() => onChange(id)}>
          {label}
        </MenuItem>
      ))}
    </Menu>
  );
}
