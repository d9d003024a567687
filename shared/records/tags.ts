import type { DocumentType, TagColorKey } from './enumerations';

export interface TagRecord {
  id: string;
  name: string;
  normalizedName: string;
  colorKey: TagColorKey;
  createdAt: string;
  updatedAt: string;
}

export type TagEntityType =
  | 'document'
  | 'character'
  | 'location'
  | 'timeline_event'
  | 'item'
  | 'organization'
  | 'secret'
  | 'author'
  | 'reference';

export interface TagAssignmentRecord {
  tagId: string;
  entityType: TagEntityType;
  entityId: string;
  createdAt: string;
}

export interface TagListEntry extends TagRecord {
  usageCount: number;
  typeCounts: Partial<Record<TagEntityType, number>>;
}

export interface TagOwner {
  entityType: TagEntityType;
  projectId: string;
  /** null for an entity that has not been saved yet. */
  entityId: string | null;
}

export interface TagAssignmentState {
  workspacePath: string;
  tags: TagListEntry[];
  /** The record's free-text tags from an older version that could not be converted. */
  legacyIssues: string[];
  assignedIds: string[];
}

/** New tags for a record. Refused if its tags are no longer `expectedIds`: a change since then would be lost. */
export interface TagAssignmentEdit {
  workspacePath: string;
  owner: TagOwner;
  expectedIds: string[];
  tagIds: string[];
}

export interface TaggedEntity {
  entityType: TagEntityType;
  entityId: string;
  group: string;
  name: string;
  projectId: string | null;
  books: { id: string; title: string }[];
  available: boolean;
  coverImagePath?: string;
  imageMediaId?: string;
  documentType?: DocumentType;
}

export interface TagDetail {
  tag: TagRecord & { usageCount: number };
  entities: TaggedEntity[];
  books: { id: string; title: string }[];
}

/** A free-text tag of an older version that could not be converted automatically. */
export interface LegacyTagIssue {
  action: 'SKIP' | 'INVALID_EMPTY' | 'CONFLICT' | 'UNSUPPORTED_TARGET';
  entityType: TagEntityType;
  entityId: string;
  value: string;
  reason?: string;
}

export interface LegacyUpgradeReview {
  status: 'not-evaluated' | 'complete' | 'exceptions';
  issues: (LegacyTagIssue & { name: string })[];
}

export type TagApiError = 'duplicate' | 'name' | 'color' | 'missing' | 'workspace' | 'failed';
export type TagApiResult<T> = { ok: true; value: T } | { ok: false; error: TagApiError };
