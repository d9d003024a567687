import type { CharacterRecord } from '../../../shared/records';
import { type CharacterForm, characterFormFromRecord } from './characterForm';

/** A character while it is edited where it is read. */
export interface CharacterWorkspaceDraft {
  /** The record as it stood when editing began: in another book it is no longer the one being edited. */
  owner: { projectId: string; characterId: string; manuscriptId: string | null };
  baseline: CharacterForm;
  form: CharacterForm;
}

export function createCharacterWorkspaceDraft(record: CharacterRecord): CharacterWorkspaceDraft {
  const { id: characterId, projectId, manuscriptId } = record;
  return {
    owner: { projectId, characterId, manuscriptId },
    baseline: characterFormFromRecord(record),
    form: characterFormFromRecord(record),
  };
}

export const characterDraftBelongsTo = (
  { owner }: CharacterWorkspaceDraft,
  record: Pick<CharacterRecord, 'id' | 'projectId' | 'manuscriptId'>,
): boolean =>
  owner.characterId === record.id &&
  owner.projectId === record.projectId &&
  owner.manuscriptId === record.manuscriptId;

/** Whether a field differs from the record; for the formatted biography its own field knows. */
export function characterWorkspaceDraftDirty(draft: CharacterWorkspaceDraft | null): boolean {
  if (!draft) return false;
  const { baseline, form } = draft;
  const { customFields: stored, ...fields } = baseline;
  return (
    form.tagEdit !== undefined ||
    (Object.keys(fields) as (keyof typeof fields)[]).some((field) => fields[field] !== form[field]) ||
    // A field without a value and one that was emptied differ: only the second is stored.
    [...Object.keys(stored), ...Object.keys(form.customFields)].some(
      (id) =>
        !Object.hasOwn(stored, id) ||
        !Object.hasOwn(form.customFields, id) ||
        stored[id] !== form.customFields[id],
    )
  );
}
