/*
 * Asks for a new title in a form and hands the trimmed text to the caller, which does the saving.
 * Blank text is refused with an error, and an unchanged title just closes the dialog. While the
 * caller's promise is pending the field is locked; success closes the dialog and a rejection
 * unlocks it again.
 */
import { Pencil } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import { useTranslation } from '../../i18n';
import { useUnsavedForm } from '../../session/unsavedWork';
import { Button, Dialog, TextField } from '../../ui';
import styles from './dialogs.module.css';

export function RenameDocumentDialog({
  dialogTitle,
  fieldLabel,
  initialValue,
  onClose,
  onSave,
}: {
  dialogTitle: string;
  fieldLabel: string;
  initialValue: string;
  onClose(): void;
  /** Called with a changed title that is not blank. If it rejects, the dialog stays open with that title. */
  onSave(title: string): Promise<void>;
}) {
  const t = useTranslation();
  // The submit button is drawn among the dialog's actions, outside the form element, and this id
  // ties the two together.
  const formId = useId();
  const [title, setTitle] = useState(initialValue);
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState('');
  // Compares the raw text, so an added space counts as unsaved here, although saving trims it
  // away.
  const form = useUnsavedForm({ saving: isSaving, isUnsaved: () => title !== initialValue });
  const leave = () => isSaving || onClose();

  async function save(event: FormEvent) {
    event.preventDefault();
    const wanted = title.trim();
    // A second submit during a running save would send the title twice.
    if (isSaving) return;
    if (!wanted) return setError(t('pages.manuscripts.createBook.enterTitle'));
    // With "Ebb" as the initial value, "Ebb " trims to the same title and nothing is sent.
    if (wanted === initialValue.trim()) return onClose();
    setIsSaving(true);
    setError('');
    try {
      await onSave(wanted);
      onClose();
    } catch {
      setError(t('common.renameFailed'));
      setIsSaving(false);
    }
  }

  return (
    <Dialog
      size="form"
      className={styles.rename}
      title={
        <>
          <Pencil />
          {dialogTitle}
        </>
      }
      form={form}
      onClose={leave}
      actions={
        <>
          <Button tone="plain" size="large" disabled={isSaving} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button tone="accent" size="large" type="submit" form={formId} busy={isSaving}>
            {t(isSaving ? 'common.saving' : 'common.save')}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={save}>
        <TextField
          autoFocus
          readOnly={isSaving}
          label={fieldLabel}
          value={title}
          onChange={setTitle}
          error={error}
        />
      </form>
    </Dialog>
  );
}
