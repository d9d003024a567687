import type { Database, Value } from '../database/engine';
import { type PortableData, rowsOf } from './data';
import { isRecord, type PortableRow, titleFor } from './format';
import { archivedActivities, validateData } from './validate';

/** Metadata of the revisions of deleted documents, by the id of the note that now contains the revision's text. */
export type ArchiveMap = Map<string, Record<string, unknown>>;

interface ArchiveNote {
  id: string;
  projectId: Value | undefined;
  title: string;
  content: string;
  time: Value | undefined;
  layoutSettings?: object;
}

/** Makes a note for archived content, with the columns that every document needs. */
export const archiveNote = ({
  id,
  projectId,
  title,
  content,
  time,
  layoutSettings,
}: ArchiveNote): PortableRow => ({
  id,
  project_id: projectId ?? null,
  parent_id: null,
  type: 'note',
  title,
  content,
  status: 'draft',
  created_at: time ?? null,
  updated_at: time ?? null,
  sort_order: 0,
  ...(layoutSettings && { layout_settings: JSON.stringify(layoutSettings) }),
});

const DOCUMENT_FACTS = ['id', 'projectId', 'parentId', 'type', 'title', 'createdAt', 'updatedAt'];

/** Revisions of deleted documents become notes, since a revision cannot stand without its document. */
export function archiveDeletedRevisions(data: PortableData, db: Database): ArchiveMap {
  const documents = new Set(rowsOf(data, 'documents').map(({ id }) => id));
  const deletions = deletionsIn(db);
  const archive: ArchiveMap = new Map();
  const isLive = (revision: PortableRow) => documents.has(revision.document_id ?? null);
  const revisions = rowsOf(data, 'document_revisions');
  const notes = revisions
    .filter((revision) => !isLive(revision))
    .map((revision) => {
      const { content, ...facts } = revision;
      const id = `portable-revision:${revision.id}`;
      const provenance = {
        targetState: 'deleted-or-missing',
        revision: facts,
        ...deletions.get(`${revision.project_id}:${revision.document_id}`),
      };
      archive.set(id, provenance);
      return archiveNote({
        id,
        projectId: revision.project_id,
        title: `Archived revision: ${titleFor(revision)}`,
        content: String(content ?? ''),
        time: revision.created_at,
        layoutSettings: { portableRevision: provenance },
      });
    });
  data.document_revisions = revisions.filter(isLive);
  data.documents = [...rowsOf(data, 'documents'), ...notes];
  validateData(data);
  return archive;
}

/** Facts about each deleted document and its deletion, from the activity log, by "project id:document id". */
function deletionsIn(db: Database): Map<string, { document: object; deletion: object }> {
  const deletions = new Map<string, { document: object; deletion: object }>();
  for (const { id, kind, project_id, document_id, created_at, restore_payload } of archivedActivities(db)) {
    const key = `${project_id}:${document_id}`;
    if (kind !== 'deleted' || deletions.has(key)) continue;
    const payload: unknown = JSON.parse(String(restore_payload));
    const facts = isRecord(payload)
      ? Object.entries(payload).filter(([name]) => DOCUMENT_FACTS.includes(name))
      : [];
    deletions.set(key, {
      document: Object.fromEntries(facts),
      deletion: { activityId: id, createdAt: created_at },
    });
  }
  return deletions;
}
