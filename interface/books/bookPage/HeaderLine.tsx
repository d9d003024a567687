import { Pencil } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { classes, goToEnd, IconButton, onLeave } from '../../ui';
import styles from './header.module.css';
import { useEditedText } from './useEditedText';

/** A line of the book's header with inline editing. Enter and blur save it, Escape discards the change. */
export function HeaderLine({
  value,
  isRequired,
  label,
  placeholder,
  className,
  onSave,
  children,
}: {
  /** The stored text. When it changes, the field closes. */
  value: string;
  isRequired?: boolean;
  /** The accessible name of the edit button and the field. */
  label: string;
  placeholder?: string;
  /** Sets the font, which is the same for the text and the field. */
  className?: string;
  onSave(text: string): Promise<void>;
  /** Shown while the field is closed. */
  children: ReactNode;
}) {
  const edit = useEditedText({ stored: value, text: value, savesOnBlur: true, isRequired, onSave });
  const look = classes(styles.line, className);

  if (edit.typed === null)
    return (
      <div className={look}>
        {children}
        <IconButton ref={edit.opener} label={label} icon={Pencil} size="small" onClick={edit.open} />
      </div>
    );

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    if (event.key === 'Enter') void edit.save();
    else edit.close();
  };
  return (
    <div className={look}>
      <textarea
        ref={edit.field}
        // biome-ignore lint/a11y/noAutofocus: the author pressed the pencil to type here
        autoFocus
        rows={1}
        aria-label={label}
        placeholder={placeholder}
        readOnly={edit.isSaving}
        value={edit.typed}
        onChange={({ target }) => edit.type(target.value.replace(/[\r\n]+/g, ' '))}
        onFocus={goToEnd}
        onKeyDown={onKeyDown}
        onBlur={onLeave(edit.save)}
      />
    </div>
  );
}
