/**
 * The form fields that the pages of the story bible share. Roles and statuses are defined in shared/records
 * (`CHARACTER_ROLES`, `CHARACTER_STORY_STATUSES`, `PLACE_STATUSES`), colours in shared/storybible/storyBibleColors.
 */

export { BookSelect, useBookNames } from './BookSelect';
export {
  type CharacterIdentityEditor,
  CharacterProfileIdentityFields,
} from './CharacterProfileIdentityFields';
export { ColorSwatches } from './ColorSwatches';
export {
  type CustomFieldDef,
  readStoryBibleCustomFieldDefinitions,
  saveStoryBibleCustomFieldDefinitions,
} from './customFieldStore';
export { CharacterExtendedFieldsSection, LocationExtendedFieldsSection } from './ExtendedFieldsSection';
export { storyBibleFieldLabel } from './fieldTexts';
export { StatusSelect } from './StatusSelect';
export { StoryBibleCollapsibleSection } from './StoryBibleCollapsibleSection';
export { StoryBibleCustomFieldsSection } from './StoryBibleCustomFieldsSection';
export { StoryBibleEntityAvatar } from './StoryBibleEntityAvatar';
export { StoryBiblePortraitPicker } from './StoryBiblePortraitPicker';
export { byName, byTitle, compareTexts } from './sorting';
