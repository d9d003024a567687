import { useEffect, useRef, useState } from 'react';
import { useTranslation } from '../../i18n';
import { choose } from '../../session/navigation/lastChoice';
import { askToDiscard } from '../../session/questions';
import { useUnsavedForm } from '../../session/unsavedWork';
import { useOpener } from '../../ui';
import { useToast } from '../../ui/toasts';

interface EditedText {
  /** When it changes, the field closes. */
  stored: string;
  /** What the field opens with. */
  text: string;
  /** Whoever leaves the field saves it. */
  savesOnBlur?: boolean;
  /** An empty text is not saved. */
  isRequired?: boolean;
  onSave(text: string): Promise<void>;
}

/** A text that is edited in its place. Neither a failure nor leaving the page drops what was typed. */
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
      // Nobody would know what to do with a text that turns out not to be saved once its page is gone.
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
    /** null while nobody edits. */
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
