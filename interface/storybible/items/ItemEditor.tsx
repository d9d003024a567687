/*
 * Edits one stored item: its picture, tags and texts, with its links below. `item` is the record
 * as stored, while `state` holds the changes made since; texts go to `screen.edit`, picture and
 * tags to `screen.change`. Nothing is stored until `screen.save` is called, which the button
 * allows only when there are changes, the name is not blank and no other work is running.
 */
import { ArrowLeft, Save, Trash2 } from 'lucide-react';
import type { DocumentRecord, ItemRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, IconButton } from '../../ui';
import { StoryBiblePortraitPicker } from '../fields';
import { LinksPanel } from '../links';
import { TagAssignmentField } from '../tags';
import { ItemFields } from './ItemFields';
import type { ItemsWorkspaceProperties } from './ItemsWorkspace';
import styles from './items.module.css';
import type { ItemsScreen, ItemsState } from './itemsScreen';

interface ItemEditorProps extends Pick<ItemsWorkspaceProperties, 'onNavigate'> {
  screen: ItemsScreen;
  state: ItemsState;
  item: ItemRecord;
  documents: readonly DocumentRecord[];
}

export function ItemEditor({ screen, state, item, documents, onNavigate }: ItemEditorProps) {
  const t = useTranslation();
  // `imageId` has three meanings: undefined says that the picture was not touched, so the stored
  // `imageMediaId` is shown; null says that it was removed; an id is a new choice. Testing it with
  // `??` would bring a removed picture back into view.
  const { form, imageId, tagEdit, isDirty, isBusy } = state;
  // `id` and `updatedAt` together are the key of the tag field, which therefore starts afresh
  // whenever the record has a new version. The text fields are keyed by `id` alone: they survive a
  // save and are replaced only when another item is opened.
  const { id, projectId, manuscriptId, imageMediaId, updatedAt } = item;
  return (
    <article className={styles.editor}>
      <header className={styles.bar}>
        <Button tone="plain" icon={ArrowLeft} disabled={isBusy} onClick={screen.backToList}>
          {t('items.title')}
        </Button>
        {isDirty && (
          <span role="status" className="meta">
            {t('items.unsaved')}
          </span>
        )}
        <Button
          tone="accent"
          icon={Save}
          disabled={isBusy || !isDirty || !form.name.trim()}
          onClick={() => void screen.save()}
        >
          {t('common.save')}
        </Button>
        <IconButton
          size="large"
          icon={Trash2}
          label={t('common.delete')}
          disabled={isBusy}
          onClick={() => void screen.remove()}
        />
      </header>
      <div className={styles.head}>
        <StoryBiblePortraitPicker
          projectId={projectId}
          label={t('items.image')}
          name={form.name}
          color="var(--accent)"
          shape="rounded"
          imagePlaceholder
          mediaId={imageId === undefined ? imageMediaId : imageId}
          disabled={isBusy}
          onChange={(chosen) => screen.change({ imageId: chosen })}
        />
        <div className={styles.fields}>
          <h2>{form.name}</h2>
          <TagAssignmentField
            key={`${id} ${updatedAt}`}
            owner={{ projectId, entityType: 'item', entityId: id }}
            value={tagEdit}
            disabled={isBusy}
            onChange={(edit) => screen.change({ tagEdit: edit })}
          />
        </div>
      </div>
      <ItemFields key={id} form={form} busy={isBusy} onChange={screen.edit} />
      <LinksPanel
        workspaceProjectId={projectId}
        entityType="item"
        entityId={id}
        documents={documents}
        scopeManuscriptId={manuscriptId}
        onNavigate={onNavigate}
      />
    </article>
  );
}
