import { compareDocuments } from '../../../shared/books/bookStructure';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { type Place, requirePlace } from './read';

const ROOTS = ['part', 'chapter', 'scene', 'section'];
const MOVABLE = ['chapter', 'scene'];

/** Moves a part's chapters up into its book, to the place where the part stands, in their order. */
export function dissolvePart(ws: WorkspaceDatabase, part: Place, places: readonly Place[]): void {
  const book = part.parentId ? requirePlace(ws, part.parentId) : null;
  const children = places.filter(({ parentId }) => parentId === part.id).sort(compareDocuments);
  const childCount = ws.database.number('SELECT count(*) FROM documents WHERE parent_id = :part', {
    ':part': part.id,
  });
  if (
    book?.type !== 'manuscript' ||
    book.projectId !== part.projectId ||
    childCount !== children.length || // some lie in another project
    !children.every(({ type }) => MOVABLE.includes(type))
  ) {
    throw new Error("Cannot safely preserve this Part's children.");
  }
  const roots = places
    .filter(({ parentId, type }) => parentId === book.id && ROOTS.includes(type))
    .sort(compareDocuments);
  if (![...roots, ...children].every(({ sortOrder }) => Number.isSafeInteger(sortOrder) && sortOrder >= 0)) {
    throw new Error("Cannot safely preserve this Part's order.");
  }
  if (children.length) moveUp(ws, part, children, roots);
}

function moveUp(ws: WorkspaceDatabase, part: Place, children: Place[], roots: Place[]): void {
  const position = roots.findIndex(({ id }) => id === part.id);
  const before = roots[position - 1];
  let next = Math.max(part.sortOrder, before ? before.sortOrder + 1 : 0);
  const place = (document: Place, sortOrder: number) => {
    if (!Number.isSafeInteger(sortOrder)) throw new Error('Part order exceeds supported range.');
    next = sortOrder + 1;
    if (document.parentId === part.parentId && document.sortOrder === sortOrder) return;
    ws.database.run('UPDATE documents SET parent_id = :book, sort_order = :order WHERE id = :id', {
      ':id': document.id,
      ':book': part.parentId,
      ':order': sortOrder,
    });
  };
  for (const child of children) place(child, next);
  for (const root of roots.slice(position + 1)) place(root, Math.max(root.sortOrder, next));
}
