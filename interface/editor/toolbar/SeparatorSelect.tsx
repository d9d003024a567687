/*
 * Inserts a separator line in a style chosen from a menu, which is either a part of the toolbar or
 * a submenu. The items only insert, so none of them is shown as checked.
 */
import type { Editor } from '@tiptap/core';
import { Minus } from 'lucide-react';
import { lineSeparatorStyles } from '../../../shared/text/sceneBreaks';
import { useTranslation } from '../../i18n';
import { MenuItem } from '../../ui';
import { type MenuVariant, ToolbarMenu } from './ToolbarMenu';

/**
 * Maps a style to the last part of its translation key: 'dotted' gives
 * `editor.toolbar.insert.dottedLine`. Each style in `lineSeparatorStyles` needs an entry.
 */
const LABELS = { line: 'line', dotted: 'dottedLine', thick: 'thickLine' };

export function SeparatorSelect({ editor, variant }: { editor: Editor | null; variant?: MenuVariant }) {
  const t = useTranslation();
  return (
    <ToolbarMenu
      variant={variant}
      label={t('editor.toolbar.insert.menu')}
      icon={Minus}
      width={220}
      disabled={!editor}
    >
      {(close) =>
        lineSeparatorStyles.map((style) => (
          <MenuItem
            key={style}
            icon={Minus}
            onSelect={() => {
              editor?.chain().focus().insertSeparator(style).run();
              close();
            }}
          >
            {t(`editor.toolbar.insert.${LABELS[style]}`)}
          </MenuItem>
        ))
      }
    </ToolbarMenu>
  );
}
