import { useState } from 'react';
import { useTranslation } from '../../i18n';
import { useUnsavedField } from '../../session/useUnsavedField';
import { useOpener } from '../../ui';
import { useToast } from '../../ui/toasts';

interface EditedText {
  /** The stored value. When it changes, the field closes. */
  stored: string;
  /** The text in the field when it opens. */
  text: string;
  /** The field is saved on blur, so a closing window saves it too. After a failed save, the window stays open. */
  savesOnBlur?: boolean;
  /** An empty text is not saved. */
  isRequired?: boolean;
  onSave(text: string): Promise<void>;
}

/** State for inline editing. The typed text survives a failed save, and leaving the page asks before discarding it. */
export function useEditedText({ stored, text, savesOnBlur, isRequired, onSave }: EditedText) {
  const t = useTranslation();
  const { showToast } = useToast();
  const [edited, setEdited] = useState<{ stored: string; text: string; hasFailed?: true } | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const close = () => setEdited(null);
  const typed = edited?.stored === stored ? edited.text : null;
  const isChanged = typed !== null && typed.trim() !== text.trim();
  const opener = useOpener(typed !== null);

  async function save() {
    if (isSaving) return;
    if (typed === null || !isChanged || (isRequired && !typed.trim())) return close();
    setIsSaving(true);
    try {
      await onSave(typed.trim());
      close();
    } catch {
      setEdited((left) => left && { ...left, hasFailed: true });
      showToast(t('common.couldNotSave'), 'error');
    }
    setIsSaving(false);
  }

  const field = useUnsavedField<HTMLTextAreaElement>(
    isChanged,
    isSaving,
    close,
    savesOnBlur && !edited?.hasFailed ? save : undefined,
  );

  return {
    /** null while the field is closed. */
    typed,
    isChanged,
    isSaving,
    field,
    opener,
    type: (next: string) => setEdited({ stored, text: next }),
    open: () => setEdited({ stored, text }),
    close,
    save,
  };
}
