/** The components that show a record's tags and change them. */

export { type TagSwatchMap, useTagSwatches } from './swatches';
export { TagAssignmentField } from './TagAssignmentField';
export { TagChip, TagChipList } from './TagChip';
export { TAG_CHANGED_EVENT, useTagsEnabled } from './tagEvents';
