/*
 * Holds the form of a character that isn't stored yet, from the first input to the saved record.
 * Plain fields live in `form`, while the biography also has a rich-text field of its own that
 * takes part in the save. Edits are handed to `useKeptForm`, and a kept form is read back when the
 * hook starts. A sketch by the AI is written into the biography, and its errors share one message
 * with those of saving.
 */
import { useEffect, useRef, useState } from 'react';
import type { CharacterRecord } from '../../../shared/records';
import { useEntityRichField } from '../../editor/richField/useEntityRichField';
import { useTranslation } from '../../i18n';
import { useKeptForm, withKeptForm } from '../../session/drafts';
import { isFieldWriting, useUnsavedForm } from '../../session/unsavedWork';
import {
  type CharacterForm,
  characterSaveFailure,
  createCharacterForm,
  persistCharacterForm,
  validateCharacterForm,
} from './characterForm';
import { buildCharacterSketchPrompt } from './sketchPrompt';

export function useNewCharacter({
  projectId,
  defaultBookId,
  allCharacters,
  onSaved,
}: {
  projectId: string;
  defaultBookId: string | null;
  allCharacters: readonly CharacterRecord[];
  onSaved(character: CharacterRecord): void;
}) {
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.characters.${key}`);
  // Created once and never replaced, because `form === blank` is the test for "nothing entered".
  const [blank] = useState(() => createCharacterForm(defaultBookId));
  const keptId = `new character ${projectId}`;
  const baseline = createCharacterForm(null); // not `blank`: another book may be preselected by now
  const [opened] = useState(() => withKeptForm(keptId, { baseline, form: blank, biographyHtml: '' }));
  const [form, setForm] = useState(opened.form);
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState('');
  const nameField = useRef<HTMLInputElement>(null);
  const biography = useEntityRichField(
    { entityType: 'character', fieldKey: 'biography', entityId: null, projectId, manuscriptId: null },
    '',
  );
  // Builds on the latest form, not on the one of this render: a sketch that arrives late must not
  // undo what was typed while it was being written.
  const update = <Field extends keyof CharacterForm>(field: Field, value: CharacterForm[Field]) =>
    setForm((before) => ({ ...before, [field]: value }));
  // The text goes to both places: the rich field shows and saves it, and the form keeps its plain
  // copy.
  const sketch = useSketch((written) => {
    biography.setPlain(written);
    update('biography', written);
  }, setError);
  const isBusy = isSaving || biography.saving;
  // Compares objects, not contents. `update` makes a new object, so a name typed and deleted again
  // still counts as unsaved.
  const formState = useUnsavedForm({ saving: isBusy, isUnsaved: () => isBusy || form !== blank });
  useKeptForm(keptId, form === blank ? null : { baseline, form, biographyHtml: biography.value });
  // Waits until the rich field is ready before putting the kept biography back. The form's other
  // fields need no such step, as `opened.form` is their first state.
  useEffect(() => {
    if (biography.ready && opened.biographyHtml) biography.update(opened.biographyHtml);
  }, [opened, biography.ready]);

  async function save() {
    if (isBusy || isFieldWriting()) return;
    // Only the first problem reported is shown, and the focus goes to the name whichever it is.
    // Nothing has been sent by then.
    const problem = validateCharacterForm(form, allCharacters);
    if (problem) {
      setError(t(problem.key, problem.values));
      nameField.current?.focus();
      return;
    }
    setSaving(true);
    setError('');
    try {
      const failure = text('couldNotSave');
      // The rich field runs the save itself and hands its content to the callback. The second
      // function tells it which part of the result is the record.
      const saved = await biography.save(
        (richField) => persistCharacterForm(projectId, form, undefined, richField, failure),
        ({ character }) => character,
      );
      // A missing result is thrown, so that it ends in the same message handling as a failed save.
      if (!saved) throw new Error(failure);
      onSaved(saved.character);
    } catch (failure) {
      setError(characterSaveFailure(failure, t));
    }
    setSaving(false);
  }

  return {
    form,
    update,
    biography,
    nameField,
    formState,
    isBusy,
    isSaving,
    error,
    save,
    isSketching: sketch.isRunning,
    // Built from the form as it is now, so unsaved notes count too.
    sketch: () => sketch.ask(buildCharacterSketchPrompt(form)),
  };
}

export type NewCharacter = ReturnType<typeof useNewCharacter>;

/** Has the AI write a character sketch. Its answer is dropped if the dialog was closed in the meantime. */
function useSketch(onWritten: (text: string) => void, onError: (message: string) => void) {
  const t = useTranslation();
  const [isRunning, setRunning] = useState(false);
  const isOpen = useRef(true);
  useEffect(() => {
    // Set again here because React's strict mode runs the cleanup once and then the effect again;
    // the ref would otherwise stay false and each answer would be dropped.
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  async function ask(prompt: string) {
    setRunning(true);
    onError('');
    let problem = '';
    let written = '';
    try {
      const answer = await window.lorewick.ai.generateText({ prompt });
      written = answer.text.trim();
      // An answer of nothing but spaces is a problem too, so it can't replace the biography with
      // nothing.
      if (!written) problem = 'emptyAiResponse';
    } catch {
      problem = 'couldNotGenerateSketch';
    }
    if (!isOpen.current) return;
    setRunning(false);
    if (problem) onError(t(`storyBible.characters.${problem}`));
    else onWritten(written);
  }
  return { isRunning, ask };
}
