import { useEffect, useRef, useState } from 'react';
import { useTranslation } from '../../i18n';
import { choose } from '../../session/navigation/lastChoice';
import { askToDiscard } from '../../session/questions';
import { useUnsavedForm } from '../../session/unsavedWork';
import { useOpener } from '../../ui';
import { useToast } from '../../ui/toasts';

interface EditedText {
  /** The stored value. When it changes, the field closes. */
  stored: string;
  /** The text in the field when it opens. */
  text: string;
  /** The field is saved on blur, so a closing window saves it too. */
  savesOnBlur?: boolean;
  /** An empty text is not saved. */
  isRequired?: boolean;
  onSave(text: string): Promise<void>;
}

/** State for inline editing. The typed text survives a failed save, and is never discarded without asking. */
export function useEditedText({ stored, text, savesOnBlur, isRequired, onSave }: EditedText) {
  const t = useTranslation();
  const { showToast } = useToast();
  const [edited, setEdited] = useState<{ stored: string; text: string; hasFailed?: true } | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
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

  const resumeAfterSave = useRef<(() => void) | null>(null);
  useUnsavedForm({
    field,
    saving: isSaving,
    saveAtEnd: savesOnBlur && !edited?.hasFailed ? save : undefined,
    isUnsaved: () => isChanged,
    mayLeave(resume) {
      if (!isChanged) return true;
      if (!isSaving) return askToDiscard(t('book.projectPage.discardEdit'), close, resume);
      // Leaves the page only after a successful save: elsewhere, the author couldn't correct or retry a failed one.
      const choice = choose();
      resumeAfterSave.current = () => choice.isLast() && resume();
      return false;
    },
  });
  useEffect(() => {
    if (isSaving) return;
    if (!isChanged) resumeAfterSave.current?.();
    resumeAfterSave.current = null;
  }, [isSaving, isChanged]);

  return {
    /** null while the field is closed. */
    typed,
    isSaving,
    field,
    opener,
    type: (next: string) => setEdited({ stored, text: next }),
    open: () => setEdited({ stored, text }),
    close,
    save,
  };
}
