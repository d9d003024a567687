/*
 * Turns a partial record into a single INSERT and returns the document as the database then holds
 * it. `COLUMNS` translates field names into column names and also decides which fields are
 * written; its type requires an entry for each stored field. Reading the row back gives the caller
 * the column defaults as well. Logging and persisting are left to the callers.
 */
import { randomUUID } from 'node:crypto';
import type { DocumentRecord } from '../../../shared/records';
import type { Value } from '../engine';
import { getProjectById } from '../projects';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { getDocumentById } from './read';

/**
 * The two excluded fields are worked out when a document is read and have no column.
 */
type StoredField = Exclude<keyof DocumentRecord, 'bookCoverPaths' | 'canonicalTags'>;

const COLUMNS: Record<StoredField, string> = {
  id: 'id',
  projectId: 'project_id',
  parentId: 'parent_id',
  type: 'type',
  title: 'title',
  content: 'content',
  status: 'status',
  sceneType: 'scene_type',
  sourceType: 'source_type',
  sourcePath: 'source_path',
  sourceUrl: 'source_url',
  wordCount: 'word_count',
  wordGoal: 'word_goal',
  sortOrder: 'sort_order',
  sectionKind: 'section_kind',
  coverImagePath: 'cover_image_path',
  paragraphStyle: 'paragraph_style',
  noteColorId: 'note_color',
  tags: 'tags',
  manuscriptKind: 'manuscript_kind',
  manuscriptStatus: 'manuscript_status',
  subtitle: 'subtitle',
  publicationTarget: 'publication_target',
  articleKind: 'article_kind',
  layoutSettings: 'layout_settings',
  createdAt: 'created_at',
  updatedAt: 'updated_at',
};

/** The fields to store. Missing ones get the defaults of their columns. */
export type NewDocument = Partial<Record<StoredField, Value>> & {
  projectId: string;
  type: string;
  title: string;
};

/** Inserts a document. Throws if its project doesn't exist, because then no list would ever show the document. */
export function insertDocument(ws: WorkspaceDatabase, fields: NewDocument): DocumentRecord {
  getProjectById(ws, fields.projectId);
  const now = new Date().toISOString();
  // `fields` is spread last, so an id or a time given by the caller replaces the generated one.
  const document = { id: randomUUID(), createdAt: now, updatedAt: now, ...fields };
  // Undefined leaves the column out, so its default applies; null counts as given and is stored as
  // NULL.
  const given = (Object.keys(COLUMNS) as StoredField[]).filter((field) => document[field] !== undefined);
  ws.database.run(
    `INSERT INTO documents (${given.map((field) => COLUMNS[field]).join(', ')})
     VALUES (${given.map((field) => `:${field}`).join(', ')})`,
    Object.fromEntries(given.map((field) => [`:${field}`, document[field] ?? null])),
  );
  return getDocumentById(ws, String(document.id));
}
