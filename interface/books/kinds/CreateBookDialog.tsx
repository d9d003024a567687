/*
 * Collects the title, subtitle, kind and cover of a new book, or only the title of a newsletter,
 * and hands them to `onCreate`, which does the actual creating. The fields are local state of
 * `CreateBook` and end with it. The dialogs for managing kinds and choosing a cover share the
 * state `opened`, so at most one of them is open over the form. Submitting checks the title, locks
 * the text fields while `onCreate` runs, and then either closes the dialog or shows an error.
 */
import { type FormEvent, useId, useRef, useState } from 'react';
import {
  type ManuscriptKind,
  NEWSLETTER_MANUSCRIPT_KIND,
  parseManuscriptKind,
} from '../../../shared/books/manuscriptKinds';
import { useTranslation } from '../../i18n';
import { BookCover } from '../../preview/covers/BookCover';
import { BookCoverMediaDialog } from '../../preview/covers/BookCoverMediaDialog';
import { useOpenWorkspace } from '../../session/openWorkspace';
import { useUnsavedForm } from '../../session/unsavedWork';
import { Button, Chip, Dialog, StatusCallout, TextField, tooltip } from '../../ui';
import { getDefaultSelectableBookManuscriptKind } from './kindStore';
import styles from './kinds.module.css';
import { ManageBookTypesDialog } from './ManageBookTypesDialog';
import { useManuscriptKinds } from './useManuscriptKinds';

/**
 * The title is trimmed and never blank. A blank subtitle is left undefined instead of being passed
 * as an empty string.
 */
interface CreateBookInput {
  title: string;
  subtitle?: string;
  manuscriptKind: ManuscriptKind | null;
  coverImagePath: string | null;
}

interface CreateBookProps {
  defaultTitle?: string;
  /** "New Book" in the project's terminology. */
  termsNewManuscript: string;
  /** Without a project, the cover is chosen from the disk instead of the media library. */
  projectId: string | null;
  /**
   * A newsletter has no fields for subtitle, cover and kind; its kind is fixed when the form is
   * submitted.
   */
  variant?: 'books' | 'newsletter';
  /**
   * If false, there is no "Cancel" and the dialog gets no `onClose`. The `onClose` of the
   * properties is still called after a successful creation.
   */
  allowDismiss?: boolean;
  onClose: () => void;
  /** The dialog closes when this resolves, and keeps its fields when it rejects. */
  onCreate: (input: CreateBookInput) => Promise<void>;
}

/** Creates a book or a newsletter. Each opening starts with a new state. */
export function CreateBookDialog({ open, ...properties }: CreateBookProps & { open: boolean }) {
  return open && <CreateBook {...properties} />;
}

