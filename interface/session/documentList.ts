/**
 * Lists of records are replaced, never edited, and a record that did not change stays the same object: views compare
 * by identity and redraw only what differs. None of these functions changes what it is given.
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

/** A saved record comes without its tags: those that are held stay. */
const withHeldTags = (held: DocumentRecord, next: DocumentRecord): DocumentRecord =>
  next.canonicalTags || !held.canonicalTags ? next : { ...next, canonicalTags: held.canonicalTags };

export const patchDocumentInList = (
  documents: DocumentRecord[],
  document: DocumentRecord,
): DocumentRecord[] =>
  documents.some(({ id }) => id === document.id)
    ? documents.map((held) => (held.id === document.id ? withHeldTags(held, document) : held))
    : documents;

/** Replaces records that are there; one of another project, or a new one, is left out. */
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

/** A long list may arrive after a later save. Once the clock was set back, the times tell nothing of that. */
export const isOutdated = (arrived: DocumentRecord, held: DocumentRecord): boolean =>
  arrived.updatedAt < held.updatedAt && Date.parse(held.updatedAt) <= Date.now();

/** The list that arrived, with what was saved since it was made. */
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

/** The list to hold after the host sent one. */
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

/** A whole list read anew: records equal in every field stay the ones held, and so does a list without a change. */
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

/** The list as it is held, with only the tags of `fresh`. */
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

/** Changes with the structure of the books, not with titles, text or word counts. */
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

/** The document a note is written for, when it is in the note's own project. */
export const getNoteParent = (
  note: DocumentRecord,
  documents: readonly DocumentRecord[],
): DocumentRecord | null => {
  const parent = note.parentId === null ? undefined : documentIndex(documents)(note.parentId);
  return parent?.projectId === note.projectId ? parent : null;
};

/** Records without a book belong to every book of their project. */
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
