import type { Editor } from '@tiptap/core';
import { EditorContent } from '@tiptap/react';
import { useLayoutEffect, useRef, useState } from 'react';
import { classes } from '../../ui';
import { RichTextToolbar } from '../toolbar/RichTextToolbar';
import {
  configureField,
  createFieldEditor,
  loadField,
  type RichTextInputFormat,
  readField,
  replaceField,
} from './fieldEditor';
import './richField.css';
import styles from './RichTextField.module.css';
import { useFieldFocus } from './useFieldFocus';

interface RichTextFieldProps {
  value: string;
  inputFormat: RichTextInputFormat;
  /** Names the text for assistive technology. */
  label: string;
  placeholder?: string;
  disabled?: boolean;
  /** `html` is empty if there is only white space. */
  onChange: (html: string) => void;
  /** The author has left the field and its menus. */
  onBlur?: () => void;
  resizable?: boolean;
  /** By default the toolbar is shown only while the field has the focus. */
  toolbarAlwaysVisible?: boolean;
  /** Makes a new `value` an undo step instead of clearing the history. Not for a field that may show another record. */
  undoable?: boolean;
}

/** A form field for formatted text, without images, scene breaks and page breaks. */
export function RichTextField({
  value,
  inputFormat,
  label,
  placeholder = '',
  disabled = false,
  onChange,
  onBlur,
  resizable = false,
  toolbarAlwaysVisible = false,
  undoable = false,
}: RichTextFieldProps) {
  const [editor, setEditor] = useState<Editor | null>(null);
  /** The last value that was loaded from `value` or reported by `onChange`: only another one has to be loaded. */
  const known = useRef({ value: '', inputFormat: 'html' as RichTextInputFormat });
  const report = useRef(onChange);
  report.current = onChange;
  const { isFocused, root } = useFieldFocus(() => onBlur?.());

  useLayoutEffect(() => {
    const created = createFieldEditor(placeholder);
    created.on('update', () => {
      known.current = { value: readField(created), inputFormat: 'html' };
      report.current(known.current.value);
    });
    known.current = { value: '', inputFormat: 'html' };
    setEditor(created);
    return () => created.destroy();
  }, [placeholder]);

  useLayoutEffect(() => {
    if (editor) configureField(editor, label, resizable);
  }, [editor, label, resizable]);

  useLayoutEffect(() => editor?.setEditable(!disabled, false), [editor, disabled]);

  useLayoutEffect(() => {
    const { current } = known;
    if (!editor || (value === current.value && inputFormat === current.inputFormat)) return;
    (undoable ? replaceField : loadField)(editor, value, inputFormat);
    known.current = { value, inputFormat };
  }, [editor, value, inputFormat, undoable]);

  const isToolbarShown = isFocused || toolbarAlwaysVisible;
  return (
    <div {...root} data-focused={isFocused} className={classes(styles.field, disabled && styles.disabled)}>
      <div
        inert={!isToolbarShown || disabled}
        className={classes(styles.bar, isToolbarShown && styles.shown)}
      >
        <RichTextToolbar editor={editor} preset="standard" compact />
      </div>
      <EditorContent key={editor?.instanceId} editor={editor} />
    </div>
  );
}
