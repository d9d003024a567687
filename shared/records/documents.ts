import type { ArticleKind, ManuscriptKind } from '../books/manuscriptKinds';
import type {
  ActivityKind,
  DocumentStatus,
  DocumentType,
  ManuscriptStatus,
  NoteColorId,
  ParagraphStyle,
  ProjectType,
  PublicationTarget,
  SceneType,
  SectionKind,
} from './enumerations';
import type { TagAssignmentEdit, TagRecord } from './tags';

export interface ProjectRecord {
  id: string;
  name: string;
  description: string | null;
  projectType: ProjectType;
  createdAt: string;
  updatedAt: string;
}

export interface DocumentRecord {
  id: string;
  projectId: string;
  parentId: string | null;
  type: DocumentType;
  title: string;
  content: string;
  status: DocumentStatus;
  sceneType: SceneType | null;
  sourceType: string | null;
  sourcePath: string | null;
  sourceUrl: string | null;
  wordCount: number;
  wordGoal: number | null;
  sortOrder: number;
  sectionKind: SectionKind | null;
  coverImagePath: string | null;
  paragraphStyle: ParagraphStyle | null;
  noteColorId: NoteColorId | null;
  /** A note's own tags, as comma-separated text. Tags that other records can have too are in `canonicalTags`. */
  tags: string | null;
  manuscriptKind: ManuscriptKind | null;
  manuscriptStatus: ManuscriptStatus;
  subtitle: string | null;
  publicationTarget: PublicationTarget | null;
  articleKind: ArticleKind | null;
  layoutSettings: string | null;
  createdAt: string;
  updatedAt: string;
  /** Spine and back cover images; on books only. */
  bookCoverPaths?: { spine: string | null; back: string | null };
  /** The document's tags that other records can have too; only set on documents in lists. */
  canonicalTags?: TagRecord[];
}

/** A document without its text, for features that need all documents of a project but not their texts. */
export type DocumentOutline = Omit<DocumentRecord, 'content'>;

export interface DocumentSaveInput {
  id: string;
  title?: string | null;
  subtitle?: string | null;
  content?: string;
  wordCount?: number;
  status?: DocumentStatus;
  sceneType?: SceneType | null;
  paragraphStyle?: ParagraphStyle | null;
  sourceUrl?: string | null;
  publicationTarget?: PublicationTarget | null;
  manuscriptKind?: ManuscriptKind | null;
  tagEdit?: TagAssignmentEdit;
}

/** The result of a change: the document, and its project's whole list, which replaces the caller's old one. */
export interface DocumentResult {
  document: DocumentRecord;
  documents: DocumentRecord[];
}

export interface BookStructureItem {
  id: string;
  parentId: string | null;
  sortOrder: number;
}

/** The number of files that an import has read so far, and of all that it will read. */
export interface ImportProgress {
  done: number;
  total: number;
}

export interface ActivityRecord {
  id: string;
  projectId: string;
  kind: ActivityKind;
  documentId: string | null;
  documentTitle: string;
  documentType: DocumentType | null;
  parentId: string | null;
  wordCount: number | null;
  /** The deleted document or image as JSON, for restoring it. Lists have "{}" in its place, to stay short. */
  restorePayload: string | null;
  restoredAt: string | null;
  createdAt: string;
}

export interface ActivityRestoreResult {
  activity: ActivityRecord;
  activities: ActivityRecord[];
  documents: DocumentRecord[];
}

export interface DocumentCommentRecord {
  id: string;
  projectId: string;
  documentId: string;
  body: string;
  excerpt: string;
  createdAt: string;
  updatedAt: string;
}

export interface DocumentRevisionRecord {
  id: string;
  documentId: string;
  title: string;
  content: string;
  wordCount: number;
  createdAt: string;
}

/** What the interface calls books and chapters, which depends on the project's type: a blog has posts. */
export interface Terminology {
  projectLabel: string;
  manuscript: string;
  manuscripts: string;
  chapter: string;
  chapters: string;
  newManuscript: string;
  newChapter: string;
  draftRoom: string;
}
