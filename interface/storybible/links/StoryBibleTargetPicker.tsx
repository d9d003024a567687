import { Search } from 'lucide-react';
import { useEffect, useId, useRef, useState } from 'react';
import { foldText } from '../../../shared/text/fold';
import { useTranslation } from '../../i18n';
import { reveal, TextField, useEscape, walkResults } from '../../ui';
import styles from './links.module.css';

export interface StoryBibleTargetOption {
  id: string;
  label: string;
  /** Shown under the label, and searched like it. */
  hint?: string;
}

interface StoryBibleTargetPickerProps {
  options: readonly StoryBibleTargetOption[];
  /** The id of the chosen record; "" for none. */
  value: string;
  /** Gets the chosen id, or "" when the author changes the text after choosing. */
  onChange(id: string): void;
  /** "Search and select…" unless given. */
  placeholder?: string;
  disabled?: boolean;
}

/** A combobox: finds one of many records by a part of its name. */
export function StoryBibleTargetPicker({
  options,
  value,
  onChange,
  placeholder,
  disabled,
}: StoryBibleTargetPickerProps) {
  const t = useTranslation();
  const listId = useId();
  const picker = useRef<HTMLDivElement>(null);
  const [isOpen, setOpen] = useState(false);
  const chosen = options.find(({ id }) => id === value);
  const [text, setText] = useState(chosen?.label ?? '');
  const label = placeholder ?? t('storyBible.shared.searchAndSelect');

  useEffect(() => {
    if (chosen) setText(chosen.label);
  }, [chosen?.id, chosen?.label]);

  useEscape(() => setOpen(false), isOpen);
  useEffect(() => {
    if (!isOpen) return;
    const closeOutside = ({ target }: Event) => {
      if (!picker.current?.contains(target as Node)) setOpen(false);
    };
    document.addEventListener('pointerdown', closeOutside);
    document.addEventListener('focusin', closeOutside);
    return () => {
      document.removeEventListener('pointerdown', closeOutside);
      document.removeEventListener('focusin', closeOutside);
    };
  }, [isOpen]);

  const type = (typed: string) => {
    setText(typed);
    setOpen(true);
    // Once the text differs from the chosen label, nothing is chosen any more.
    if (value && typed !== chosen?.label) onChange('');
  };
  const choose = (option: StoryBibleTargetOption) => {
    setText(option.label);
    picker.current?.querySelector('input')?.focus(); // opens the list of results, so it is closed afterwards
    setOpen(false);
    onChange(option.id);
  };

  const wanted = foldText(text.trim());
  const offered = options.filter(({ label, hint = '' }) =>
    [label, hint].some((shown) => foldText(shown).includes(wanted)),
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: handles the keys pressed in the field and its results
    <div
      ref={picker}
      className={styles.picker}
      onKeyDown={(event) => {
        if (event.key === 'ArrowDown') setOpen(true);
        walkResults(event);
      }}
    >
      <TextField
        hideLabel
        label={label}
        placeholder={label}
        icon={Search}
        value={text}
        disabled={disabled}
        autoComplete="off"
        aria-expanded={isOpen}
        aria-controls={listId}
        onChange={type}
        onFocus={(event) => {
          event.target.select();
          setOpen(true);
        }}
      />
      {isOpen && (
        <ul ref={reveal} id={listId} className={styles.options}>
          {offered.map((option) => (
            <li key={option.id}>
              <button type="button" aria-current={option.id === value} onClick={() => choose(option)}>
                {option.label}
                {option.hint && <small>{option.hint}</small>}
              </button>
            </li>
          ))}
          {offered.length === 0 && <li className={styles.none}>{t('storyBible.shared.noMatches')}</li>}
        </ul>
      )}
    </div>
  );
}
