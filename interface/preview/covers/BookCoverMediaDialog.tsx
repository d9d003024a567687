import { MediaLibraryPickerDialog } from '../../editor/images/MediaLibraryPickerDialog';
import { useTranslation } from '../../i18n';

interface BookCoverMediaDialogProps {
  /** If null, the dialog isn't shown, because a media library belongs to a project. */
  projectId: string | null;
  open: boolean;
  /** The file of the present cover, to be preselected. */
  coverImagePath?: string | null;
  onClose: () => void;
  /** The dialog closes when this has succeeded. If it fails, the dialog stays open and shows the error. */
  onChoose: (filePath: string) => unknown;
}

export function BookCoverMediaDialog({
  projectId,
  open,
  coverImagePath = null,
  onClose,
  onChoose,
}: BookCoverMediaDialogProps) {
  const t = useTranslation();
  if (!projectId) return null;
  return (
    <MediaLibraryPickerDialog
      projectId={projectId}
      open={open}
      title={t('book.bookCover.pickerTitle')}
      description={t('book.bookCover.pickerDescription')}
      confirmLabel={t('editor.image.insert.useSelected')}
      selectedFilePath={coverImagePath}
      onClose={onClose}
      onSelect={async ({ filePath }) => {
        await onChoose(filePath);
        onClose();
      }}
    />
  );
}
