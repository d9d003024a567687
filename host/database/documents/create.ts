/*
 * Adds documents to a project and enters each addition in the activity log. A request passes
 * through `createWorkspaceDocument`, which checks a note's parent, settles title and article kind,
 * and stores the row through `writeNewDocument`. It then persists the change and reads the
 * project's list back for the reply. The parent check comes before the insert, so a refused note
 * leaves neither a row nor a log entry.
 */
import type { DocumentRecord, DocumentResult } from '../../../shared/records';
import { logDocumentActivity } from '../history/activity';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { insertDocument, type NewDocument } from './insert';
import { findDocumentNode, withProjectList } from './read';

/** As `insertDocument`, but also adds an entry to the activity log. */
export function writeNewDocument(ws: WorkspaceDatabase, fields: NewDocument): DocumentRecord {
  const document = insertDocument(ws, fields);
  logDocumentActivity(ws, 'created', document);
  return document;
}

const NOTE_PARENTS = ['manuscript', 'chapter', 'scene', 'article'];

/**
 * A parent that doesn't exist yields `undefined`, which fails the project comparison, so it throws
 * the same error as one of another project or type.
 */
export function requireNoteParent(ws: WorkspaceDatabase, projectId: string, parentId: string): void {
  const parent = findDocumentNode(ws, parentId);
  if (parent?.projectId === projectId && NOTE_PARENTS.includes(parent.type)) return;
  throw new Error('Notes can only link to a book, chapter, scene, or post in the same workspace.');
}

interface WorkspaceDocumentInput {
  projectId: string;
  type: string;
  parentId?: string | null;
  title?: string | null;
  sourceUrl?: string | null;
  articleKind?: string | null;
}

/** Creates a note, a research document or an article. */
async function createWorkspaceDocument(
  ws: WorkspaceDatabase,
  input: WorkspaceDocumentInput,
): Promise<DocumentResult> {
  const { projectId, type, parentId, sourceUrl = null } = input;
  if (type === 'note' && parentId) requireNoteParent(ws, projectId, parentId);
  // `??` replaces a missing kind, not an empty string. A kind passed for a note or research
  // document is dropped.
  const articleKind = type === 'article' ? (input.articleKind ?? 'blog') : null;
  const { id } = writeNewDocument(ws, {
    projectId,
    type,
    parentId: parentId || null,
    title: input.title?.trim() || defaultTitle(type, articleKind),
    sourceUrl,
    articleKind,
  });
  await ws.persist();
  return withProjectList(ws, id);
}

function defaultTitle(type: string, articleKind: string | null): string {
  if (type === 'note') return 'New Note';
  if (type === 'article') return articleKind === 'newsletter' ? 'New Issue' : 'New Post';
  return 'New Research';
}

export const documentCreation = { coordinated: { createWorkspaceDocument }, direct: {} };
