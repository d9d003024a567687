import { randomUUID } from 'node:crypto';
import { serializePartSettings } from '../../shared/books/bookStructure';
import type { DocumentRecord, SectionKind } from '../../shared/records';
import { getDocumentById, getDocuments, getNextSortOrder } from '../database/documents/read';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';

export interface ManuscriptImportItem {
  kind: 'part' | 'chapter' | 'section';
  title: string;
  content: string;
  wordCount: number;
  sectionKind?: SectionKind;
  /** For a chapter inside a part: the part's index in `items`. */
  parentPartIndex?: number;
  /** For a part whose label ("Part One") and title are separate in the source. */
  partMetadata?: { label: string; title: string; includeDescription: boolean };
}

/** What an import writes into a book: the parts, chapters and sections that a manuscript file holds. */
export interface ManuscriptImportPlan {
  sourceName: string;
  sourceType: 'md' | 'docx';
  /** The HTML of the whole file, for an import as a single chapter. */
  fallbackContent: string;
  /** The number of words in the whole file. */
  wordCount: number;
  items: ManuscriptImportItem[];
}

/** Adds a manuscript's parts, chapters and sections after the book's existing ones. */
export async function importBookManuscript(
  ws: WorkspaceDatabase,
  projectId: string,
  manuscriptId: string,
  plan: ManuscriptImportPlan,
  mode: 'detected' | 'single-chapter',
): Promise<DocumentRecord[]> {
  const book = getDocumentById(ws, manuscriptId);
  if (book.type !== 'manuscript' || book.projectId !== projectId) {
    throw new Error('The selected Book is not available in this workspace.');
  }
  const whole: ManuscriptImportItem = {
    kind: 'chapter',
    title: plan.sourceName,
    content: plan.fallbackContent,
    wordCount: plan.wordCount,
  };
  const items = mode === 'detected' && plan.items.length ? plan.items : [whole];
  const now = new Date().toISOString();
  ws.database.savepoint(() => {
    const parts = new Map<number, string>();
    items.forEach((item, index) => {
      const part = item.kind === 'chapter' ? item.parentPartIndex : undefined;
      const parentId = part === undefined ? manuscriptId : parts.get(part);
      if (!parentId) throw new Error('Invalid imported Part hierarchy.');
      const id = writeItem(ws, item, { projectId, parentId, sourceType: plan.sourceType, now });
      if (item.kind === 'part') parts.set(index, id);
    });
  });
  await ws.persist();
  return getDocuments(ws, projectId);
}

function writeItem(
  ws: WorkspaceDatabase,
  { kind, title, content, wordCount, sectionKind, partMetadata }: ManuscriptImportItem,
  context: { projectId: string; parentId: string; sourceType: string; now: string },
): string {
  const id = randomUUID();
  const part = kind === 'part' ? partMetadata : undefined;
  ws.database.run(
    `INSERT INTO documents (id, project_id, parent_id, type, title, content, status, source_type, word_count,
       sort_order, section_kind, subtitle, layout_settings, created_at, updated_at)
     VALUES (:id, :projectId, :parentId, :type, :title, :content, 'draft', :sourceType, :words,
       :sortOrder, :sectionKind, :subtitle, :settings, :now, :now)`,
    {
      ':id': id,
      ':projectId': context.projectId,
      ':parentId': context.parentId,
      ':type': kind,
      ':title': part?.label ?? title,
      ':content': content,
      ':sourceType': context.sourceType,
      ':words': kind === 'part' ? 0 : wordCount,
      ':sortOrder': getNextSortOrder(ws, context.projectId, context.parentId),
      ':sectionKind': sectionKind ?? null,
      ':subtitle': part?.title || null,
      ':settings': part ? serializePartSettings(null, part.includeDescription) : null,
      ':now': context.now,
    },
  );
  return id;
}
