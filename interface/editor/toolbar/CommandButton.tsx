/*
 * Renders an `EditorCommand` as a toolbar button or as a menu item, so that both take the icon,
 * label, state and action from one place. Both stay disabled without an editor.
 */
import type { Editor } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import { useTranslation } from '../../i18n';
import { IconButton, MenuItem } from '../../ui';
import type { EditorCommand } from './commands';

export interface CommandProps {
  editor: Editor | null;
  command: EditorCommand;
}

/**
 * Undefined, not false, if the command has no `isActive`: that keeps a plain action apart from a
 * toggle that is off.
 */
export const useIsActive = ({ editor, command }: CommandProps): boolean | undefined =>
  useEditorState({ editor, selector: (now) => now.editor && command.isActive?.(now.editor) }) ?? undefined;

export function CommandButton({ editor, command, disabled }: CommandProps & { disabled?: boolean }) {
  const t = useTranslation();
  return (
    <IconButton
      icon={command.icon}
      label={t(command.label)}
      pressed={useIsActive({ editor, command })}
      disabled={!editor || disabled}
      onClick={() => editor && command.run(editor)}
    />
  );
}

export function CommandItem({ editor, command, onDone }: CommandProps & { onDone?: () => void }) {
  const t = useTranslation();
  return (
    <MenuItem
      icon={command.icon}
      pressed={useIsActive({ editor, command })}
      disabled={!editor}
      onSelect={() => {
        if (editor) command.run(editor);
        // Comes after the command. Without `onDone`, nothing here asks the menu to close.
        onDone?.();
      }}
    >
      {t(command.label)}
    </MenuItem>
  );
}
