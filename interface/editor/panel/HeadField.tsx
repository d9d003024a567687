import { type KeyboardEvent, useState } from 'react';
import { classes } from '../../ui';
import type { SaveSession } from '../saving/saveSession';
import styles from './EditorPanel.module.css';
import { useDocumentField } from './useSaveSession';

/** One line above the text that grows with its words. It is saved while one types and when it is left. */
export function HeadField({
  saving,
  name,
  label,
  placeholder,
  className,
  onEnter,
}: {
  saving: SaveSession;
  name: 'title' | 'subtitle' | 'sourceUrl';
  label: string;
  placeholder: string;
  className?: string;
  onEnter?: () => void;
}) {
  const value = useDocumentField(saving, name) ?? '';
  // The store gives a nameless document a name. Shown while one types, it would be mixed into what Ctrl+Z brings back.
  const [isEmptied, setIsEmptied] = useState(false);
  const leaveOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    onEnter?.();
  };
  return (
    <textarea
      rows={1}
      aria-label={label}
      placeholder={placeholder}
      className={classes(styles.field, className)}
      value={isEmptied ? '' : value}
      onChange={({ target }) => {
        setIsEmptied(target.value === '');
        saving.setField(name, target.value.replace(/[\r\n]+/g, ' '));
      }}
      onKeyDown={leaveOnEnter}
      onBlur={() => {
        setIsEmptied(false);
        void saving.saveField(name, value.trim());
      }}
    />
  );
}
