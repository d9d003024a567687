import { useRef } from 'react';
import { useTranslation } from '../i18n';
import { askToDiscard } from './questions';
import { useUnsavedWork } from './unsavedWork';

/** For a line that is typed within a page and saved by its own button: whoever leaves is asked. Answers its `ref`. */
export function useHeldField(isChanged: boolean, saving: boolean, discard: () => void) {
  const t = useTranslation();
  const field = useRef<HTMLInputElement>(null);
  useUnsavedWork({
    field,
    saving,
    isUnsaved: () => isChanged,
    mayLeave: (resume) => !isChanged || askToDiscard(t('book.projectPage.discardEdit'), discard, resume),
  });
  return field;
}
