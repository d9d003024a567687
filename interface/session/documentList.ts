/**
 * Immutable updates of the session's document list. A record that did not change stays the same object, because views
 * compare by identity and render only what differs.
 */
import { documentIndex } from '../../shared/books/documentBooks';
import type { DocumentRecord } from '../../shared/records';

const COMPARED = [
  'id',
  'title',
  'subtitle',
  'content',
  'wordCount',
  'status',
  'sceneType',
  'paragraphStyle',
  'sourceUrl',
  'publicationTarget',
  'updatedAt',
  'noteColorId',
  'wordGoal',
  'coverImagePath',
  'manuscriptStatus',
] as const satisfies (keyof DocumentRecord)[];

const documentRecordsShallowEqual = (left: DocumentRecord, right: DocumentRecord): boolean =>
  COMPARED.every((field) => left[field] === right[field]);

/** The host returns a saved record without its tags: takes them from the record in the list. */
const withHeldTags = (held: DocumentRecord, next: DocumentRecord): DocumentRecord =>
  next.canonicalTags || !held.canonicalTags ? next : { ...next, canonicalTags: held.canonicalTags };

export const patchDocumentInList = (
  documents: DocumentRecord[],
  document: DocumentRecord,
): DocumentRecord[] =>
  documents.some(({ id }) => id === document.id)
    ? documents.map((held) => (held.id === document.id ? withHeldTags(held, document) : held))
    : documents;

/** Replaces records in the list. Updates of records that aren't in it, or of another project, are ignored. */
export function patchDocumentsInList(
  documents: DocumentRecord[],
  updates: readonly DocumentRecord[],
): DocumentRecord[] {
  const byId = new Map(updates.map((update) => [update.id, update]));
  const patched = documents.map((held) => {
    const update = byId.get(held.id);
    return update && update !== held && update.projectId === held.projectId
      ? withHeldTags(held, update)
      : held;
  });
  return keepList(documents, patched);
}

/**
 * Whether a record from the host is older than the one in the list: a long list may arrive after the response to a
 * later save. If the computer's clock was set back, `updatedAt` lies in the future and proves nothing.
 */
export const isOutdated = (arrived: DocumentRecord, held: DocumentRecord): boolean =>
  arrived.updatedAt < held.updatedAt && Date.parse(held.updatedAt) <= Date.now();

/** The list from the host, but with the records that were saved here since the host made it. */
export function keepNewer(
  documents: readonly DocumentRecord[],
  arrived: readonly DocumentRecord[],
): DocumentRecord[] {
  const find = documentIndex(documents);
  return arrived.map((document) => {
    const held = find(document.id);
    return held && isOutdated(document, held) ? held : document;
  });
}

/** Applies a list from the host: a complete one, or an update of a single known document. An empty list is ignored. */
export function applyDocumentsUpdate(previous: DocumentRecord[], sent: DocumentRecord[]): DocumentRecord[] {
  const [only] = sent;
  if (!only) return previous;
  if (sent.length === 1 && previous.some(({ id }) => id === only.id))
    return patchDocumentInList(previous, only);
  const next = keepNewer(previous, sent);
  const isSameOrder =
    previous.length === next.length && next.every((document, index) => document.id === previous[index]?.id);
  if (!isSameOrder) return next;
  return keepList(
    previous,
    next.map((document, index) => {
      const held = previous[index];
      return held && (held === document || documentRecordsShallowEqual(held, document)) ? held : document;
    }),
  );
}

/** `fresh`, with the old object for each record that is equal in every field; the old list if all are. */
export function keepUnchangedRecords(held: DocumentRecord[], fresh: DocumentRecord[]): DocumentRecord[] {
  const find = documentIndex(held);
  return keepList(
    held,
    fresh.map((document) => {
      const old = find(document.id);
      return old && isSameRecord(old, document) ? old : document;
    }),
  );
}

/** The current list, with only the tags taken from `fresh`. */
export function refreshCanonicalDocumentTags(
  current: DocumentRecord[],
  fresh: readonly DocumentRecord[],
): DocumentRecord[] {
  const find = documentIndex(fresh);
  return current.map((held) => {
    const canonicalTags = find(held.id)?.canonicalTags ?? [];
    const isUnchanged =
      find(held.id)?.projectId !== held.projectId ||
      JSON.stringify(held.canonicalTags ?? []) === JSON.stringify(canonicalTags);
    return isUnchanged ? held : { ...held, canonicalTags };
  });
}

/** A dependency for effects that rerun when the books' structure changes, but not while the author types. */
export const getDocumentsStructureFingerprint = (documents: readonly DocumentRecord[]): string =>
  [
    documents.length,
    ...documents.map((document) =>
      [
        document.id,
        document.type,
        document.status,
        document.parentId,
        document.sortOrder,
        document.manuscriptStatus,
        document.manuscriptKind,
        document.paragraphStyle,
      ].join(':'),
    ),
  ].join('|');

/** The document that a note belongs to, if it is in the note's own project. */
export const getNoteParent = (
  note: DocumentRecord,
  documents: readonly DocumentRecord[],
): DocumentRecord | null => {
  const parent = note.parentId === null ? undefined : documentIndex(documents)(note.parentId);
  return parent?.projectId === note.projectId ? parent : null;
};

/** Whether a record is shown in a book: those without a book belong to every book of their project. */
export const matchesBookEntityScope = (entityManuscriptId: string | null, bookId: string | null): boolean =>
  entityManuscriptId === null || entityManuscriptId === bookId;

const keepList = (held: DocumentRecord[], next: DocumentRecord[]): DocumentRecord[] =>
  held.length === next.length && next.every((document, index) => document === held[index]) ? held : next;

function isSameRecord(left: DocumentRecord, right: DocumentRecord): boolean {
  if (left === right) return true;
  const fields = new Set([...Object.keys(left), ...Object.keys(right)]) as Set<keyof DocumentRecord>;
  return [...fields].every(
    (field) =>
      left[field] === right[field] ||
      (typeof left[field] === 'object' && JSON.stringify(left[field]) === JSON.stringify(right[field])),
  );
}
