import type { TagAssignmentEdit, TagOwner, TagRecord } from '../../../shared/records';

/**
 * `import { TagAssignmentField } from './'`
 * Without `onChange` the field saves by itself. With it, it hands out an edit that the record around it puts into its
 * form and sends as `tagEdit` with its own save; null: the tags are as stored. Key the field by the record's id and
 * `updatedAt`, so that it reads the tags anew after the save.
 */
export interface TagAssignmentFieldProperties {
  /** With exactly these three fields. `entityId` is null while the record is being made. */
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
  /** For cards: cut short, with the whole name as its title. */
  compact?: boolean;
  onRemove?(): void;
  disabled?: boolean;
  /** Its page cannot be opened now, but it can be taken off. */
  navigationDisabled?: boolean;
}

export interface TagChipListProperties {
  tags: readonly TagChipProperties['tag'][];
  /** Shown at most; the rest is counted. */
  limit?: number;
  interactive?: boolean;
}
