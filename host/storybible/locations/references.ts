/*
 * Finds what refers to a location, to decide whether it may enter a book and to name its users in
 * error messages. The scope check narrows the ids to locations that really change book, then looks
 * at characters, events and links project by project. Links are followed in both directions, and
 * the book of each far end is read from its row or, for a document, worked out from the project's
 * documents.
 */
import { documentIndex, resolveDocumentManuscriptId } from '../../../shared/books/documentBooks';
import type { LinkEntityType } from '../../../shared/records';
import { type DocumentNode, getDocumentNodes } from '../../database/documents/read';
import { nullableString } from '../../database/rows/readers';
import { TAG_ENTITY_TABLES } from '../../database/tags/rules';
import type { WorkspaceDatabase } from '../../database/workspaceDatabase';
import { getProjectLinks } from '../links';

/**
 * Throws if something outside the book refers to one of the locations that are to move into it: a character, an event,
 * or a linked record of another book. A move to the whole project (`null`) is always allowed.
 */
export function validateLocationScopeReferences(
  ws: WorkspaceDatabase,
  ids: readonly string[],
  manuscriptId: string | null,
): void {
  if (manuscriptId === null) return;
  // Locations already in the book drop out. If town is in b and inn in a, a move of both to b
  // leaves only inn to check. `IS NOT` keeps those of no book.
  const entering = ws.database.rows(
    `SELECT id, project_id FROM locations
     WHERE id IN (SELECT value FROM json_each(:ids)) AND manuscript_id IS NOT :book`,
    { ':ids': JSON.stringify(ids), ':book': manuscriptId },
  );
  // Grouped by project because both checks below read one project at a time.
  const projects = new Map<string, string[]>();
  for (const { id, project_id } of entering) {
    const projectId = String(project_id);
    projects.set(projectId, [...(projects.get(projectId) ?? []), String(id)]);
  }
  for (const [projectId, locations] of projects) {
    const hasOutsideReference =
      hasOutsidePointer(ws, projectId, locations, manuscriptId) ||
      hasOutsideLink(ws, projectId, { entering: new Set(locations), moved: new Set(ids), manuscriptId });
    // The names cover homes and primary places only. If a link or a listed event is the sole
    // cause, the message is the bare code.
    if (hasOutsideReference)
      throw new Error(`LOCATION_REFERENCED_SCOPE${nameUsers(ws, locations, manuscriptId)}`);
  }
}

const MOST_NAMES = 10;

/**
 * Names, as " (Ann, Bo)", the characters who have one of the locations as their home, and the events that happen there.
 * Those of `exceptBook` are left out. Returns "" if there are none.
 */
export function nameUsers(
  ws: WorkspaceDatabase,
  ids: readonly string[],
  exceptBook: string | null = null,
): string {
  // A null `:book` leaves nobody out. With a book given, `IS NOT` still names users of no book.
  // The search spans all projects, and without an ORDER BY the names come in no promised order.
  const users = ws.database.rows(
    `WITH used AS (SELECT value AS id FROM json_each(:ids)), users AS (
       SELECT name, manuscript_id, home_location_id AS place FROM characters
       UNION ALL SELECT title, manuscript_id, primary_location_id FROM timeline_events)
     SELECT name FROM users
     WHERE place IN used AND (:book IS NULL OR manuscript_id IS NOT :book) LIMIT ${MOST_NAMES}`,
    { ':ids': JSON.stringify(ids), ':book': exceptBook },
  );
  return users.length > 0 ? ` (${users.map(({ name }) => name).join(', ')})` : '';
}

/** Whether a character or event outside the book has one of the locations, or a location lists another book's event. */
const hasOutsidePointer = (
  ws: WorkspaceDatabase,
  projectId: string,
  locations: string[],
  manuscriptId: string,
): boolean =>
  ws.database.number(
    `WITH entering AS (SELECT value AS id FROM json_each(:ids))
     SELECT EXISTS (SELECT 1 FROM characters WHERE project_id = :projectId
                      AND home_location_id IN entering AND manuscript_id IS NOT :book)
         OR EXISTS (SELECT 1 FROM timeline_events WHERE project_id = :projectId
                      AND primary_location_id IN entering AND manuscript_id IS NOT :book)
         OR EXISTS (SELECT 1 FROM timeline_events WHERE project_id = :projectId AND manuscript_id <> :book
                      AND id IN (SELECT listed.value FROM locations,
                        json_each(iif(json_valid(timeline_event_ids), timeline_event_ids, '[]')) listed
                        WHERE locations.id IN entering))`,
    { ':ids': JSON.stringify(locations), ':projectId': projectId, ':book': manuscriptId },
  ) === 1;

/**
 * `entering` holds the locations that change book, `moved` all those in the operation, including
 * any already in the target book.
 */
function hasOutsideLink(
  ws: WorkspaceDatabase,
  projectId: string,
  { entering, moved, manuscriptId }: { entering: Set<string>; moved: Set<string>; manuscriptId: string },
): boolean {
  const bookOf = bookReader(ws, projectId);
  return getProjectLinks(ws, projectId).some(({ sourceType, sourceId, targetType, targetId }) => {
    const isEntering = (type: LinkEntityType, id: string) => type === 'location' && entering.has(id);
    const isOutside = (type: LinkEntityType, id: string) => {
      // The other end still has its old book in the database. Without this line, a link between
      // town and inn would stop them from moving together.
      if (type === 'location' && moved.has(id)) return false;
      const book = bookOf(type, id);
      // A record of no book belongs to the whole project and may be linked from any book.
      return book !== null && book !== manuscriptId;
    };
    // The cheap test for an entering location comes first, so links that touch none cause no
    // lookup of a book.
    return (
      (isEntering(sourceType, sourceId) && isOutside(targetType, targetId)) ||
      (isEntering(targetType, targetId) && isOutside(sourceType, sourceId))
    );
  });
}

function bookReader(ws: WorkspaceDatabase, projectId: string) {
  // Loaded at the first linked document and reused for the later ones, so a check without such
  // links never reads them.
  let documents: DocumentNode[] | undefined;
  return (type: LinkEntityType, id: string): string | null => {
    if (type !== 'document') {
      // The table name comes from a fixed map by record type; only the id is bound.
      const row = ws.database.first(`SELECT manuscript_id FROM ${TAG_ENTITY_TABLES[type]} WHERE id = :id`, {
        ':id': id,
      });
      return nullableString(row?.manuscript_id);
    }
    documents ??= getDocumentNodes(ws, projectId);
    const document = documentIndex(documents)(id);
    // A linked document that is not in the project ends the check with this error.
    if (!document) throw new Error(`Document not found: ${id}`);
    return resolveDocumentManuscriptId(document, documents);
  };
}
