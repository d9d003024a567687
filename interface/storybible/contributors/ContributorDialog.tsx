/*
 * Shows the form for adding or editing a contributor, and asks before deleting one.
 * `ContributorDialog` gets a single draft from `useContributorDraft` and passes it to the parts
 * for identity, books and online profiles. Those parts keep no state of their own: they read
 * `form` and report each change through `update`. Saving and deleting also go through the draft,
 * whose `isBusy` locks the inputs and buttons meanwhile.
 */
import { BookOpen, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { CONTRIBUTOR_ROLES, type DocumentRecord, type MediaAssetRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, Checkbox, Dialog, onEnter, Select, StatusCallout, TextArea, TextField } from '../../ui';
import { StoryBibleCollapsibleSection, StoryBiblePortraitPicker } from '../fields';
import { contributorRoleLabelKey, ENTITY_KINDS, SOCIAL_KEYS } from './contributors';
import styles from './contributors.module.css';
import {
  type ContributorDraft,
  type ContributorDraftSource,
  useContributorDraft,
} from './useContributorDraft';

/**
 * The author, project and books come from `ContributorDraftSource`, as the draft needs them too.
 * Whether there is an `author` decides between editing and adding, and only an existing one can be
 * deleted.
 */
interface ContributorDialogProps extends ContributorDraftSource {
  mediaAssets: readonly MediaAssetRecord[];
  onClose(): void;
}

export function ContributorDialog(dialog: ContributorDialogProps) {
  const { author, projectId, books, mediaAssets, onClose } = dialog;
  const t = useTranslation();
  const text = (key: string) => t(`authors.${key}`);
  // Gets the whole props object, so a property added to the draft's source reaches the hook
  // without a change here.
  const draft = useContributorDraft(dialog);
  const { form, update, isBusy, message } = draft;
  // Deleting takes two steps. The button among the actions only sets this flag, which hides that
  // button and shows the warning with the number of credits; `draft.remove` is called from the
  // warning alone. Its cancel button has the focus, so pressing Enter right away doesn't delete.
  const [isDeleting, setDeleting] = useState(false);
  // While the draft is busy, `onClose` is withheld and the fieldset disables every input inside
  // it, so the form can't change during a save. `isBusy` covers deleting as well: the save button
  // therefore says "saving" only if the deletion warning isn't open.
  return (
    <Dialog
      title={text(author ? 'editTitle' : 'addTitle')}
      line={text('dialogDescription')}
      size="form"
      closesOutside
      form={draft.formState}
      onClose={isBusy ? undefined : onClose}
      actions={
        <>
          {author && !isDeleting && (
            <Button
              tone="danger"
              size="large"
              icon={Trash2}
              disabled={isBusy}
              onClick={() => setDeleting(true)}
              className={styles.delete}
            >
              {text('deleteContributor')}
            </Button>
          )}
          <Button tone="plain" size="large" disabled={isBusy} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button tone="accent" size="large" disabled={isBusy} onClick={draft.save}>
            {t(isBusy && !isDeleting ? 'common.saving' : 'common.save')}
          </Button>
        </>
      }
    >
      <fieldset disabled={isBusy} className={styles.form}>
        <Identity {...{ draft, projectId, mediaAssets }} />
        <TextArea rows={4} label={text('bio')} value={form.bio} onChange={(bio) => update({ bio })} />
        <TextField
          type="url"
          label={text('website')}
          value={form.website}
          onChange={(website) => update({ website })}
        />
        <CreditedBooks {...{ draft, books }} />
        <OnlineProfiles draft={draft} />
      </fieldset>
      {message && (
        <div className={styles.message}>
          <StatusCallout variant="error">{message}</StatusCallout>
        </div>
      )}
      {author && isDeleting && (
        <div className={styles.message}>
          <StatusCallout variant="warning">
            <p>{t('authors.deleteMessage', { name: author.name, count: draft.creditCount })}</p>
            <div className={styles.answers}>
              <Button tone="danger" disabled={isBusy} onClick={() => void draft.remove(author.id)}>
                {text('deleteContributor')}
              </Button>
              <Button tone="plain" autoFocus disabled={isBusy} onClick={() => setDeleting(false)}>
                {t('common.cancel')}
              </Button>
            </div>
          </StatusCallout>
        </div>
      )}
    </Dialog>
  );
}

/**
 * The picture, name, role and kind. Enter in the name field saves, like the button of the dialog.
 * `nameField` belongs to the draft, which can thus reach the input from outside this component.
 */
function Identity({
  draft: { form, update, nameField, save },
  projectId,
  mediaAssets,
}: {
  draft: ContributorDraft;
  projectId: string;
  mediaAssets: readonly MediaAssetRecord[];
}) {
  const t = useTranslation();
  const text = (key: string) => t(`authors.${key}`);
  // Looked up on each render, so choosing another kind changes the shape and label of the picture
  // at once.
  const { shape, picture } = ENTITY_KINDS[form.entityKind];
  // The form stores a missing picture as an empty string, hence `id ?? ''` when it is removed. The
  // field for a custom role appears only with the role "custom"; choosing another role hides it,
  // and this component doesn't clear its text.
  return (
    <div className={styles.basic}>
      <StoryBiblePortraitPicker
        {...{ projectId, mediaAssets, shape }}
        name={form.name || text('unnamed')}
        color="var(--accent)"
        mediaId={form.portraitMediaId}
        label={t(picture)}
        onChange={(id) => update({ portraitMediaId: id ?? '' })}
      />
      <div className={styles.fields}>
        <TextField
          ref={nameField}
          autoFocus
          label={text('name')}
          value={form.name}
          onChange={(name) => update({ name })}
          onKeyDown={onEnter(save)}
          className={styles.wide}
        />
        <Select
          label={text('role')}
          value={form.role}
          onChange={(role) => update({ role })}
          options={CONTRIBUTOR_ROLES.map((role) => ({
            value: role,
            label: t(contributorRoleLabelKey(role)),
          }))}
        />
        <Select
          label={text('kind')}
          value={form.entityKind}
          onChange={(entityKind) => update({ entityKind })}
          options={(['person', 'organization'] as const).map((kind) => ({
            value: kind,
            label: text(`kinds.${kind}`),
          }))}
        />
        {form.role === 'custom' && (
          <TextField
            label={text('customRole')}
            value={form.customRole}
            onChange={(customRole) => update({ customRole })}
            className={styles.wide}
          />
        )}
      </div>
    </div>
  );
}

/**
 * Ticks the books that the contributor is credited in. Only the form changes here, so cancelling
 * the dialog leaves the links as they were.
 */
function CreditedBooks({
  draft: { form, update },
  books,
}: {
  draft: ContributorDraft;
  books: readonly DocumentRecord[];
}) {
  const t = useTranslation();
  const text = (key: string) => t(`authors.${key}`);
  // Each change passes on a new array. With "a" linked, ticking "b" gives ["a", "b"], and then
  // unticking "a" gives ["b"]. An id in the form that isn't among `books` has no checkbox, but
  // stays in the array.
  return (
    <section className={styles.books}>
      <h3>{text('linkedBooks')}</h3>
      <p>{text('unlinkHint')}</p>
      {books.length === 0 && <p>{text('worksEmpty')}</p>}
      {books.map(({ id, title }) => (
        <Checkbox
          key={id}
          label={
            <>
              <BookOpen />
              {title}
            </>
          }
          checked={form.linkedBookIds.includes(id)}
          onChange={(isLinked) =>
            update({
              linkedBookIds: isLinked
                ? [...form.linkedBookIds, id]
                : form.linkedBookIds.filter((other) => other !== id),
            })
          }
        />
      ))}
    </section>
  );
}

/**
 * One text field for each of `SOCIAL_KEYS`, in a section that starts closed.
 */
function OnlineProfiles({ draft: { form, update } }: { draft: ContributorDraft }) {
  const t = useTranslation();
  const text = (key: string) => t(`authors.${key}`);
  // `social` is one nested object, so the other links are copied along with each change; passing
  // the edited key alone would leave them out.
  return (
    <StoryBibleCollapsibleSection title={text('onlineProfiles')} defaultOpen={false}>
      <div className={styles.fields}>
        {SOCIAL_KEYS.map((key) => (
          <TextField
            key={key}
            label={text(`social.${key}`)}
            value={form.social[key]}
            onChange={(link) => update({ social: { ...form.social, [key]: link } })}
          />
        ))}
      </div>
    </StoryBibleCollapsibleSection>
  );
}
