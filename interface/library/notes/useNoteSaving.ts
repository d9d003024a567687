import { useLayoutEffect, useRef, useState } from 'react';
import type { DocumentRecord } from '../../../shared/records';
import { workspaceAutosave } from '../../editor/saving/workspaceAutosave';
import { useTranslation } from '../../i18n';
import { useToast } from '../../ui/toasts';
import { NoteText } from './noteText';

type SaveState = 'saved' | 'unsaved' | 'saving';

/** Connects the editor of one note to the autosave that all notes in the right sidebar share. */
export function useNoteSaving(
  note: DocumentRecord,
  databasePath: string | null,
  onDocumentSaved: (document: DocumentRecord) => void,
) {
  const t = useTranslation();
  const { showToast } = useToast();
  const [state, setState] = useState<SaveState>('saved');
  const [hasFailed, setHasFailed] = useState(false);
  const latest = useRef({ onDocumentSaved, t });
  latest.current = { onDocumentSaved, t };

  const [{ autosave, text }] = useState(() => {
    const autosave = workspaceAutosave(databasePath ?? '', 'rail');
    const text = new NoteText(t('ai.chapterNotes.body'), () => {
      autosave.saving.edited();
      setState('unsaved');
    });
    return { autosave, text };
  });
  const { saving } = autosave;

  useLayoutEffect(() => {
    let isShown = true;
    autosave.open(text, {
      onSaving: (id) => id === note.id && setState('saving'),
      onSaved(saved) {
        latest.current.onDocumentSaved(saved);
        // Text typed during the save is saved at once, without another debounce.
        if (isShown && saved.id === note.id && saving.isUnsaved(note.id)) void saving.flush();
      },
      onFailed() {
        if (isShown && saving.isUnsaved(note.id)) setHasFailed(true);
        // The note is closed, so a toast shows the error instead of its status line. The text is kept.
        else showToast(latest.current.t('ai.chapterNotes.error'), 'error', { dedupeKey: 'noteSaveFailed' });
      },
      onSettled() {
        if (!isShown) return;
        const isUnsaved = saving.isUnsaved(note.id);
        setState(isUnsaved ? 'unsaved' : 'saved');
        if (!isUnsaved) setHasFailed(false);
      },
    });
    return () => {
      isShown = false;
      void autosave.close();
      text.destroy();
    };
  }, [autosave, saving, text, showToast, note.id]);

  useLayoutEffect(() => saving.show(note), [saving, note]);

  return {
    saving,
    editor: text.editor,
    state,
    hasFailed,
    setTitle(title: string) {
      saving.setField('title', title);
      setState('unsaved');
    },
    async saveNow() {
      await saving.flush();
      setHasFailed(saving.isUnsaved(note.id));
    },
  };
}
