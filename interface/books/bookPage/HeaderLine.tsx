import { Pencil } from 'lucide-react';
import { type FocusEvent, type KeyboardEvent, type ReactNode, useState } from 'react';
import { classes, IconButton, useOpener } from '../../ui';
import styles from './header.module.css';

/** For a field that opens with its text: the author goes on where the text ends. */
export const goToEnd = ({ target }: FocusEvent<HTMLTextAreaElement>): void =>
  target.setSelectionRange(target.value.length, target.value.length);

/** One line of the header. The pencil opens it; Enter and leaving it save, Escape doesn't. */
export function HeaderLine({
  value,
  isRequired,
  label,
  placeholder,
  className,
  onSave,
  children,
}: {
  /** As stored. When it changes, the field closes. */
  value: string;
  /** An empty text is not saved. */
  isRequired?: boolean;
  /** Names the pencil and the field. */
  label: string;
  placeholder?: string;
  /** The type that the text and the field share. */
  className?: string;
  onSave(text: string): Promise<void>;
  /** What stands there while nobody edits. */
  children: ReactNode;
}) {
  const [edited, setEdited] = useState<{ value: string; text: string } | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const isOpen = edited?.value === value;
  const opener = useOpener(isOpen);
  const look = classes(styles.line, className);

  if (!isOpen)
    return (
      <div className={look}>
        {children}
        <IconButton
          ref={opener}
          label={label}
          icon={Pencil}
          size="small"
          onClick={() => setEdited({ value, text: value })}
        />
      </div>
    );

  async function save() {
    const text = edited?.text.trim() ?? '';
    if (isSaving) return;
    if (text === value || (isRequired && !text)) return setEdited(null);
    setIsSaving(true);
    try {
      await onSave(text);
      setEdited(null);
    } catch {
      // The field stays open with the text, for another try.
    }
    setIsSaving(false);
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    if (event.key === 'Enter') void save();
    else setEdited(null);
  };
  return (
    <div className={look}>
      <textarea
        // biome-ignore lint/a11y/noAutofocus: the author pressed the pencil to type here
        autoFocus
        rows={1}
        aria-label={label}
        placeholder={placeholder}
        readOnly={isSaving}
        value={edited.text}
        onChange={({ target }) => setEdited({ value, text: target.value.replace(/[\r\n]+/g, ' ') })}
        onFocus={goToEnd}
        onKeyDown={onKeyDown}
        onBlur={() => void save()}
      />
    </div>
  );
}
