/*
 * Runs the editing of a character from opening a draft through its changes to a save, a cancel or
 * a navigation that has to wait. Everything that can change lies in one store, while the record,
 * the biography field and the texts are fetched from the page whenever an action needs them.
 * Changes are accepted only while the draft belongs to the character shown and no save is running.
 * The base class brings the leaving, and relies on the pending navigation, the dirty check and the
 * save found here.
 */
import type { CharacterRecord } from '../../../shared/records';
import type { EntityRichField } from '../../editor/richField/useEntityRichField';
import type { Translator } from '../../i18n';
import { withKeptForm } from '../../session/drafts';
import { GuardedDraft } from '../../session/navigation/guardedDraft';
import { createStore } from '../../session/observable';
import { isFieldWriting } from '../../session/unsavedWork';
import {
  type CharacterWorkspaceDraft,
  characterDraftBelongsTo,
  characterWorkspaceDraftDirty,
  createCharacterWorkspaceDraft,
  keptCharacterId,
} from './characterDraft';
import {
  type CharacterForm,
  characterSaveFailure,
  isHomeElsewhere,
  persistCharacterForm,
  validateCharacterForm,
} from './characterForm';

interface DraftState {
  draft: CharacterWorkspaceDraft | null;
  saving: boolean;
  error: string;
  /**
   * The form field that the error is about, or null if it concerns no single field.
   */
  errorField: keyof CharacterForm | null;
  /**
   * The navigation that waits for the user's decision, or null if none does.
   */
  pending: (() => void) | null;
}

/** The current state of the page, read anew for each action. */
export interface DraftSurroundings {
  /** The character whose profile is shown. */
  character: CharacterRecord | null;
  projectId: string;
  /** All characters of the project. */
  characters: readonly CharacterRecord[];
  biography: Pick<EntityRichField, 'disabled' | 'edited' | 'update' | 'project' | 'save'>;
  onSaved(record: CharacterRecord): void;
  t: Translator;
}

/**
 * Edits one character in its profile. Changes are kept until they are saved or discarded, also after a failed save or
 * an attempt to leave the page.
 */
export class CharacterDraftController extends GuardedDraft {
  readonly store = createStore<DraftState>({
    draft: null,
    saving: false,
    error: '',
    errorField: null,
    pending: null,
  });

  constructor(private readonly around: () => DraftSurroundings) {
    super();
  }

  /**
   * Kept in the store instead of a plain property, so that whoever watches the store learns when a
   * navigation starts or stops waiting.
   */
  get pending(): (() => void) | null {
    return this.store.getState().pending;
  }

  set pending(pending: (() => void) | null) {
    this.store.setState({ pending });
  }

  get saving(): boolean {
    return this.store.getState().saving;
  }

  /** The draft, if it belongs to the character that is shown. */
  private editable(): CharacterWorkspaceDraft | null {
    const { draft } = this.store.getState();
    return draft && belongsToShown(draft, this.around()) ? draft : null;
  }

  /**
   * Looks at the draft even if it no longer belongs to the character shown: its text is still
   * unsaved and must not vanish on leaving.
   */
  get dirty(): boolean {
    const { draft } = this.store.getState();
    return draft !== null && (characterWorkspaceDraftDirty(draft) || this.around().biography.edited);
  }

  /**
   * Does nothing if there is a draft already, so a repeated call can't overwrite what was typed.
   */
  begin = (): void => {
    const { draft, saving } = this.store.getState();
    const { character } = this.around();
    if (draft || saving || !character) return;
    const opened = withKeptForm(keptCharacterId(character.id), createCharacterWorkspaceDraft(character));
    this.store.setState({ draft: opened, error: '', errorField: null });
  };

  update = <Field extends keyof CharacterForm>(field: Field, value: CharacterForm[Field]): void => {
    const draft = this.editable();
    if (!draft || this.saving) return;
    // Copies the draft and the form instead of writing into them, which gives the store new
    // objects and leaves the baseline as it was for the dirty check.
    this.store.setState({ draft: { ...draft, form: { ...draft.form, [field]: value } } });
  };

  updateBiography = (html: string): void => {
    const { biography } = this.around();
    const draft = this.editable();
    if (!draft || this.saving || biography.disabled) return;
    biography.update(html);
    // The form takes the projected text, the draft the HTML itself, so both must be set together
    // to describe the same biography.
    const form = { ...draft.form, biography: biography.project(html) };
    this.store.setState({ draft: { ...draft, form, biographyHtml: html } });
  };

  cancel = (): void => {
    if (this.saving || isFieldWriting()) return;
    this.store.setState({ draft: null, error: '', errorField: null });
  };

  save = async (): Promise<boolean> => {
    const { draft, saving } = this.store.getState();
    if (!draft || saving || isFieldWriting()) return false;
    const { characters, biography, t } = this.around();
    const { projectId, characterId } = draft.owner;
    // Checked before validation, and with a message, since the user would otherwise not learn why
    // nothing is saved. The draft stays as it is.
    if (!this.editable()) {
      this.store.setState({ error: t('storyBible.characters.editOwnerChanged'), errorField: null });
      return false;
    }
    // The id goes along so that the character's own entry in the list isn't taken for a duplicate
    // name.
    const problem = validateCharacterForm(draft.form, characters, characterId);
    if (problem) {
      this.store.setState({ error: t(problem.key, problem.values), errorField: problem.field });
      return false;
    }
    // Must be set before the first wait: from here on update, cancel and a second save return at
    // once, so the draft can't change under the running save.
    this.store.setState({ saving: true, error: '', errorField: null });
    try {
      const failure = t('storyBible.characters.couldNotSave');
      const saved = await biography.save(
        (richField) => persistCharacterForm(projectId, draft.form, characterId, richField, failure),
        ({ character }) => character,
      );
      // A save that yields nothing counts as failed, and the catch below then keeps the draft.
      if (!saved) throw new Error(failure);
      // Fetches the surroundings again, as the page may have rendered anew while the save ran.
      this.around().onSaved(saved.character);
      // Both change in one step, so no one sees a draft that is saved already but can be edited
      // again.
      this.store.setState({ draft: null, saving: false });
      return true;
    } catch (failure) {
      const errorField = isHomeElsewhere(failure) ? 'homeLocationId' : null;
      this.store.setState({ error: characterSaveFailure(failure, t), errorField, saving: false });
      return false;
    }
  };

  sayUnsaved = (): void => {
    this.store.setState({ error: this.around().t('storyBible.characters.saveBeforeClosing') });
  };
}

/**
 * Compares the project with that of the page as well as that of the record, so a draft doesn't
 * match while the page has moved to another project but still holds the old character.
 */
export const belongsToShown = (
  draft: CharacterWorkspaceDraft,
  { character, projectId }: Pick<DraftSurroundings, 'character' | 'projectId'>,
): boolean =>
  character !== null && draft.owner.projectId === projectId && characterDraftBelongsTo(draft, character);
