/**
 * What the screens of the story bible are made of. Lists of roles and states: `CHARACTER_ROLES`,
 * `CHARACTER_STORY_STATUSES`, `PLACE_STATUSES` of shared/records; colours: shared/storybible/storyBibleColors.
 */

/** Selects: a role or a state, the book of a record, and how a book is called there. */
export { BookSelect, useBookNames } from './BookSelect';
/** Part of a profile in edit mode: name, role, portrait and so on, or with `pointers` home and appearances. */
export {
  type CharacterIdentityEditor,
  CharacterProfileIdentityFields,
} from './CharacterProfileIdentityFields';
/** The row of colours. */
export { ColorSwatches } from './ColorSwatches';
/** The project's own fields and where their definitions are kept. */
export {
  type CustomFieldDef,
  readStoryBibleCustomFieldDefinitions,
  saveStoryBibleCustomFieldDefinitions,
} from './customFieldStore';
export { CharacterExtendedFieldsSection, LocationExtendedFieldsSection } from './ExtendedFieldsSection';
/** The catalogue key of a field's label, by the record's field name. */
export { storyBibleFieldLabel } from './fieldTexts';
export { StatusSelect } from './StatusSelect';
/** A group of fields under a heading that folds. */
export { StoryBibleCollapsibleSection } from './StoryBibleCollapsibleSection';
export { StoryBibleCustomFieldsSection } from './StoryBibleCustomFieldsSection';
/** The picture of a record, or the first letters of its name on its colour. */
export { StoryBibleEntityAvatar } from './StoryBibleEntityAvatar';
/** The same as a button that changes the picture, and its dialog. */
export { StoryBiblePortraitPicker } from './StoryBiblePortraitPicker';
/** Names and titles in the order of the author's language. */
export { byName, byTitle, compareTexts } from './sorting';
