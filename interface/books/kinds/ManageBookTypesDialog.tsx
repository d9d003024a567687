/*
 * Shows the workspace's kinds of books as built-in, hidden and custom ones, and lets the author
 * hide, restore, add, edit and delete them. Changes go to `kindStore` under the open workspace's
 * `databasePath`, and `useManuscriptKinds` brings them back into the lists. Only the kind being
 * edited and the last error are state of the dialog; typed text stays in `KindForm` until it is
 * saved. Hiding or deleting the last kind that can be chosen is refused with an error.
 */
import { Pencil, Plus, Trash2 } from 'lucide-react';
import { type FormEvent, type ReactNode, useState } from 'react';
import { isBuiltInBookManuscriptKind } from '../../../shared/books/manuscriptKinds';
import type { CustomManuscriptKind } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useOpenWorkspace } from '../../session/openWorkspace';
import { useUnsavedForm } from '../../session/unsavedWork';
import { Button, Dialog, IconButton, StatusCallout, TextField, useOpener } from '../../ui';
import {
  countSelectableBookManuscriptKinds,
  createCustomManuscriptKindId,
  deleteCustomManuscriptKind,
  hideBuiltInManuscriptKind,
  type ManuscriptKindOption,
  restoreBuiltInManuscriptKind,
  upsertCustomManuscriptKind,
} from './kindStore';
import styles from './kinds.module.css';
import { useManuscriptKinds } from './useManuscriptKinds';

interface ManageBookTypesProps {
  onClose: () => void;
  /** Called after each change. Components with `useManuscriptKinds` update themselves and don't need it. */
  onChanged?: () => void;
}

/** Edits the kinds of books that this workspace offers. Each change is saved at once. */
export function ManageBookTypesDialog({ open, ...properties }: ManageBookTypesProps & { open: boolean }) {
  return open && <ManageBookTypes {...properties} />;
}

