/*
 * Offers the text clean-up and, where it is enabled, the rewrite of the selected text. The
 * clean-up runs from here and reports its outcome as a toast. A rewrite only begins here:
 * `RewriteItem` captures the selection, and the menu closes itself and the one around it before it
 * hands the capture to the caller.
 */
import type { Editor } from '@tiptap/core';
import { useEditorState } from '@tiptap/react';
import { PenLine, RemoveFormatting, WandSparkles } from 'lucide-react';
import { useTranslation } from '../../i18n';
import { MenuItem } from '../../ui';
import { useToast } from '../../ui/toasts';
import { cleanUpText } from '../document/cleanUpText';
import { type CapturedSelection, readRewriteSelection } from '../document/rewrite';
import { type MenuVariant, ToolbarMenu } from './ToolbarMenu';

interface EditorToolsMenuProps {
  editor: Editor | null;
  rewriteEnabled: boolean;
  onRewriteSelection?: (selection: CapturedSelection) => void;
  /** Called when a rewrite begins, to close the menu that contains this one. */
  onAction?: () => void;
  variant?: MenuVariant;
}

export function EditorToolsMenu({
  editor,
  rewriteEnabled,
  onRewriteSelection,
  onAction,
  variant,
}: EditorToolsMenuProps) {
  const t = useTranslation();
  const { showToast } = useToast();
  return (
    <ToolbarMenu
      variant={variant}
      label={t('editor.toolbar.tools.menu')}
      icon={WandSparkles}
      width={280}
      disabled={!editor}
    >
      {(close) => (
        <>
          <MenuItem
            icon={RemoveFormatting}
            onSelect={() => {
              // The condition does the clean-up itself, and its result picks the toast. The focus
              // returns to the text only if the result is truthy.
              if (editor && cleanUpText(editor)) {
                editor.commands.focus();
                showToast(t('editor.toolbar.tools.cleanedUp'), 'success');
              } else showToast(t('editor.toolbar.tools.noCleanupNeeded'), 'info');
              close();
            }}
          >
            {t('editor.toolbar.tools.cleanUpText')}
          </MenuItem>
          {rewriteEnabled && editor && (
            <RewriteItem
              editor={editor}
              onRewrite={(selection) => {
                // Without a handler, nothing could take the selection, so this ends with a toast
                // and leaves the menu open.
                if (!onRewriteSelection) return showToast(t('ai.assistant.rewriteSelectText'), 'info');
                close();
                onAction?.();
                onRewriteSelection(selection);
              }}
            />
          )}
        </>
      )}
    </ToolbarMenu>
  );
}

/**
 * A component of its own, because it needs an editor that isn't null: the menu renders it only
 * with one, whereas a hook in the menu couldn't be called conditionally.
 */
function RewriteItem({
  editor,
  onRewrite,
}: {
  editor: Editor;
  onRewrite: (selection: CapturedSelection) => void;
}) {
  const t = useTranslation();
  // Follows the editor, so that a click passes on the capture that the item was last rendered
  // with. While there is none, the item is disabled and its detail says why.
  const captured = useEditorState({ editor, selector: (now) => readRewriteSelection(now.editor) });
  return (
    <MenuItem
      icon={PenLine}
      disabled={!captured}
      detail={!captured && t('ai.assistant.rewriteSelectText')}
      onSelect={() => captured && onRewrite(captured)}
    >
      {t('ai.assistant.rewriteInMyStyle')}
    </MenuItem>
  );
}
