import type { CharacterRecord } from '../../../shared/records';
import { type CharacterForm, characterFormFromRecord } from './characterForm';

/** The draft of a character that is edited in its profile. */
export interface CharacterWorkspaceDraft {
  /** The character's ids when editing began. If its book has changed since, the draft can't be used for it any more. */
  owner: { projectId: string; characterId: string; manuscriptId: string | null };
  baseline: CharacterForm;
  form: CharacterForm;
  /** The formatted biography, once it was changed; `form` has its plain text. */
  biographyHtml?: string;
}

export const keptCharacterId = (characterId: string): string => `character ${characterId}`;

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

/** Whether a field differs from the record. The biography's formatting is compared by its rich-text field instead. */
export function characterWorkspaceDraftDirty(draft: CharacterWorkspaceDraft | null): boolean {
  if (!draft) return false;
  const { baseline, form } = draft;
  const { customFields: stored, ...fields } = baseline;
  return (
    form.tagEdit !== undefined ||
    (Object.keys(fields) as (keyof typeof fields)[]).some((field) => fields[field] !== form[field]) ||
    // A custom field that was emptied is stored as "", which differs from one that never had a value.
    [...Object.keys(stored), ...Object.keys(form.customFields)].some(
      (id) =>
        !Object.hasOwn(stored, id) ||
        !Object.hasOwn(form.customFields, id) ||
        stored[id] !== form.customFields[id],
    )
  );
}
