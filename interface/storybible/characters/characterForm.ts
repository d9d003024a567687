import type {
  CharacterRecord,
  CharacterSaveInput,
  RichFieldEdit,
  TagAssignmentEdit,
} from '../../../shared/records';
import { blankCharacter, noTexts } from '../../../shared/storybible/recordFields';
import { storyBibleColorOptions } from '../../../shared/storybible/storyBibleColors';
import { hostSentence, type TextParams, type Translator } from '../../i18n';
import { storyList } from '../../session/storyLists';

const POINTERS = [
  'manuscriptId',
  'portraitMediaId',
  'firstAppearanceDocId',
  'lastAppearanceDocId',
  'homeLocationId',
] as const;
type Pointer = (typeof POINTERS)[number];

type Fixed = 'id' | 'projectId' | 'createdAt' | 'updatedAt' | 'canonicalTags';

/** A character as the author edits it. Ids of other records are "" instead of null. */
export type CharacterForm = Omit<CharacterRecord, Fixed | Pointer> &
  Record<Pointer, string> & { tagEdit?: TagAssignmentEdit };

export const createEmptyCharacterForm = (defaultColor: string): CharacterForm => ({
  ...blankCharacter,
  ...noTexts(POINTERS),
  name: '',
  color: defaultColor,
  storyStatus: 'alive',
  customFields: {},
});

/** The form of a new character, with its book preselected. */
export const createCharacterForm = (defaultBookId: string | null): CharacterForm => ({
  ...createEmptyCharacterForm(storyBibleColorOptions[0]),
  manuscriptId: defaultBookId ?? '',
});

export function characterFormFromRecord(record: CharacterRecord): CharacterForm {
  const form = createEmptyCharacterForm(record.color);
  const fields = Object.keys(form) as (keyof CharacterForm & keyof CharacterRecord)[];
  const stored = Object.fromEntries(fields.map((field) => [field, record[field] ?? '']));
  return { ...form, ...stored, customFields: { ...record.customFields } };
}

/** What a save sends: every field, because the host clears missing ones. Without an id it creates a character. */
export function characterSaveInputFromForm(
  projectId: string,
  { tagEdit, ...form }: CharacterForm,
  id?: string,
): CharacterSaveInput {
  const pointers = Object.fromEntries(POINTERS.map((field) => [field, form[field] || null]));
  return { ...(tagEdit && { tagEdit }), ...(id && { id }), projectId, ...form, ...pointers };
}

export async function persistCharacterForm(
  projectId: string,
  form: CharacterForm,
  id: string | undefined,
  richField: RichFieldEdit | undefined,
  failureMessage: string,
) {
  const input = characterSaveInputFromForm(projectId, form, id);
  const result = await window.lorewick.characters.save({ ...input, ...(richField && { richField }) });
  if (!result) throw new Error(failureMessage);
  storyList('character', projectId).keep(result.character);
  return result;
}

/** Whether a save has failed because the home location belongs to another book than the character now does. */
export const isHomeElsewhere = (failure: unknown): boolean =>
  String(failure).includes('LOCATION_SCOPE_INVALID');

/** The message that tells the author why a save has failed. */
export function characterSaveFailure(failure: unknown, t: Translator): string {
  const message = failure instanceof Error ? failure.message : '';
  if (message.includes('TAGS_')) return t('tags.assignmentFailed');
  if (message.includes('Book not found')) return t('storyBible.locations.invalidScope');
  if (isHomeElsewhere(failure))
    return `${t('storyBible.fields.homeLocation')}: ${t('storyBible.locations.invalidScope')}`;
  return hostSentence(failure, t('storyBible.characters.couldNotSave'));
}

interface CharacterFormProblem {
  field: keyof CharacterForm;
  /** The translation key of the error message. */
  key: string;
  values?: TextParams;
}

const comparable = (name: string): string => name.trim().toLowerCase();

/** Names must be unique within a book, and among the characters of no book. */
export function validateCharacterForm(
  form: CharacterForm,
  characters: readonly CharacterRecord[],
  id?: string,
): CharacterFormProblem | null {
  const name = comparable(form.name);
  if (!name) return { field: 'name', key: 'storyBible.characters.nameRequired' };
  const namesake = characters.find(
    (other) =>
      other.id !== id && (other.manuscriptId ?? '') === form.manuscriptId && comparable(other.name) === name,
  );
  return namesake
    ? { field: 'name', key: 'storyBible.characters.duplicateName', values: { name: namesake.name } }
    : null;
}

/** Splits a text such as the aliases, which the author may separate by commas or line breaks. */
export const splitCharacterValues = (text: string): string[] =>
  text
    .split(/[,\r\n]/)
    .map((value) => value.trim())
    .filter(Boolean);
