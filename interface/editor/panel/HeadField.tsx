import { type KeyboardEvent, useState } from 'react';
import { classes, onLeave } from '../../ui';
import type { SaveSession } from '../saving/saveSession';
import styles from './EditorPanel.module.css';
import { useDocumentField } from './useSaveSession';

/** A text field above the text that grows with its content. It is saved while the author types, and on blur. */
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
  // The host names a document without a title. Until blur that name isn't shown: new letters would be added to it.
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
      onBlur={onLeave(() => {
        setIsEmptied(false);
        void saving.saveField(name, value.trim());
      })}
    />
  );
}