function ManageBookTypes({ onClose, onChanged }: ManageBookTypesProps) {
  const t = useTranslation();
  const { databasePath } = useOpenWorkspace();
  const text = (key: string) => t(`book.projectPage.bookTypes.${key}`);
  // The hidden kinds are needed too, as this is where they can be restored.
  const kinds = useManuscriptKinds({ includeHiddenBuiltIns: true });
  // Null while no form is open. For a new kind it holds a fresh id with empty texts, and nothing
  // is stored before `save`.
  const [edited, setEdited] = useState<CustomManuscriptKind | null>(null);
  const [error, setError] = useState('');
  // An open form counts as unsaved even before anything is typed. The same condition disables
  // "Done".
  const unsavedForm = useUnsavedForm({ isUnsaved: () => edited !== null });
  const addButton = useOpener(edited !== null);
  const custom = kinds.filter((kind) => kind.custom);
  const hidden = kinds.filter((kind) => kind.hidden);
  // A new kind is recognized by its id, which the stored list doesn't contain yet. This keeps the
  // "empty" sentence away while the first custom kind is being entered.
  const isNew = edited !== null && !custom.some(({ id }) => id === edited.id);

  // Opening and closing the form both clear the error, which may stem from another action such as
  // a refused deletion.
  function edit(kind: CustomManuscriptKind | null) {
    setError('');
    setEdited(kind);
  }
  function hide(id: string) {
    // Rows pass a plain string, so an id that isn't built in is ignored here.
    if (!isBuiltInBookManuscriptKind(id)) return;
    // The store checks the rule itself and returns null, without hiding anything more, if this is
    // the last kind to choose from.
    if (!hideBuiltInManuscriptKind(databasePath, id)) return setError(text('keepOneRequired'));
    setError('');
    onChanged?.();
  }
  function restore(id: string) {
    // Restoring only adds a choice, so it can't break the rule that one must remain.
    restoreBuiltInManuscriptKind(databasePath, id);
    setError('');
    onChanged?.();
  }
  function save(kind: CustomManuscriptKind) {
    // Returning early leaves `edited` set, so the form stays open with the text typed so far.
    if (!kind.label.trim()) return setError(text('nameRequired'));
    // One call serves new and edited kinds, since the form hands back the id it was given.
    upsertCustomManuscriptKind(databasePath, kind);
    edit(null);
    onChanged?.();
  }
  function remove(id: string) {
    // Unlike hiding, the deletion has no result that is checked here, so the count must be taken
    // before it. With one selectable kind left, the kind stays and the error appears.
    if (countSelectableBookManuscriptKinds(databasePath) <= 1) return setError(text('keepOneRequired'));
    deleteCustomManuscriptKind(databasePath, id);
    // If the deleted kind is open in the form, the form closes; saving it would store the kind
    // again. A form for another kind stays open with its text.
    if (edited?.id === id) edit(null);
    onChanged?.();
  }

  // A hidden kind appears only in the second list, where a copy of it shows the "hidden" badge in
  // place of its description.
  return (
    <Dialog
      size="form"
      title={text('title')}
      line={text('description')}
      form={unsavedForm}
      onClose={onClose}
      actions={
        <Button tone="accent" size="large" disabled={edited !== null} onClick={onClose}>
          {t('common.done')}
        </Button>
      }
    >
      <section className={styles.group}>
        <h3>{text('builtInList')}</h3>
        <ul>
          {kinds
            .filter((kind) => !kind.custom && !kind.hidden)
            .map((kind) => (
              <KindRow key={kind.id} kind={kind}>
                <IconButton icon={Trash2} label={text('hide')} onClick={() => hide(kind.id)} />
              </KindRow>
            ))}
        </ul>
        {hidden.length > 0 && (
          <>
            <h3>{text('hiddenList')}</h3>
            <ul>
              {hidden.map((kind) => (
                <KindRow key={kind.id} kind={{ ...kind, description: text('hiddenBadge') }}>
                  <Button size="small" onClick={() => restore(kind.id)}>
                    {text('restore')}
                  </Button>
                </KindRow>
              ))}
            </ul>
          </>
        )}
      </section>
      <section className={styles.group}>
        <header>
          <h3>{text('customList')}</h3>
          <Button
            ref={addButton}
            tone="plain"
            size="small"
            icon={Plus}
            onClick={() => edit({ id: createCustomManuscriptKindId(), label: '', description: '' })}
          >
            {text('add')}
          </Button>
        </header>
        {edited && <KindForm key={edited.id} kind={edited} onSave={save} onCancel={() => edit(null)} />}
        <ul>
          {custom.map((kind) => (
            <KindRow key={kind.id} kind={kind}>
              <IconButton icon={Pencil} label={text('edit')} onClick={() => edit(kind)} />
              <IconButton icon={Trash2} label={text('delete')} onClick={() => remove(kind.id)} />
            </KindRow>
          ))}
        </ul>
        {custom.length === 0 && !isNew && <p className="meta">{text('empty')}</p>}
      </section>
      {error && (
        <StatusCallout variant="error" compact>
          {error}
        </StatusCallout>
      )}
      <p className="meta">{text('hideNote')}</p>
    </Dialog>
  );
}

/**
 * The children are the buttons that fit the row's list: hide, restore, or edit and delete.
 */
const KindRow = ({ kind, children }: { kind: ManuscriptKindOption; children: ReactNode }) => (
  <li className={styles.kind}>
    <span>
      {kind.label}
      {kind.description && <small>{kind.description}</small>}
    </span>
    {children}
  </li>
);

/**
 * Copies the texts of `kind` into its own state once, on mounting. The `key` with the kind's id is
 * therefore needed where it is used: without it, switching to another kind would keep the old text
 * and save it under the new id.
 */
function KindForm({
  kind,
  onSave,
  onCancel,
}: {
  kind: CustomManuscriptKind;
  onSave: (kind: CustomManuscriptKind) => void;
  onCancel: () => void;
}) {
  const t = useTranslation();
  const [label, setLabel] = useState(kind.label);
  const [description, setDescription] = useState(kind.description);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // The texts are passed on as typed. `save` refuses a blank name, while the description may be
    // empty.
    onSave({ id: kind.id, label, description });
  };
  return (
    <form className={styles.form} onSubmit={submit}>
      <TextField autoFocus label={t('book.projectPage.bookTypes.name')} value={label} onChange={setLabel} />
      <TextField
        label={t('book.projectPage.bookTypes.typeDescription')}
        value={description}
        onChange={setDescription}
      />
      <footer>
        <Button tone="plain" onClick={onCancel}>
          {t('common.cancel')}
        </Button>
        <Button type="submit">{t('common.save')}</Button>
      </footer>
    </form>
  );
}
