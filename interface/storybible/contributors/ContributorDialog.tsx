import { BookOpen, Trash2 } from 'lucide-react';
import { useRef, useState } from 'react';
import {
  CONTRIBUTOR_ROLES,
  type ContributorDocumentLink,
  type ContributorRecord,
  type DocumentRecord,
  type MediaAssetRecord,
} from '../../../shared/records';
import { hostSentence, useTranslation } from '../../i18n';
import { useHeldWindow } from '../../session/navigation/useHeldWindow';
import { Button, Checkbox, Dialog, Select, StatusCallout, TextArea, TextField } from '../../ui';
import { StoryBibleCollapsibleSection, StoryBiblePortraitPicker } from '../fields';
import {
  type ContributorForm,
  contributorRoleLabelKey,
  createForm,
  ENTITY_KINDS,
  SOCIAL_KEYS,
  saveContributor,
  saveCredits,
} from './contributors';
import styles from './contributors.module.css';

interface ContributorDialogProps {
  /** null for a new one. */
  author: ContributorRecord | null;
  projectId: string;
  /** By title. */
  books: readonly DocumentRecord[];
  links: readonly ContributorDocumentLink[];
  mediaAssets: readonly MediaAssetRecord[];
  onClose(): void;
  /** Reads the lists again and closes. What fails in it is shown here. */
  onChanged(): Promise<void>;
  onDeleted(): Promise<void>;
}

export function ContributorDialog({
  author,
  projectId,
  books,
  links,
  mediaAssets,
  onClose,
  onChanged,
  onDeleted,
}: ContributorDialogProps) {
  const t = useTranslation();
  const text = (key: string) => t(`authors.${key}`);
  const [creditedIds] = useState(() =>
    links.filter(({ authorId }) => authorId === author?.id).map(({ documentId }) => documentId),
  );
  const [stored] = useState(() => createForm(author, creditedIds));
  const [form, setForm] = useState(stored);
  const update = (change: Partial<ContributorForm>) => setForm((before) => ({ ...before, ...change }));
  const [isDeleting, setDeleting] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const [message, setMessage] = useState('');
  const nameField = useRef<HTMLInputElement>(null);
  const savedId = useRef(author?.id);
  const { shape, picture } = ENTITY_KINDS[form.entityKind];
  useHeldWindow(isBusy || form !== stored, () => setMessage(t('common.unsaved')));

  async function run(work: () => Promise<void>, failure: string) {
    setBusy(true);
    setMessage('');
    try {
      await work();
    } catch (error) {
      setMessage(hostSentence(error, failure));
    }
    setBusy(false);
  }

  function save() {
    if (!form.name.trim()) {
      setMessage(text('nameRequired'));
      nameField.current?.focus();
      return;
    }
    void run(async () => {
      savedId.current = await saveContributor(form, projectId, savedId.current);
      await saveCredits(savedId.current, form.linkedBookIds, books, links);
      await onChanged();
    }, text('saveFailed'));
  }

  const remove = (authorId: string) =>
    run(async () => {
      await window.lorewick.authors.delete({ authorId });
      await onDeleted();
    }, t('common.couldNotDelete'));

  return (
    <Dialog
      title={text(author ? 'editTitle' : 'addTitle')}
      line={text('dialogDescription')}
      size="form"
      closesOutside
      filled={form !== stored}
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
          <Button tone="accent" size="large" disabled={isBusy} onClick={save}>
            {t(isBusy && !isDeleting ? 'common.saving' : 'common.save')}
          </Button>
        </>
      }
    >
      <fieldset disabled={isBusy} className={styles.form}>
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
        <TextArea rows={4} label={text('bio')} value={form.bio} onChange={(bio) => update({ bio })} />
        <TextField
          type="url"
          label={text('website')}
          value={form.website}
          onChange={(website) => update({ website })}
        />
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
      </fieldset>
      {message && (
        <div className={styles.message}>
          <StatusCallout variant="error">{message}</StatusCallout>
        </div>
      )}
      {author && isDeleting && (
        <div className={styles.message}>
          <StatusCallout variant="warning">
            <p>{t('authors.deleteMessage', { name: author.name, count: creditedIds.length })}</p>
            <div className={styles.answers}>
              <Button tone="danger" disabled={isBusy} onClick={() => void remove(author.id)}>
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
