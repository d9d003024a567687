import type { TagAssignmentEdit, TagOwner, TagRecord } from '../../../shared/records';

/**
 * Without `onChange` the field has its own "Save" button. With it, the form around it keeps the unsaved edit (null if
 * nothing has changed) and sends it as `tagEdit` when it saves the record. If the field stays mounted after the save,
 * it needs a `key` with the record's id and `updatedAt`, so that it reloads the tags.
 */
export interface TagAssignmentFieldProperties {
  /** The record whose tags these are. `entityId` is null for one that isn't created yet. */
  owner: TagOwner;
  value?: TagAssignmentEdit | null;
  onChange?(edit: TagAssignmentEdit | null): void;
  disabled?: boolean;
  readOnly?: boolean;
}

export interface TagChipProperties {
  tag: Pick<TagRecord, 'id' | 'name' | 'colorKey'>;
  /** A click opens the tag's page. */
  interactive?: boolean;
  /** Cuts off a long name; the tooltip shows all of it. */
  compact?: boolean;
  onRemove?(): void;
  disabled?: boolean;
  /** The tag's page can't be opened now, but the tag can be removed. */
  navigationDisabled?: boolean;
}

export interface TagChipListProperties {
  tags: readonly TagChipProperties['tag'][];
  /** How many tags are shown at most. The others are only counted. */
  limit?: number;
  interactive?: boolean;
}
