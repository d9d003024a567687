import { MediaLibraryPickerDialog } from '../../editor/images/MediaLibraryPickerDialog';
import { useTranslation } from '../../i18n';

interface BookCoverMediaDialogProps {
  /** Without a project there is no library, and nothing is shown. */
  projectId: string | null;
  open: boolean;
  /** The file of the present cover, to be preselected. */
  coverImagePath?: string | null;
  onClose: () => void;
  /** The dialog closes once this is done, and stays open with its error when it fails. */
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
