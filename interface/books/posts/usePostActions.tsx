/*
 * Provides the actions that posts offer, together with the state needed to draw them. Renaming
 * only stores the chosen post, which makes the dialog appear. Its save and a change of status both
 * wait for an answer and pass the changed documents to the page's callback.
 */
import { useMemo, useState } from 'react';
import type { ArticleStatus } from '../../../shared/books/articleStatus';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useToast } from '../../ui/toasts';
import { saveArticleStatus, saveArticleTitle } from './articleChanges';
import type { PostsPageProperties } from './PostsPage';
import type { PostsText } from './postsView';
import { RenameDocumentDialog } from './RenameDocumentDialog';

export interface PostActions {
  open(documentId: string): void;
  rename(article: DocumentRecord): void;
  remove(documentId: string): void;
  /**
   * Returns nothing to wait for; a failed save is told in a toast.
   */
  changeStatus(article: DocumentRecord, status: ArticleStatus): void;
}

/** The actions for the posts of a page. Render `renameDialog` once per page, not for each post. */
export function usePostActions(
  text: PostsText,
  {
    onSelectDocument,
    onDeleteDocument,
    onDocumentsChanged,
  }: Pick<PostsPageProperties, 'onSelectDocument' | 'onDeleteDocument' | 'onDocumentsChanged'>,
) {
  const t = useTranslation();
  const { showToast } = useToast();
  const [savingStatusId, setSavingStatusId] = useState<string | null>(null);
  // The post whose title is being edited, or null while no dialog is shown.
  const [renamed, setRenamed] = useState<DocumentRecord | null>(null);

  // Memoized, so that a change of one post doesn't render the cards of all others.
  const actions = useMemo<PostActions>(
    () => ({
      open: onSelectDocument,
      rename: setRenamed,
      remove: (id) => void onDeleteDocument(id),
      async changeStatus(article, status) {
        setSavingStatusId(article.id);
        try {
          onDocumentsChanged(await saveArticleStatus(article, status));
        } catch {
          showToast(t('common.couldNotSave'), 'error');
        }
        // Also reached after a failure, because the error ends in the catch above.
        setSavingStatusId(null);
      },
    }),
    [onSelectDocument, onDeleteDocument, onDocumentsChanged, showToast, t],
  );

  // A failed rename isn't caught here: the rejection must reach the dialog, which then shows the
  // error and keeps the typed title.
  const renameDialog = renamed && (
    <RenameDocumentDialog
      dialogTitle={text('renameIssuePrompt')}
      fieldLabel={t('pages.manuscripts.createBook.bookTitle')}
      initialValue={renamed.title}
      onClose={() => setRenamed(null)}
      onSave={async (title) => onDocumentsChanged(await saveArticleTitle(renamed, title))}
    />
  );
  // `savingStatusId` is kept out of `actions`, so that a starting save doesn't replace the
  // memoized object.
  return { actions, savingStatusId, renameDialog };
}
