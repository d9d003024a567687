/*
 * Shows a project's records as a list of names beside a form for the selected one, for whichever
 * `kind` it is given. The loaded list is first narrowed to the tab's book, then `useRecordScreen`
 * works out the selection and its `RecordEditing`, which holds the typed text. Fields write into
 * that editing object through `bindFields`, and leaving a field asks the screen to save. The list
 * rows read stored records and the form reads the typed text, so the two can differ until a save
 * has been answered.
 */
import { type LucideIcon, Plus, Trash2 } from 'lucide-react';
import { type ComponentType, memo, useDeferredValue, useMemo } from 'react';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import type { EntityPageProperties, Gets } from '../../session/pageProperties';
import { useList } from '../../session/storyLists';
import { mayLeave } from '../../session/unsavedWork';
import { Button, EmptyState, IconButton, List, Row, TextField, useOnce } from '../../ui';
import { LinksPanel } from '../links';
import { TagAssignmentField } from '../tags';
import { type BindField, bindFields } from './bindFields';
import { RecordPanes } from './RecordPanes';
import type { RecordEditing, RecordKind, SavedRecord, StoryRecord } from './recordEditing';
import styles from './records.module.css';
import { StoryBibleBookScopeField } from './StoryBibleBookScopeField';
import { useRecordScreen } from './useRecordScreen';
import { useShownFromTop } from './useShownFromTop';

/** The properties of `OrganizationsTab` and `SecretsTab`. */
export interface StoryListTabProperties extends EntityPageProperties, Gets<'onLinkNavigate'> {
  /** Lists only the records of this book and those without a book; null: only the latter. Absent: all records. */
  manuscriptId?: string | null;
  entityLinksEnabled: boolean;
}

/** Every field is a text; `manuscriptId` is "" for a record that all books share. */
type StoryForm = { manuscriptId: string };

/** The differences between the tabs of organizations and secrets. */
export interface StoryListKind<Stored extends StoryRecord, Form extends StoryForm>
  extends RecordKind<Stored, Form> {
  entityType: 'organization' | 'secret';
  icon: LucideIcon;
  /**
   * Has to be a key of both types: the rows read the name from the stored record, the title input
   * reads it from the form.
   */
  nameField: keyof Stored & keyof Form;
  create(projectId: string, manuscriptId: string | null, name: string): Promise<SavedRecord<Stored>>;
  /** Deletes a record and returns the remaining ones. */
  remove(id: string): Promise<Stored[]>;
  /**
   * Draws only the fields that are special to the kind; `RecordPage` itself draws the name, the
   * tags and the book.
   */
  Form: ComponentType<StoryFormProps<Stored, Form>>;
}

export interface StoryFormProps<Stored extends StoryRecord, Form extends StoryForm> {
  record: Stored;
  editing: RecordEditing<Stored, Form>;
  bind: BindField<Form>;
  /** Binds a field, and adds its label from the texts in `book.quickView`. */
  labelled(field: keyof Form): ReturnType<BindField<Form>> & { label: string };
  /** Saves the record when a field loses the focus. */
  onBlur(): void;
  /** Discards all unsaved changes of the record. */
  onDiscard(): void;
}

/** A list of records, and the selected one in a form with autosave. */
export function StoryListTab<Stored extends StoryRecord, Form extends StoryForm>({
  kind,
  ...properties
}: StoryListTabProperties & { kind: StoryListKind<Stored, Form> }) {
  const { projectId, manuscriptId } = properties;
  const { entityType } = kind;
  const t = useTranslation();
  const loaded = useList(kind.list(projectId));
  // Absent and null mean different things here and must not be merged. With records in no book, in
  // "book" and in "other", an absent `manuscriptId` keeps all three, null keeps the first, and
  // "book" keeps the first two. Until the list has loaded, the result is empty.
  const visible = useMemo(
    () =>
      (loaded.value ?? []).filter(
        (record) =>
          manuscriptId === undefined || record.manuscriptId === null || record.manuscriptId === manuscriptId,
      ),
    [loaded.value, manuscriptId],
  );
  const screen = useRecordScreen({
    ...properties,
    ...{ kind, loaded, visible },
    texts: {
      saveFailed: t('common.saveFailed'),
      deleted: t(`storyBible.${entityType}.deleted`),
      deleteFailed: t('common.couldNotDelete'),
    },
  });
  // `selected` need not be in `visible`: a record that has just been moved to another book leaves
  // the list, but its form stays open until the author goes elsewhere.
  const { selected, editing } = screen;
  // A new record takes the tab's book, and an absent `manuscriptId` becomes null, which makes the
  // record shared. In each case it passes the filter above, so it appears in the list it was added
  // from.
  const add = useOnce(() =>
    screen.add(() => kind.create(projectId, manuscriptId ?? null, t(`storyBible.${entityType}.unnamed`))),
  );

  // Without a selection, the empty state waits for `loaded.isFresh`; until then the pane stays
  // blank instead of telling the author that nothing is selected.
  return (
    <RecordPanes
      loaded={loaded}
      loadingLabel={t(`storyBible.${entityType}.loading`)}
      list={
        <>
          <div className={styles.count}>
            <p className="meta number">{t(`storyBible.${entityType}.count`, { count: visible.length })}</p>
            <Button size="small" icon={Plus} onClick={add}>
              {t('storyBible.shared.add')}
            </Button>
          </div>
          {visible.length === 0 && <p className={styles.none}>{t(`storyBible.${entityType}.empty`)}</p>}
          <Names {...{ kind, visible }} selectedId={screen.selectedId} onSelect={screen.select} />
        </>
      }
    >
      {selected && editing ? (
        <RecordPage {...properties} {...{ kind, screen, selected, editing }} />
      ) : (
        loaded.isFresh && (
          <EmptyState icon={kind.icon} className={styles.unselected}>
            {t(`storyBible.${entityType}.unselected`)}
          </EmptyState>
        )
      )}
    </RecordPanes>
  );
}

