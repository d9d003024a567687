/*
 * Empties a part ahead of its deletion by giving its children the part's place among the roots of
 * the book. The checks in `dissolvePart` all come before the first write; `moveUp` then renumbers
 * the children and the roots behind them, skipping rows that already fit. Since `moveUp` can still
 * throw after some updates, the caller must run this in a savepoint, as `deleteDocument` does.
 */
import { compareDocuments } from '../../../shared/books/bookStructure';
import type { WorkspaceDatabase } from '../workspaceDatabase';
import { type DocumentNode, requireDocumentNode } from './read';

const ROOTS = ['part', 'chapter', 'scene', 'section'];
const MOVABLE = ['chapter', 'scene'];

/** Moves the chapters of a part up into its book, to the position of the part. */
export function dissolvePart(ws: WorkspaceDatabase, part: DocumentNode, nodes: DocumentNode[]): void {
  const book = part.parentId ? requireDocumentNode(ws, part.parentId) : null;
  const children = nodes.filter(({ parentId }) => parentId === part.id).sort(compareDocuments);
  const childCount = ws.database.number('SELECT count(*) FROM documents WHERE parent_id = :part', {
    ':part': part.id,
  });
  if (
    book?.type !== 'manuscript' ||
    book.projectId !== part.projectId ||
    childCount !== children.length || // the part has children in another project
    !children.every(({ type }) => MOVABLE.includes(type))
  ) {
    throw new Error("Cannot safely preserve this Part's children.");
  }
  const roots = nodes
    .filter(({ parentId, type }) => parentId === book.id && ROOTS.includes(type))
    .sort(compareDocuments);
  if (![...roots, ...children].every(({ sortOrder }) => Number.isSafeInteger(sortOrder) && sortOrder >= 0)) {
    throw new Error("Cannot safely preserve this Part's order.");
  }
  if (children.length) moveUp(ws, part, children, roots);
}

function moveUp(
  ws: WorkspaceDatabase,
  part: DocumentNode,
  children: DocumentNode[],
  roots: DocumentNode[],
): void {
  const position = roots.findIndex(({ id }) => id === part.id);
  const before = roots[position - 1];
  // Stays above the preceding root even if both share a number: with that root and the part at 1,
  // the first child gets 2.
  let next = Math.max(part.sortOrder, before ? before.sortOrder + 1 : 0);
  const moveTo = (document: DocumentNode, sortOrder: number) => {
    if (!Number.isSafeInteger(sortOrder)) throw new Error('Part order exceeds supported range.');
    next = sortOrder + 1;
    if (document.parentId === part.parentId && document.sortOrder === sortOrder) return;
    ws.database.run('UPDATE documents SET parent_id = :book, sort_order = :order WHERE id = :id', {
      ':id': document.id,
      ':book': part.parentId,
      ':order': sortOrder,
    });
  };
  for (const child of children) moveTo(child, next);
  // Later roots move just as far as needed. If the children took 1 and 2, a root at 2 goes to 3,
  // while one at 7 stays.
  for (const root of roots.slice(position + 1)) moveTo(root, Math.max(root.sortOrder, next));
}
