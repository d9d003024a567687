import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useToast } from '../../ui/toasts';
import { removeDocument } from './deletion';

/** Deletes a document for a page that lists it. Resolves to false if that failed, after showing a toast. */
export function useDocumentDeletion(page: {
  onDocumentsChanged(documents: DocumentRecord[]): void;
  onDocumentDeleted(id: string): void;
}): (id: string) => Promise<boolean> {
  const t = useTranslation();
  const { showToast } = useToast();
  return async (id) => {
    try {
      page.onDocumentsChanged(await removeDocument(id, window.lorewick.documents));
    } catch {
      showToast(t('common.documentDeleteFailed'), 'error');
      return false;
    }
    page.onDocumentDeleted(id);
    return true;
  };
}