const FIRST = 60;

/** Renders only the first rows of a list at once, so that the page opens fast, and the others right after. */
export function useProgressiveRows<Stored>(records: readonly Stored[]): readonly Stored[] {
  // The first render gets false, and React then renders again in the background with true. Of 150
  // records, 60 appear at once and the other 90 follow. The value stays true while the component
  // is mounted, so later changes of the list are drawn whole.
  const isWhole = useDeferredValue(true, false);
  return isWhole ? records : records.slice(0, FIRST);
}

function Names<Stored extends StoryRecord, Form extends StoryForm>({
  kind,
  visible,
  selectedId,
  onSelect,
}: {
  kind: StoryListKind<Stored, Form>;
  visible: readonly Stored[];
  selectedId: string | null;
  onSelect(id: string): void;
}) {
  return (
    <List className={styles.rows}>
      {useProgressiveRows(visible).map((record) => (
        <NameRow
          key={record.id}
          id={record.id}
          name={String(record[kind.nameField])}
          isSelected={record.id === selectedId}
          onSelect={onSelect}
        />
      ))}
    </List>
  );
}

/**
 * Takes the id and a shared `onSelect` instead of a ready-made click handler, so that `memo` can
 * compare the properties. As long as `onSelect` stays the same function, a new selection redraws
 * just the row that loses the mark and the one that gets it.
 */
const NameRow = memo(function NameRow({
  id,
  name,
  isSelected,
  onSelect,
}: {
  id: string;
  name: string;
  isSelected: boolean;
  onSelect(id: string): void;
}) {
  return (
    <Row current={isSelected} onClick={() => onSelect(id)}>
      {name}
    </Row>
  );
});

function RecordPage<Stored extends StoryRecord, Form extends StoryForm>({
  kind,
  screen,
  selected,
  editing,
  projectId,
  documents,
  entityLinksEnabled,
  onLinkNavigate,
}: StoryListTabProperties & {
  kind: StoryListKind<Stored, Form>;
  screen: ReturnType<typeof useRecordScreen<Stored, Form>>;
  selected: Stored;
  editing: RecordEditing<Stored, Form>;
}) {
  const t = useTranslation();
  const { entityType, nameField } = kind;
  const head = useShownFromTop(selected.id);
  const onBlur = () => void screen.save();
  // Picks the form alone, because a change of status leaves that object as it is and need not
  // redraw the fields.
  const form = useStore(editing.store, (state) => state.form);
  const bind = bindFields(editing, form, onBlur);
  // The field name completes the text key: "revealPoint" is labelled by
  // `book.quickView.revealPoint`.
  const labelled = (field: keyof Form) => ({ ...bind(field), label: t(`book.quickView.${String(field)}`) });
  const name = bind(nameField);
  // The new book reaches the form only if `mayLeave` returns true. It is handed the whole call
  // with the chosen book, so that the choice can be repeated later, and a repeat asks `mayLeave`
  // again. Even then only the form changes; the record moves with the next save.
  const changeBook = (book: string) => {
    if (mayLeave(() => changeBook(book))) bind('manuscriptId').onChange(book);
  };
  // Just the form body is keyed by the record's id. Another record therefore gets fresh fields
  // there, while the header with the name input stays mounted. A save keeps the id, so it does not
  // replace the field the author is typing in.
  return (
    <article className={styles.record}>
      <div>
        <header ref={head} className={styles.head}>
          <h2>
            <TextField
              {...name}
              ref={screen.nameField}
              hideLabel
              label={t(`storyBible.shared.${String(nameField)}`)}
              placeholder={t(`storyBible.${entityType}.unnamed`)}
            />
          </h2>
          <IconButton
            size="large"
            icon={Trash2}
            label={t('common.delete')}
            onClick={() => void screen.remove(kind.remove)}
          />
        </header>
        <div key={selected.id} className={styles.form}>
          <TagAssignmentField owner={{ projectId, entityType, entityId: selected.id }} />
          <StoryBibleBookScopeField
            {...{ projectId, documents }}
            {...bind('manuscriptId')}
            onChange={changeBook}
          />
          <kind.Form {...{ editing, bind, labelled, onBlur }} record={selected} onDiscard={screen.discard} />
        </div>
      </div>
      {entityLinksEnabled && (
        <LinksPanel
          workspaceProjectId={projectId}
          entityId={selected.id}
          {...{ entityType, documents }}
          onNavigate={onLinkNavigate}
        />
      )}
    </article>
  );
}
