/*
 * Sets the text color and the background color of the selection from one menu. `EditorColorMenu`
 * reads both active colors from the editor and passes each to its own `ColorRows`, which reports a
 * choice as a color id or null. The menu turns the choice into an editor command and closes.
 */
import type { Editor } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import { Palette } from 'lucide-react';
import { type EditorColorId, editorColorOptions } from '../../../shared/text/editorColors';
import { useTranslation } from '../../i18n';
import { MenuItem, MenuLabel, MenuSeparator, tooltip } from '../../ui';
import { getActiveColorId } from '../schema/colors';
import styles from './EditorColorMenu.module.css';
import { type MenuVariant, ToolbarMenu } from './ToolbarMenu';

export function EditorColorMenu({ editor, variant }: { editor: Editor | null; variant?: MenuVariant }) {
  const t = useTranslation();
  const active = useEditorState({
    editor,
    // This builds a new object each time, but `useEditorState` compares the content by default, so
    // typing causes no render here as long as both ids stay the same.
    selector: (now) => ({
      text: getActiveColorId(now.editor, 'editorTextColor'),
      ground: getActiveColorId(now.editor, 'editorHighlightColor'),
    }),
  });
  return (
    <ToolbarMenu
      variant={variant}
      label={t('editor.toolbar.colors.menu')}
      icon={Palette}
      width={220}
      isActive={Boolean(active?.text || active?.ground)}
      disabled={!editor}
    >
      {(close) => (
        <>
          <ColorRows
            title={t('editor.toolbar.colors.textColor')}
            clearLabel={t('editor.toolbar.colors.clearText')}
            active={active?.text ?? null}
            onChoose={(colorId) => {
              // Null arrives here from the clear item or from a click on the active swatch. The
              // focus goes back to the text in the same chain.
              editor?.chain().focus().setEditorTextColor(colorId).run();
              close();
            }}
          />
          <MenuSeparator />
          <ColorRows
            title={t('editor.toolbar.colors.backgroundColor')}
            clearLabel={t('editor.toolbar.colors.clearBackground')}
            active={active?.ground ?? null}
            onChoose={(colorId) => {
              editor?.chain().focus().setEditorHighlightColor(colorId).run();
              close();
            }}
          />
        </>
      )}
    </ToolbarMenu>
  );
}

/**
 * A palette with its clear item. It holds no state, so both colors can share it: `active` comes
 * in, and choices go out through `onChoose`. A click on the active swatch gives null, a click on
 * another one gives that id.
 */
function ColorRows({
  title,
  clearLabel,
  active,
  onChoose,
}: {
  title: string;
  clearLabel: string;
  /**
   * Null leaves the swatches unchecked and disables the clear item.
   */
  active: EditorColorId | null;
  onChoose: (colorId: EditorColorId | null) => void;
}) {
  const t = useTranslation();
  return (
    <>
      <MenuLabel>{title}</MenuLabel>
      <div className={styles.swatches}>
        {editorColorOptions.map(({ id, swatch }) => {
          const label = t(`labels.noteColors.${id}`);
          return (
            <button
              key={id}
              type="button"
              role="menuitemradio"
              aria-label={label}
              aria-checked={id === active}
              {...tooltip(label)}
              style={{ background: swatch }}
              onClick={() => onChoose(id === active ? null : id)}
            />
          );
        })}
      </div>
      <MenuItem disabled={!active} onSelect={() => onChoose(null)}>
        {clearLabel}
      </MenuItem>
    </>
  );
}
