/*
 * Asks for a new image title and hands it to the parent, which closes the dialog once the name is
 * saved. The dialog itself tracks the typed text and whether a save is running or has failed.
 * While one is running, the field is read-only, Cancel is disabled and a second submit is ignored.
 */
import { type FormEvent, useId, useState } from 'react';
import type { MediaAssetRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useUnsavedForm } from '../../session/unsavedWork';
import { Button, Dialog, TextField } from '../../ui';

const LONGEST_TITLE = 200;

/** If `onSave` rejects, the dialog stays open with the typed name. */
export function MediaRenameDialog({
  asset,
  onClose,
  onSave,
}: {
  asset: MediaAssetRecord;
  onClose(): void;
  onSave(title: string): Promise<void>;
}) {
  const t = useTranslation();
  // Save stands among the dialog's actions, outside the form element, and submits the form through
  // this id.
  const formId = useId();
  const [title, setTitle] = useState(asset.title);
  const [isSaving, setIsSaving] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const unsavedForm = useUnsavedForm({ saving: isSaving, isUnsaved: () => title !== asset.title });
  // A title made of spaces becomes empty, which disables Save and stops submit.
  const name = title.trim();

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (!name || isSaving) return;
    setHasFailed(false);
    setIsSaving(true);
    try {
      await onSave(name);
    } catch {
      setHasFailed(true);
    } finally {
      // Runs after a refusal too, so the name can be changed and sent again.
      setIsSaving(false);
    }
  };
  return (
    <Dialog
      title={t('pages.media.rename')}
      closesOutside
      form={unsavedForm}
      onClose={onClose}
      actions={
        <>
          <Button tone="plain" size="large" disabled={isSaving} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button type="submit" form={formId} tone="accent" size="large" busy={isSaving} disabled={!name}>
            {t('common.save')}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={(event) => void submit(event)}>
        <TextField
          label={t('pages.media.imageName')}
          hint={t('pages.media.renameHint')}
          error={hasFailed && t('pages.media.renameFailed')}
          readOnly={isSaving}
          value={title}
          maxLength={LONGEST_TITLE}
          onFocus={({ target }) => !unsavedForm.isUnsaved && target.select()}
          onChange={setTitle}
        />
      </form>
    </Dialog>
  );
}
