/*
 * Gathers the tools that don't fit into a narrow toolbar in one menu with labeled groups. The
 * preset's capabilities and the flags in the offers decide which items appear, and tools with a
 * menu of their own become submenus. The list, quote and break items get `close` as `onDone`, so a
 * choice closes the menu, while the drop cap item leaves it open. The trigger itself shows whether
 * one of the hidden formats is active.
 */
import { useEditorState } from '@tiptap/react';
import { Ellipsis } from 'lucide-react';
import { useTranslation } from '../../i18n';
import { MenuLabel } from '../../ui';
import { InsertImageMenu } from '../images/InsertImageMenu';
import { getActiveColorId } from '../schema/colors';
import { getRichTextCapabilities, type RichTextPreset } from '../schema/createRichTextExtensions';
import { CommandItem } from './CommandButton';
import { CommentControl } from './CommentControl';
import * as commands from './commands';
import { EditorColorMenu } from './EditorColorMenu';
import { EditorToolsMenu } from './EditorToolsMenu';
import type { ToolbarOffers } from './offers';
import { SeparatorSelect } from './SeparatorSelect';
import { ToolbarMenu } from './ToolbarMenu';

/**
 * Used for the items of the first group and for the state of the trigger, so a command added here
 * gets both. It needs an `isActive`, which is called below without a check.
 */
const toggles = [commands.bulletList, commands.numberedList, commands.quote];

interface MoreFormattingMenuProps extends ToolbarOffers {
  preset: RichTextPreset;
  /**
   * Asks the caller to show its image picker. The menu closes just before this call, so the picker
   * can't be a part of it.
   */
  onOpenImagePicker: () => void;
}

/** The "More" menu, with the tools that a narrow toolbar has no room for. */
export function MoreFormattingMenu({ preset, onOpenImagePicker, ...offers }: MoreFormattingMenuProps) {
  const t = useTranslation();
  const { editor, projectId } = offers;
  const { structure, images, manuscriptTools } = getRichTextCapabilities(preset);
  // Marks the trigger if a format from this menu applies at the selection, such as a quote or a
  // text color. Otherwise a closed menu would hide that from the author.
  const hasActive = useEditorState({
    editor,
    selector: ({ editor: now }) =>
      now !== null &&
      ([...toggles, commands.dropCap].some((command) => command.isActive(now)) ||
        Boolean(getActiveColorId(now, 'editorTextColor') || getActiveColorId(now, 'editorHighlightColor'))),
  });
  // `name` completes a translation key: 'Style' gives `editor.toolbar.more.groupStyle`.
  const group = (name: string) => <MenuLabel>{t(`editor.toolbar.more.group${name}`)}</MenuLabel>;
  return (
    <ToolbarMenu
      label={t('editor.toolbar.more.ariaLabel')}
      hint={t('editor.toolbar.more.label')}
      icon={Ellipsis}
      text={t('editor.toolbar.more.label')}
      width={240}
      isActive={hasActive ?? false}
      disabled={!editor}
    >
      {(close) => (
        <>
          {group('Structure')}
          {toggles.map((command) => (
            <CommandItem key={command.label} editor={editor} command={command} onDone={close} />
          ))}
          {(structure || images) && group('Insert')}
          {structure && (
            <>
              <CommandItem editor={editor} command={commands.sceneBreak} onDone={close} />
              <SeparatorSelect editor={editor} variant="submenu" />
              <CommandItem editor={editor} command={commands.pageBreak} onDone={close} />
            </>
          )}
          {images && (
            <InsertImageMenu
              editor={editor}
              projectId={projectId}
              variant="submenu"
              onOpenPicker={() => {
                close();
                onOpenImagePicker();
              }}
            />
          )}
          {group('Style')}
          <EditorColorMenu editor={editor} variant="submenu" />
          {manuscriptTools && offers.dropCapEnabled && (
            <CommandItem editor={editor} command={commands.dropCap} />
          )}
          {manuscriptTools && (
            <>
              {group('Tools')}
              <EditorToolsMenu
                editor={editor}
                rewriteEnabled={offers.rewriteEnabled ?? false}
                onRewriteSelection={offers.onRewriteSelection}
                onAction={close}
                variant="submenu"
              />
              {offers.commentsEnabled && (
                <CommentControl
                  {...offers}
                  variant="submenu"
                  onAddComment={() => {
                    // This handler has to stand after `{...offers}`, because it replaces the
                    // `onAddComment` in there. With the original one, nothing here would close the
                    // menu.
                    offers.onAddComment?.();
                    close();
                  }}
                />
              )}
            </>
          )}
        </>
      )}
    </ToolbarMenu>
  );
}
