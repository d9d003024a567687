/*
 * Asks for the name, category, picture and tags of a new item, and for its book when the list
 * covers all books. The values live in the screen's state: each field reports its change through
 * `screen.describe` and shows what comes back in `state.created`. Submitting checks the name here
 * and then calls `screen.create`, which takes no values because the screen already has them. While
 * the state is busy, the fields and buttons are disabled.
 */
import { Plus } from 'lucide-react';
import { useId, useRef, useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useUnsavedForm } from '../../session/unsavedWork';
import { Button, Dialog, Select, StatusCallout, TextField } from '../../ui';
import { StoryBiblePortraitPicker } from '../fields';
import { TagAssignmentField } from '../tags';
import { ALL_ITEM_BOOKS } from './itemLists';
import styles from './items.module.css';
import type { ItemsScreen, ItemsState } from './itemsScreen';

interface CreateItemDialogProps {
  screen: ItemsScreen;
  state: ItemsState;
  projectId: string;
  books: readonly DocumentRecord[];
}

export function CreateItemDialog({ screen, state, projectId, books }: CreateItemDialogProps) {
  const t = useTranslation();
  // The submit button sits among the dialog's actions, outside the form element. This id connects
  // the two, so that the button and the Enter key both go through `onSubmit`.
  const formId = useId();
  const { scope, isBusy, error, created } = state;
  const { name, category, bookId, imageId, tagEdit } = created;
  const nameField = useRef<HTMLInputElement>(null);
  // Set only on submitting, so an untouched form shows no error. The message also requires the
  // name to be blank at the moment: it goes with the first letter typed and returns if the name is
  // emptied again.
  const [isNameMissing, setIsNameMissing] = useState(false);
  // Only a name or a category counts as unsaved; a picture, a book or tags alone do not. The
  // dialog gets `isUnsaved: false` instead, but that override does not change what the hook was
  // told.
  const formState = useUnsavedForm({ saving: isBusy, isUnsaved: () => name !== '' || category !== '' });
  return (
    <Dialog
      title={t('items.new')}
      size="form"
      onClose={screen.closeCreate}
      form={{ ...formState, isUnsaved: false }} // closing discards nothing: what was typed is kept for the next time
      actions={
        <>
          <Button tone="plain" size="large" disabled={isBusy} onClick={screen.closeCreate}>
            {t('common.cancel')}
          </Button>
          <Button type="submit" form={formId} tone="accent" size="large" icon={Plus} disabled={isBusy}>
            {t('common.create')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        noValidate
        className={styles.new}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a new page.
          event.preventDefault();
          // `noValidate` switches off the browser's own check of required fields, so this one
          // decides. A name of spaces counts as missing, and the focus then goes to the name
          // field.
          setIsNameMissing(!name.trim());
          if (name.trim()) void screen.create();
          else nameField.current?.focus();
        }}
      >
        {scope === ALL_ITEM_BOOKS && (
          <Select
            required
            label={t('items.book')}
            value={bookId}
            disabled={isBusy}
            onChange={(id) => screen.describe({ bookId: id })}
            options={books.map(({ id, title }) => ({ value: id, label: title }))}
          />
        )}
        <div className={styles.head}>
          <StoryBiblePortraitPicker
            projectId={projectId}
            label={t('items.image')}
            name={name}
            color="var(--accent)"
            shape="rounded"
            imagePlaceholder
            mediaId={imageId}
            disabled={isBusy}
            onChange={(id) => screen.describe({ imageId: id })}
          />
          <div className={styles.fields}>
            <TextField
              ref={nameField}
              autoFocus
              required
              label={t('items.fields.name')}
              error={isNameMissing && !name.trim() && t('items.nameRequired')}
              value={name}
              disabled={isBusy}
              onChange={(text) => screen.describe({ name: text })}
            />
            <TextField
              label={t('items.fields.category')}
              value={category}
              disabled={isBusy}
              onChange={(text) => screen.describe({ category: text })}
            />
          </div>
        </div>
        <TagAssignmentField
          owner={{ projectId, entityType: 'item', entityId: null }}
          value={tagEdit}
          disabled={isBusy}
          onChange={(edit) => screen.describe({ tagEdit: edit })}
        />
        {error && (
          <StatusCallout variant="error" compact>
            {t(error)}
          </StatusCallout>
        )}
      </form>
    </Dialog>
  );
}
