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
  /** All records of this kind in the project. */
  loaded: ShownList<Stored>;
  /** The records in the list, after filtering. */
  visible: readonly Stored[];
  /** The record that another page opens. It is selected as soon as it is in the list. */
  focusEntityId: string | null;
  onEntityFocusHandled(): void;
  texts: { saveFailed: string; deleted: string; deleteFailed: string };
}

const NOTHING: readonly never[] = [];

/** A page with a list of records and a form with autosave. The form is also saved when the author leaves it. */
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
  // Cached records are listed but not opened until the list is reloaded, because they may be outdated.
  const listed = loaded.isFresh ? visible : NOTHING;
  const focusId = listed.some(({ id }) => id === focusEntityId) ? focusEntityId : null;
  const nextId = focusId ?? selectedId ?? listed[0]?.id ?? null;
  if (nextId !== selectedId) setSelectedId(nextId);
  // Looked up among all records: if a save makes the filter hide this one, the author may still be typing into it.
  const selected = (loaded.isFresh && loaded.value?.find(({ id }) => id === nextId)) || null;
  if (editing?.id !== selected?.id) setEditing(selected && editRecord(kind, selected));

  useEffect(() => {
    if (focusId) onEntityFocusHandled();
  }, [focusId]);
  // Saves the record whenever the author leaves it. The cleanup runs before the next effect updates `latest`, so it
  // still saves the record that is left.
  useLayoutEffect(() => () => void latest.current(), [editing]);
  useLayoutEffect(() => {
    latest.current = save;
  });

  const newId = useRef<string | null>(null);
  useLayoutEffect(() => {
    if (newId.current === null || newId.current !== selected?.id) return;
    newId.current = null;
    // Selects the new record's default name, so that typing replaces it.
    nameField.current?.focus();
    nameField.current?.select();
  });

  /** Saves the record before the author leaves it. If he is first asked about another form, `again` runs afterwards. */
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
    editing: editing?.id === selected?.id ? editing : null,
    /** The input with the record's name, focused in a new record. */
    nameField,
    /** Call it when a field loses the focus. */
    save,
    /** Always the same function, so that the memoized rows of long lists don't re-render. */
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
    /** Deletes the selected record. The first one in the list is selected next. */
    remove: async function remove(request: (id: string) => Promise<Stored[]>) {
      if (!selected || !editing || !mayLeave(() => void remove(request))) return;
      const nameIn = (form: Form) => String(form[kind.nameField]).trim();
      // The question shows the name as typed, because it may not be saved yet.
      const name = nameIn(editing.store.getState().form) || nameIn(kind.formOf(selected));
      if (!(await ask(t('storyBible.shared.deleteConfirm', { name }), t('common.delete')))) return;
      try {
        const { projectId } = selected;
        const left = await changeLinks(projectId, request(selected.id)); // the record's links are deleted too
        editing.forget();
        kind.list(projectId).replace(left);
        setSelectedId((shown) => (shown === selected.id ? null : shown));
        showToast(texts.deleted, 'success');
      } catch (failure) {
        fail(failure, texts.deleteFailed);
      }
    },
    discard: () => {
      editing?.forget();
      setEditing(null);
    },
  };
}
