/*
 * Saves a book's new status or cover through `window.lorewick` and passes the documents from the
 * answer to `onDocumentsChanged`. Choosing a cover takes two steps: a card sets the target book,
 * which makes the dialog appear, and the chosen path is then saved for that book.
 */
import { useState } from 'react';
import type { DocumentRecord, ManuscriptStatus } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { BookCoverMediaDialog } from '../../preview/covers/BookCoverMediaDialog';
import { useToast } from '../../ui/toasts';

/** Changes a book's status or cover from its card. Render `coverDialog` once per page, not in each card. */
export function useBookChanges({
  projectId,
  documents,
  onDocumentsChanged,
}: {
  projectId: string | null;
  documents: DocumentRecord[];
  onDocumentsChanged(documents: DocumentRecord[]): void;
}) {
  // Holds the book's id, not its record, so the dialog finds the current cover in the latest
  // `documents`. Null means that no dialog is rendered.
  const [coverTarget, setCoverTarget] = useState<string | null>(null);
  const t = useTranslation();
  const { showToast } = useToast();
  const { documents: store } = window.lorewick;

  function onStatusChange(manuscriptId: string, manuscriptStatus: ManuscriptStatus): void {
    // The second callback handles only a failed save; an error thrown by `onDocumentsChanged`
    // doesn't show the message about saving.
    store.setManuscriptStatus({ manuscriptId, manuscriptStatus }).then(
      (answer) => onDocumentsChanged(answer.documents),
      () => showToast(t('common.couldNotSave'), 'error'),
    );
  }
  // Shows no message itself: if saving fails, the promise returned to the dialog's `onChoose`
  // rejects.
  async function saveCover(manuscriptId: string, coverImagePath: string): Promise<void> {
    onDocumentsChanged((await store.setManuscriptCover({ manuscriptId, coverImagePath })).documents);
  }

  const coverDialog = coverTarget && (
    <BookCoverMediaDialog
      open
      projectId={projectId}
      coverImagePath={documents.find(({ id }) => id === coverTarget)?.coverImagePath}
      onClose={() => setCoverTarget(null)}
      onChoose={(path) => saveCover(coverTarget, path)}
    />
  );
  return { onStatusChange, onChooseCover: setCoverTarget, coverDialog };
}
