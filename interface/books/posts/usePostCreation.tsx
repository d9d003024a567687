/*
 * Builds the create buttons of a page and the dialogs behind them, for posts and series or for
 * issues and newsletters. One state tells which dialog is open, so the two are never shown
 * together. An issue needs a newsletter to go to, which is found from the existing ones, the
 * current filter or a question to the author.
 */
import { Folders, Plus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../i18n';
import { Button } from '../../ui';
import { useToast } from '../../ui/toasts';
import { CreateBookDialog } from '../kinds/CreateBookDialog';
import { ChoosePublicationDialog } from './ChoosePublicationDialog';
import type { PostsPageProperties } from './PostsPage';
import { ALL_PUBLICATIONS } from './postsChoices';
import type { PostsText } from './postsView';
import type { PostsList } from './usePostsList';

/** The buttons and dialogs that create posts, series, newsletters and their issues. */
export function usePostCreation(
  text: PostsText,
  { publications, choices: { publication } }: PostsList,
  page: PostsPageProperties,
) {
  const { variant, terms, projectId, onCreateIssue, onCreateManuscript } = page;
  const t = useTranslation();
  const { showToast } = useToast();
  const isBlog = variant === 'blog';
  const [opened, setOpened] = useState<'new newsletter' | 'choose newsletter' | null>(null);
  /** New issues are created in a newsletter, so the author has to create one first. */
  const needsNewsletter = !isBlog && publications.length === 0;

  // With "Tides" alone, the issue goes there whatever the filter says. With "Tides" and "Ropes",
  // the filter decides, and only when it shows all newsletters is the author asked.
  function createIssue() {
    const [first, ...others] = publications;
    if (!first) return setOpened('new newsletter');
    if (others.length > 0 && publication === ALL_PUBLICATIONS) return setOpened('choose newsletter');
    void onCreateIssue?.(others.length > 0 ? publication : first.id);
  }
  // The button drops this promise, so a failure has to be caught here to reach the author.
  const createSeries = () =>
    onCreateManuscript().catch(() => showToast(t('pages.manuscripts.createBook.couldNotCreate'), 'error'));
  // The given tone marks the next sensible step: it moves to the button for a new newsletter as
  // long as there is none, while the button for issues is disabled.
  const createButtons = (tone: 'accent' | 'ghost') => (
    <>
      {page.showSeries && (
        <Button
          tone={needsNewsletter ? tone : 'ghost'}
          icon={isBlog ? Folders : Plus}
          disabled={!projectId}
          onClick={() => void (isBlog ? createSeries() : setOpened('new newsletter'))}
        >
          {isBlog ? text('newSeries') : terms.newManuscript}
        </Button>
      )}
      <Button
        tone={needsNewsletter ? 'ghost' : tone}
        icon={Plus}
        disabled={!projectId || needsNewsletter}
        onClick={() => void (isBlog ? page.onCreateArticle() : createIssue())}
      >
        {text(isBlog ? 'newPost' : 'newIssue')}
      </Button>
    </>
  );
  // The default title is numbered by the newsletters that exist, so with two of them it ends in 3.
  const creationDialog = (
    <>
      {opened === 'choose newsletter' && (
        <ChoosePublicationDialog
          publications={publications}
          onClose={() => setOpened(null)}
          onChoose={(id) => {
            // Closes the dialog first, so it doesn't stay open while the issue is being created.
            setOpened(null);
            void onCreateIssue?.(id);
          }}
        />
      )}
      <CreateBookDialog
        open={opened === 'new newsletter'}
        variant="newsletter"
        projectId={projectId}
        defaultTitle={`${terms.manuscript} ${publications.length + 1}`}
        termsNewManuscript={terms.newManuscript}
        onClose={() => setOpened(null)}
        onCreate={onCreateManuscript}
      />
    </>
  );
  return { needsNewsletter, createIssue, createButtons, creationDialog };
}
