import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { hostSentence, useTranslation } from '../../i18n';
import { choose } from '../../session/navigation/lastChoice';
import { ask } from '../../session/questions';
import { changeLinks, type ShownList } from '../../session/storyLists';
import { mayLeave } from '../../session/unsavedWork';
import { useToast } from '../../ui/toasts';
import {
  editRecord,
  type RecordEditing,
  type RecordKind,
  type SavedRecord,
  type StoryRecord,
} from './recordEditing';

interface RecordScreen<Stored extends StoryRecord, Form> {
  kind: RecordKind<Stored, Form>;
  /** Every record of the project. */
  loaded: ShownList<Stored>;
  /** Those that are listed. */
  visible: readonly Stored[];
  /** The record that another page asked for; it waits until it is listed. */
  focusEntityId: string | null;
  onEntityFocusHandled(): void;
  texts: { saveFailed: string; deleted: string; deleteFailed: string };
}

const NOTHING: readonly never[] = [];

/** A list of records and the one being edited: what is typed is saved before the next is chosen. */
export function useRecordScreen<Stored extends StoryRecord, Form extends object>({
  kind,
  loaded,
  visible,
  focusEntityId,
  onEntityFocusHandled,
  texts,
}: RecordScreen<Stored, Form>) {
  const t = useTranslation();
  const { showToast } = useToast();
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const [editing, setEditing] = useState<RecordEditing<Stored, Form> | null>(null);
  const nameField = useRef<HTMLInputElement>(null);

  const fail = (failure: unknown, text: string) => {
    const message = hostSentence(failure, text);
    showToast(message, 'error', { dedupeKey: message });
  };
  const save = async (): Promise<boolean> => {
    const isSaved = !editing || (await editing.save());
    if (!isSaved) fail(editing.store.getState().failure, texts.saveFailed);
    return isSaved;
  };

  const latest = useRef(save);
  // The rows of the last visit are only there to be looked at.
  const listed = loaded.isFresh ? visible : NOTHING;
  const focusId = listed.some(({ id }) => id === focusEntityId) ? focusEntityId : null;
  const nextId = focusId ?? selectedId ?? listed[0]?.id ?? null;
  if (nextId !== selectedId) setSelectedId(nextId);
  // Whatever the list is narrowed down to, its form stays: a save may come in the middle of a word.
  const selected = (loaded.isFresh && loaded.value?.find(({ id }) => id === nextId)) || null;
  if (editing?.id !== selected?.id) setEditing(selected && editRecord(kind, selected));

  useEffect(() => {
    if (focusId) onEntityFocusHandled();
  }, [focusId]);
  // Whatever takes the author away from a record, what was typed last is saved. The cleanup runs before the line that
  // follows, and so with the record that is left.
  useLayoutEffect(() => () => void latest.current(), [editing]);
  useLayoutEffect(() => {
    latest.current = save;
  });

  const newId = useRef<string | null>(null);
  useLayoutEffect(() => {
    if (newId.current === null || newId.current !== selected?.id) return;
    newId.current = null;
    // The next letter typed replaces the name that the record was given.
    nameField.current?.focus();
    nameField.current?.select();
  });

  /** `again` repeats the whole step, once the author has given up what held it. */
  const leave = async (again: () => void) => mayLeave(again) && (await save());
  const select = async (id: string) => {
    const choice = choose();
    if ((await leave(() => latestSelect.current(id))) && choice.isLast()) setSelectedId(id);
  };

  const latestSelect = useRef(select);
  latestSelect.current = select;
  return {
    selected,
    selectedId: nextId,
    /** Belongs to `selected`. */
    editing: editing?.id === selected?.id ? editing : null,
    /** Of the form: a new record begins there. */
    nameField,
    /** When a field is left. */
    save,
    /** Never changes, for the sake of long lists. */
    select: useCallback((id: string) => void latestSelect.current(id), []),
    add: async function add(create: () => Promise<SavedRecord<Stored>>) {
      const choice = choose();
      if (!(await leave(() => void add(create)))) return;
      try {
        const { record, records } = await create();
        kind.list(record.projectId).replace(records);
        if (!choice.isLast()) return;
        newId.current = record.id;
        setSelectedId(record.id);
      } catch (failure) {
        fail(failure, texts.saveFailed);
      }
    },
    /** The first one listed is shown then. */
    remove: async function remove(request: (id: string) => Promise<Stored[]>) {
      if (!selected || !editing || !mayLeave(() => void remove(request))) return;
      const nameIn = (form: Form) => String(form[kind.nameField]).trim();
      // As it is typed: its save may be under way.
      const name = nameIn(editing.store.getState().form) || nameIn(kind.formOf(selected));
      if (!(await ask(t('storyBible.shared.deleteConfirm', { name }), t('common.delete')))) return;
      try {
        const { projectId } = selected;
        const left = await changeLinks(projectId, request(selected.id)); // its links go with it
        editing.forget();
        kind.list(projectId).replace(left);
        setSelectedId((shown) => (shown === selected.id ? null : shown));
        showToast(texts.deleted, 'success');
      } catch (failure) {
        fail(failure, texts.deleteFailed);
      }
    },
    /** Gives up what was typed. */
    discard: () => {
      editing?.forget();
      setEditing(null);
    },
  };
}
