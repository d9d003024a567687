/** Tags wherever they are shown or given. */

export { type TagSwatchMap, useTagSwatches } from './swatches';
export { TagAssignmentField } from './TagAssignmentField';
export { TagChip, TagChipList } from './TagChip';
export { TAG_CHANGED_EVENT, TAG_OPEN_EVENT, useTagsEnabled, useTagWorkspace } from './tagEvents';
export type {
  TagAssignmentFieldProperties,
  TagChipListProperties,
  TagChipProperties,
} from './tagProperties';