function CreateBook({
  defaultTitle = '',
  termsNewManuscript,
  projectId,
  variant = 'books',
  allowDismiss = true,
  onClose,
  onCreate,
}: CreateBookProps) {
  const t = useTranslation();
  const { databasePath } = useOpenWorkspace();
  const text = (key: string) => t(`pages.manuscripts.createBook.${key}`);
  const [title, setTitle] = useState(defaultTitle);
  const [subtitle, setSubtitle] = useState('');
  // Null until the author picks a kind. Until then the workspace's default applies, even if it
  // changes while the form is open.
  const [chosenKind, setChosenKind] = useState<string | null>(null);
  const [cover, setCover] = useState<string | null>(null);
  const [isCreating, setIsCreating] = useState(false);
  const unsavedForm = useUnsavedForm({
    saving: isCreating,
    // Without "Cancel", typed text doesn't count as unsaved: it would keep the window open until a book is created.
    isUnsaved: () => allowDismiss && (title !== defaultTitle || subtitle !== ''),
  });
  const titleInput = useRef<HTMLInputElement>(null);
  // Stays true after a failed attempt, but the field shows the error only while the title is still
  // blank, so typing removes it.
  const [isTitleMissing, setIsTitleMissing] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const [opened, setOpened] = useState<'types' | 'cover' | null>(null);
  // The kind is worked out on each render instead of correcting `chosenKind`. If 'custom:saga' was
  // chosen and then deleted, `find` returns undefined and the default, such as 'novel', takes its
  // place.
  const kinds = useManuscriptKinds();
  // The chosen kind may have been removed under "Manage types".
  const kind =
    kinds.find(({ id }) => id === chosenKind)?.id ?? getDefaultSelectableBookManuscriptKind(databasePath);
  const isBook = variant === 'books';

  async function chooseCover() {
    // With a project, the media dialog takes over and reports its choice through `setCover`.
    if (projectId) return setOpened('cover');
    // A picker that fails is treated like one that returns no path: the cover chosen before stays.
    const path = await window.lorewick.export.pickCoverImage().catch(() => null);
    if (path) setCover(path);
  }

  async function create(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    setIsTitleMissing(!title.trim());
    // A title of nothing but blanks counts as missing. Returning before `setIsCreating` leaves the
    // fields editable, with the focus where the text is needed.
    if (!title.trim()) return titleInput.current?.focus();
    setIsCreating(true);
    setHasFailed(false);
    try {
      // A title " Ebb " is passed as "Ebb", and a subtitle of two blanks is trimmed to an empty
      // string and becomes undefined. The kind is a plain string up to here and is parsed into a
      // `ManuscriptKind`.
      await onCreate({
        title: title.trim(),
        subtitle: subtitle.trim() || undefined,
        manuscriptKind: isBook ? parseManuscriptKind(kind) : NEWSLETTER_MANUSCRIPT_KIND,
        coverImagePath: cover,
      });
      onClose();
    } catch {
      setHasFailed(true);
    }
    // Reached after success and failure alike, since the `catch` doesn't rethrow. After a failure
    // it unlocks the fields for another attempt.
    setIsCreating(false);
  }

  // The submit button is among the dialog's actions, outside the form element. The shared id
  // connects the two, so that the button and the Enter key both run `create`.
  const form = { id: useId(), onSubmit: create };
  const titleField = (
    <TextField
      ref={titleInput}
      autoFocus
      label={text('bookTitle')}
      error={isTitleMissing && !title.trim() && text('enterTitle')}
      placeholder={text('titlePlaceholder')}
      readOnly={isCreating}
      value={title}
      onChange={setTitle}
      // Selects the proposed title, so that typing replaces it.
      onFocus={({ target }) => title === defaultTitle && target.select()}
    />
  );
  // The cover follows the title while it is typed and shows the "untitled" text as long as it is
  // blank. `ManageBookTypesDialog` gets no `onChanged`, because `kinds` already comes from the
  // hook that follows such changes.
  return (
    <>
      <Dialog
        size="form"
        title={termsNewManuscript}
        line={text('description')}
        form={unsavedForm}
        onClose={allowDismiss ? onClose : undefined}
        actions={
          <>
            {allowDismiss && (
              <Button tone="plain" size="large" disabled={isCreating} onClick={onClose}>
                {t('common.cancel')}
              </Button>
            )}
            <Button tone="accent" size="large" type="submit" form={form.id} busy={isCreating}>
              {text(isCreating ? 'creating' : isBook ? 'create' : 'createNewsletter')}
            </Button>
          </>
        }
      >
        {isBook ? (
          <>
            <div className={styles.book}>
              <BookCover
                size="sm"
                interactive
                title={title.trim() || text('untitled')}
                coverImagePath={cover}
                onChooseCover={chooseCover}
              />
              <form {...form} className={styles.fields}>
                {titleField}
                <TextField
                  label={text('subtitle')}
                  placeholder={text('subtitlePlaceholder')}
                  readOnly={isCreating}
                  value={subtitle}
                  onChange={setSubtitle}
                />
                {cover && (
                  <Button
                    tone="plain"
                    size="small"
                    className={styles.removeCover}
                    onClick={() => setCover(null)}
                  >
                    {text('removeCover')}
                  </Button>
                )}
              </form>
            </div>
            <KindField {...{ kinds, kind }} onChoose={setChosenKind} onManage={() => setOpened('types')} />
          </>
        ) : (
          <form {...form}>{titleField}</form>
        )}
        {hasFailed && (
          <StatusCallout variant="error" compact className={styles.error}>
            {isBook ? text('couldNotCreate') : t('misc.newsletters.createPublicationFailed')}
          </StatusCallout>
        )}
      </Dialog>
      <ManageBookTypesDialog open={opened === 'types'} onClose={() => setOpened(null)} />
      <BookCoverMediaDialog
        projectId={projectId}
        open={opened === 'cover'}
        coverImagePath={cover}
        onClose={() => setOpened(null)}
        onChoose={setCover}
      />
    </>
  );
}

/**
 * Keeps no choice of its own: the chip whose id equals `kind` is pressed. Clicking it again
 * reports the same id, so a choice can be changed but not cleared.
 */
function KindField({
  kinds,
  kind,
  onChoose,
  onManage,
}: {
  kinds: ReturnType<typeof useManuscriptKinds>;
  kind: string;
  onChoose(kind: string): void;
  onManage(): void;
}) {
  const t = useTranslation();
  const label = t('pages.manuscripts.createBook.type');
  return (
    <fieldset className={styles.kinds} aria-label={label}>
      <header>
        {label}
        <Button tone="plain" size="small" onClick={onManage}>
          {t('book.projectPage.manageBookTypes')}
        </Button>
      </header>
      {kinds.map(({ id, label: name, description }) => (
        <span key={id} {...(description && tooltip(description))}>
          <Chip large pressed={id === kind} onClick={() => onChoose(id)}>
            {name}
          </Chip>
        </span>
      ))}
    </fieldset>
  );
}
