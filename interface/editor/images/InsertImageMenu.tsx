/*
 * Offers a button or a menu item that opens the media library, and inserts the chosen asset into
 * the editor. The dialog is exported separately, so a caller that passes `onOpenPicker` can keep
 * it mounted elsewhere and control `open` itself.
 */
import type { Editor } from '@tiptap/core';
import { ImagePlus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../i18n';
import { IconButton, MenuItem } from '../../ui';
import { insertEditorMediaAsset } from './insertMediaAsset';
import { MediaLibraryPickerDialog } from './MediaLibraryPickerDialog';

interface InsertImageTarget {
  editor: Editor | null;
  projectId?: string | null;
}

export function InsertImageMenu({
  editor,
  projectId,
  variant = 'toolbar',
  onOpenPicker,
}: InsertImageTarget & {
  variant?: 'toolbar' | 'submenu';
  /** Opens an image picker outside this component, which a closing menu would remove. Default: a picker within it. */
  onOpenPicker?: () => void;
}) {
  const t = useTranslation();
  const [isPicking, setIsPicking] = useState(false);
  const label = t('editor.image.insert.ariaLabel');
  // Both are needed: the project for listing the library, the editor for receiving the image.
  const disabled = !editor || !projectId;
  // With `onOpenPicker`, `isPicking` stays false and no dialog is rendered here, so two pickers
  // can't open at once.
  const open = onOpenPicker ?? (() => setIsPicking(true));
  return (
    <>
      {variant === 'toolbar' ? (
        <IconButton
          icon={ImagePlus}
          label={label}
          aria-haspopup="dialog"
          disabled={disabled}
          onClick={open}
        />
      ) : (
        <MenuItem icon={ImagePlus} disabled={disabled} onSelect={open}>
          {label}
        </MenuItem>
      )}
      {!onOpenPicker && (
        <InsertImageDialog {...{ editor, projectId }} open={isPicking} onClose={() => setIsPicking(false)} />
      )}
    </>
  );
}

export function InsertImageDialog({
  editor,
  projectId,
  open,
  onClose,
}: InsertImageTarget & { open: boolean; onClose: () => void }) {
  const t = useTranslation();
  if (!projectId) return null;
  return (
    <MediaLibraryPickerDialog
      projectId={projectId}
      open={open}
      title={t('editor.image.insert.libraryTitle')}
      description={t('editor.image.insert.libraryDescription')}
      onClose={onClose}
      onSelect={(asset) => {
        // The insertion returns false for an asset with an empty file path. The dialog then stays
        // open for another choice.
        if (editor && insertEditorMediaAsset(editor, asset)) onClose();
      }}
    />
  );
}
