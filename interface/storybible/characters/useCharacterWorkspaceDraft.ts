import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { CharacterRecord } from '../../../shared/records';
import { type EntityRichField, useEntityRichField } from '../../editor/richField/useEntityRichField';
import { useTranslation } from '../../i18n';
import { useKeptForm } from '../../session/drafts';
import { useStore } from '../../session/observable';
import { useUnsavedForm } from '../../session/unsavedWork';
import { characterWorkspaceDraftDirty, keptCharacterId } from './characterDraft';
import { belongsToShown, CharacterDraftController, type DraftSurroundings } from './characterDraftController';
import type { CharacterForm } from './characterForm';

export interface CharacterDraftEditor
  extends Pick<
    CharacterDraftController,
    | 'updateBiography'
    | 'begin'
    | 'update'
    | 'cancel'
    | 'save'
    | 'requestLeave'
    | 'stay'
    | 'discardAndLeave'
    | 'saveAndLeave'
  > {
  /** null while no draft belongs to the character that is shown. */
  form: CharacterForm | null;
  /** There is a draft, even if its character isn't shown or has moved to another book. */
  editing: boolean;
  belongs: boolean;
  /** The id of the character being edited, whether it is shown or not. */
  ownerId: string | null;
  dirty: boolean;
  saving: boolean;
  error: string;
  errorField: keyof CharacterForm | null;
  saveDisabled: boolean;
  biography: EntityRichField;
  /** The author wanted to leave, and is being asked about the unsaved changes. */
  pending: boolean;
}

/** The draft of the characters page. If it has unsaved changes, the author is asked before leaving. */
export function useCharacterWorkspaceDraft(
  character: CharacterRecord | null,
  projectId: string,
  characters: readonly CharacterRecord[],
  onSaved: (record: CharacterRecord) => void,
): CharacterDraftEditor {
  const t = useTranslation();
  const surroundings = useRef<DraftSurroundings>(null as unknown as DraftSurroundings);
  const [session] = useState(() => new CharacterDraftController(() => surroundings.current));
  const { draft, saving, error, errorField, pending } = useStore(session.store, (state) => state);
  const biography = useEntityRichField(
    {
      entityType: 'character',
      fieldKey: 'biography',
      entityId: draft?.owner.characterId ?? null,
      projectId: draft?.owner.projectId ?? projectId,
      manuscriptId: draft?.owner.manuscriptId ?? null,
    },
    draft?.baseline.biography ?? '',
    draft !== null,
  );
  useLayoutEffect(() => {
    surroundings.current = { character, projectId, characters, biography, onSaved, t };
  });

  useUnsavedForm(session);

  const belongs = draft !== null && belongsToShown(draft, { character, projectId });
  const dirty = draft !== null && (characterWorkspaceDraftDirty(draft) || biography.edited);
  useKeptForm(draft && keptCharacterId(draft.owner.characterId), dirty ? draft : null);
  useEffect(() => {
    const kept = session.store.getState().draft?.biographyHtml;
    if (biography.ready && kept !== undefined) session.updateBiography(kept);
  }, [session, biography.ready]);
  return {
    form: belongs ? draft.form : null,
    editing: draft !== null,
    belongs,
    ownerId: draft?.owner.characterId ?? null,
    dirty,
    saving,
    error: error || biography.error,
    errorField,
    saveDisabled: !belongs || !dirty || biography.disabled || saving,
    biography,
    pending: pending !== null,
    updateBiography: session.updateBiography,
    begin: session.begin,
    update: session.update,
    cancel: session.cancel,
    save: session.save,
    requestLeave: session.requestLeave,
    stay: session.stay,
    discardAndLeave: session.discardAndLeave,
    saveAndLeave: session.saveAndLeave,
  };
}
