/*
 * Offers the paragraph and six heading levels in a menu whose trigger shows the type at the
 * selection. The type is read from the editor, not stored. Choosing an item runs a command on the
 * selected blocks and closes the menu.
 */
import type { Editor } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import { Heading1, Heading2, Heading3, Heading4, Heading5, Heading6, Pilcrow } from 'lucide-react';
import { useTranslation } from '../../i18n';
import { MenuItem } from '../../ui';
import { ToolbarMenu } from './ToolbarMenu';

const paragraph = { key: 'paragraph', icon: Pilcrow, level: null };
const headings = ([1, 2, 3, 4, 5, 6] as const).map((level) => ({
  key: `heading${level}`,
  icon: [Heading1, Heading2, Heading3, Heading4, Heading5, Heading6][level - 1] ?? Heading1,
  level,
}));

export function BlockTypeSelect({ editor }: { editor: Editor | null }) {
  const t = useTranslation();
  const currentKey = useEditorState({
    editor,
    // In a level 2 heading this gives 'heading2'. Without a match, or without an editor, it is
    // undefined, and `current` falls back to the paragraph.
    selector: (now) => headings.find(({ level }) => now.editor?.isActive('heading', { level }))?.key,
  });
  const current = headings.find(({ key }) => key === currentKey) ?? paragraph;
  const text = (key: string) => t(`editor.toolbar.blockType.${key}`);
  return (
    <ToolbarMenu
      label={text('ariaLabel')}
      hint={text(current.key)}
      icon={current.icon}
      width={170}
      disabled={!editor}
    >
      {(close) =>
        [paragraph, ...headings].map(({ key, icon, level }) => (
          <MenuItem
            key={key}
            icon={icon}
            checked={key === current.key}
            onSelect={() => {
              const change = editor?.chain().focus();
              // `level` is null only for the paragraph. Choosing the heading level that is already
              // set turns the heading back into a paragraph.
              (level ? change?.toggleHeading({ level }) : change?.setParagraph())?.run();
              close();
            }}
          >
            {text(key)}
          </MenuItem>
        ))
      }
    </ToolbarMenu>
  );
}
