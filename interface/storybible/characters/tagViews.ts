/**
 * What characters need of the tags' own folder.
 */
import type { ComponentType } from 'react';
import type { TagAssignmentEdit, TagOwner, TagRecord } from '../../../shared/records';
import { TagAssignmentField, TagChip } from '../../library/tags';

interface TagViewProperties {
  /** Draws nothing while tags are switched off. Plain, it is no button. */
  TagChip: { tag: TagRecord; interactive?: boolean };
  /** With `onChange` it stores nothing itself: the edit goes with the record's own save. */
  TagAssignmentField: {
    owner: TagOwner;
    value: TagAssignmentEdit | undefined;
    onChange(edit: TagAssignmentEdit | null): void;
    disabled?: boolean;
  };
}

export const tagViews: { [Name in keyof TagViewProperties]: ComponentType<TagViewProperties[Name]> | null } =
  {
    TagChip,
    TagAssignmentField,
  };
