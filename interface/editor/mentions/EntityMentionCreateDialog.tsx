/*
 * Asks where a newly mentioned record belongs and hands the answer to `onCreate` as a
 * `CreationScope`. The exported component renders nothing without an item. Otherwise it mounts the
 * inner form under a key made of the item's id and the default book, so a change of either
 * discards the earlier choices. The form's own state is just the two selected ids; saving and
 * closing are left to the caller, which reports a running save through `busy`.
 */
import { type KeyboardEvent, useState } from 'react';
import type { DocumentRecord, LocationRecord } from '../../../shared/records';
import type { StoryEntityMentionItem } from '../../../shared/storybible/mentionItems';
import { useTranslation } from '../../i18n';
import { Button, Dialog, Select } from '../../ui';
import styles from './EntityMentionCreateDialog.module.css';
import type { CreationScope } from './mentionAutocomplete';

interface EntityMentionCreateDialogProps {
  /** The new record; the dialog is hidden while it is null. */
  item: StoryEntityMentionItem | null;
  /** The book that is offered first; null for the whole project. */
  defaultBookId: string | null;
  books: readonly DocumentRecord[];
  locations: readonly LocationRecord[];
  /**
   * While true, the dialog can't be closed or cancelled, and Enter doesn't submit it.
   */
  busy: boolean;
  onCancel: () => void;
  onCreate: (scope: CreationScope) => void;
}

/** Asks for the book of a new character or location that was mentioned, and for a location's parent. */
export const EntityMentionCreateDialog = ({ item, ...dialog }: EntityMentionCreateDialogProps) =>
  item && <CreateDialog key={`${item.id} ${dialog.defaultBookId}`} item={item} {...dialog} />;

function CreateDialog({
  item,
  defaultBookId,
  books,
  locations,
  busy,
  onCancel,
  onCreate,
}: EntityMentionCreateDialogProps & { item: StoryEntityMentionItem }) {
  const t = useTranslation();
  const [bookId, setBookId] = useState(defaultBookId ?? '');
  const [parentId, setParentId] = useState('');
  const isLocation = item.entityType === 'location';
  // An option's value is a string, so '' stands for the whole project in the select and becomes
  // null here, to match records without a book.
  const manuscriptId = bookId || null;
  // A parent must have exactly the chosen scope: for a book, locations of the whole project are
  // left out too. `filter` returns a new array, so the in-place `sort` doesn't reorder the
  // `locations` prop.
  const parents = locations
    .filter((location) => location.manuscriptId === manuscriptId)
    .sort((one, next) => one.name.localeCompare(next.name));
  const create = () => onCreate({ manuscriptId, parentLocationId: (isLocation && parentId) || null });
  /** Enter submits the dialog. In an open list of options it chooses one instead. */
  const createOnEnter = (event: KeyboardEvent) => {
    // Repeats are ignored because the Enter that chose the menu entry may still be held down when
    // the first select takes the focus.
    if (event.key !== 'Enter' || event.repeat || event.target !== event.currentTarget) return;
    event.preventDefault();
    if (!busy) create();
  };
  return (
    <Dialog
      title={t(`editor.entityPicker.mentionMenu.${isLocation ? 'createLocation' : 'createCharacter'}`, {
        name: item.label,
      })}
      onClose={busy ? undefined : onCancel}
      actions={
        <>
          <Button tone="plain" size="large" disabled={busy} onClick={onCancel}>
            {t('common.cancel')}
          </Button>
          <Button tone="accent" size="large" busy={busy} onClick={create}>
            {t(busy ? 'common.saving' : 'common.create')}
          </Button>
        </>
      }
    >
      <div className={styles.place}>
        <Select
          label={t('storyBible.shared.bookScope')}
          autoFocus
          onKeyDown={createOnEnter}
          value={bookId}
          onChange={(id) => {
            setBookId(id);
            // The parents on offer depend on the book. Without this reset, a location of the
            // former book would still be submitted though it is no longer listed.
            setParentId('');
          }}
          options={[
            { value: '', label: t('storyBible.shared.workspaceWide') },
            ...books.map(({ id, title }) => ({ value: id, label: title })),
          ]}
        />
        {isLocation && (
          <Select
            label={t('storyBible.shared.parentLocation')}
            onKeyDown={createOnEnter}
            value={parentId}
            onChange={setParentId}
            options={[
              { value: '', label: t('storyBible.shared.noneTopLevel') },
              ...parents.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        )}
      </div>
    </Dialog>
  );
}
