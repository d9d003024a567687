/*
 * Describes the author's collected references, such as words, phrases and excerpts, and how they
 * are listed, saved and tied to books and story records. A list request combines a scope with
 * filters and paging, and its answer holds shortened entries instead of whole records. Saving
 * sends the text fields in full. A mention points to its target by project, manuscript, entity
 * type and id; the candidate and resolved forms add what is needed to show it.
 */
import type { ManuscriptKind } from '../books/manuscriptKinds';
import type { DocumentType, LinkEntityType, ReferenceType } from './enumerations';

export interface ReferenceBookRecord {
  id: string;
  title: string;
  projectId: string;
  projectName: string;
}

export interface ReferenceEntryRecord {
  id: string;
  type: ReferenceType;
  content: string;
  contentFormat: 'plain' | 'html';
  title: string;
  source: string;
  attribution: string;
  context: string;
  favorite: boolean;
  bookIds: string[];
  createdAt: string;
  updatedAt: string;
}

/**
 * Checking `kind` narrows the union: only a "book" scope has `projectId` and `manuscriptId`.
 * `ReferenceListInput` keeps this distinction.
 */
export type ReferenceScope =
  | { workspacePath: string; kind: 'workspace' }
  | { workspacePath: string; kind: 'book'; projectId: string; manuscriptId: string };

export type ReferenceListInput = ReferenceScope & {
  type?: ReferenceType;
  query?: string;
  favorites?: boolean;
  /** Filters the entries by book: a book's id, "unassociated" for those without a book, or "all". */
  association?: string;
  sort?: 'updated' | 'newest' | 'title';
  limit?: number;
  offset?: number;
};

/**
 * Leaves out `content`, `source`, `attribution` and `context`, so an entry can't be saved back as
 * it is: `ReferenceSaveInput` requires all four.
 */
export interface ReferenceListEntry
  extends Pick<
    ReferenceEntryRecord,
    'id' | 'type' | 'title' | 'favorite' | 'bookIds' | 'createdAt' | 'updatedAt'
  > {
  displayTitle: string;
  preview: string;
}

export interface ReferenceListPage {
  entries: ReferenceListEntry[];
  total: number;
  limit: number;
  offset: number;
}

export interface ReferenceSaveInput
  extends Pick<ReferenceEntryRecord, 'type' | 'content' | 'title' | 'source' | 'attribution' | 'context'> {
  workspacePath: string;
  id?: string;
  contentFormat?: 'plain' | 'html';
  favorite: boolean;
  bookIds: string[];
}

export interface ReferenceMentionTarget {
  projectId: string;
  manuscriptId: string;
  entityType: LinkEntityType;
  entityId: string;
}

export interface ReferenceMentionCandidate extends ReferenceMentionTarget {
  id: string;
  label: string;
  color?: string;
  documentType?: DocumentType;
  manuscriptKind?: ManuscriptKind | null;
  bookTitle: string;
  projectName: string;
}

export interface ResolvedReferenceMention extends ReferenceMentionTarget {
  label: string;
  documentType?: DocumentType;
}
