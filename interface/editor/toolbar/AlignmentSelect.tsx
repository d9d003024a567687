/*
 * Shows the alignment of the selection in a toolbar menu and lets the author change it. When the
 * editor changes, `readAlignment` reduces the selected blocks to one value or null, which picks
 * the icon, the hint and the checked item. Choosing an item only runs a command: the menu keeps no
 * alignment of its own.
 */
import type { Editor } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import { TextAlignCenter, TextAlignEnd, TextAlignStart } from 'lucide-react';
import { useTranslation } from '../../i18n';
import { MenuItem } from '../../ui';
import { TEXT_ALIGNMENTS, type TextAlignment } from '../schema/textAlign';
import { ToolbarMenu } from './ToolbarMenu';

const ICONS = { left: TextAlignStart, center: TextAlignCenter, right: TextAlignEnd };

/** The alignment of all selected paragraphs and headings, or null if they differ. */
function readAlignment({ state: { doc, selection } }: Editor): TextAlignment | null {
  const found = new Set<TextAlignment>();
  doc.nodesBetween(selection.from, selection.to, ({ attrs }) => {
    // Nodes without this attribute, such as text, are skipped. Null counts as left, so a paragraph
    // that was never aligned agrees with one that was set to left.
    if (attrs.textAlign !== undefined) found.add(attrs.textAlign ?? 'left');
  });
  const [alignment] = found;
  // One left and one centered paragraph make a set of two, so null: no item is checked, and the
  // trigger shows the left icon.
  return found.size === 1 && alignment ? alignment : null;
}

export function AlignmentSelect({ editor }: { editor: Editor | null }) {
  const t = useTranslation();
  const current = useEditorState({ editor, selector: (now) => now.editor && readAlignment(now.editor) });
  const label = t('editor.toolbar.alignment.label');
  return (
    <ToolbarMenu
      label={label}
      hint={current ? t(`editor.toolbar.alignment.${current}`) : label}
      icon={ICONS[current ?? 'left']}
      width={180}
      disabled={!editor}
    >
      {(close) =>
        TEXT_ALIGNMENTS.map((alignment) => (
          <MenuItem
            key={alignment}
            icon={ICONS[alignment]}
            checked={alignment === current}
            onSelect={() => {
              editor?.chain().focus().setTextAlign(alignment).run();
              close();
            }}
          >
            {t(`editor.toolbar.alignment.${alignment}`)}
          </MenuItem>
        ))
      }
    </ToolbarMenu>
  );
}
