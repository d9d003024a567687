/*
 * Groups some of a character's plain-text fields into lists, sets how many lines a field gets
 * while it is written, and tells whether a group holds any text.
 */
import type { CharacterRecord } from '../../../shared/records';

/** The fields of a profile that hold plain text. */
export type ProfileField =
  | 'description'
  | 'appearance'
  | 'personality'
  | 'goals'
  | 'fears'
  | 'flaws'
  | 'need'
  | 'wound'
  | 'lie'
  | 'arc'
  | 'povNotes'
  | 'dialogueSample'
  | 'age'
  | 'gender'
  | 'pronouns'
  | 'occupation'
  | 'affiliation'
  | 'languagesCulture'
  | 'strengths'
  | 'mannerisms'
  | 'wardrobe'
  | 'secrets'
  | 'continuityNotes';

export const MOTIVATION: readonly ProfileField[] = ['goals', 'fears', 'flaws', 'need', 'wound', 'lie'];
/**
 * `linesOf` reads this list too, so a field added here also shrinks to one line.
 */
export const DETAILS: readonly ProfileField[] = [
  'age',
  'gender',
  'pronouns',
  'occupation',
  'affiliation',
  'languagesCulture',
];
export const SUPPORTING: readonly ProfileField[] = ['strengths', 'mannerisms', 'wardrobe', 'secrets'];

/** How many lines a field has while it is written; the details have one. */
export const linesOf = (field: ProfileField): number => {
  if (DETAILS.includes(field)) return 1;
  return ['arc', 'povNotes', 'description'].includes(field) ? 4 : 3;
};

/**
 * Without `?? ''`, null and undefined would become the words "null" and "undefined" and count as
 * text. The number 0 isn't blank.
 */
export const isBlank = (value: unknown): boolean => String(value ?? '').trim() === '';

/**
 * One field with text is enough; an empty list gives false.
 */
export const isFilled = (character: CharacterRecord, fields: readonly ProfileField[]): boolean =>
  fields.some((field) => !isBlank(character[field]));
