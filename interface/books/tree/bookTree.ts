/** Moves pages in a book's structure. It has two levels: parts, sections and chapters, and the chapters in parts. */
import type { BookStructureNode } from '../../../shared/books/bookStructure';
import type { BookStructureItem, DocumentRecord } from '../../../shared/records';

export type DropPosition = 'before' | 'after' | 'inside';
export interface DropTarget {
  id: string;
  position: DropPosition;
}

const hasId = (id: string) => (node: BookStructureNode) => node.id === id;
const partOf = (structure: BookStructureNode[], id: string) =>
  structure.find((node) => node.children.some(hasId(id)));

export const findBookNode = (structure: BookStructureNode[], id: string): BookStructureNode | undefined =>
  structure.find(hasId(id)) ?? partOf(structure, id)?.children.find(hasId(id));

/** Returns a copy of the structure without the node, and the node itself with its chapters. */
function removeBookStructureNode(structure: BookStructureNode[], draggedId: string) {
  const others = (nodes: BookStructureNode[]) => nodes.filter((node) => node.id !== draggedId);
  return {
    structure: others(structure).map((node) => ({ ...node, children: others(node.children) })),
    removed: findBookNode(structure, draggedId) ?? null,
  };
}

/**
 * Returns the structure after a move, or null if the move isn't possible. Parts contain only chapters: any other page
 * that is dropped beside a part's chapter lands beside the part.
 */
export function reorderBookStructureNodes(
  structure: BookStructureNode[],
  draggedId: string,
  targetId: string,
  position: DropPosition,
): BookStructureNode[] | null {
  const { structure: moved, removed } = removeBookStructureNode(structure, draggedId);
  if (!removed) return null;
  const isChapter = removed.document.type === 'chapter';
  const target = moved.find(hasId(targetId));
  if (position === 'inside') {
    if (!isChapter || target?.document.type !== 'part') return null;
    target.children.push(removed);
    return moved;
  }
  const part = partOf(moved, targetId);
  const siblings = part && isChapter ? part.children : moved;
  const at = siblings.findIndex(hasId(part && !isChapter ? part.id : targetId));
  if (at < 0) return null;
  siblings.splice(position === 'before' ? at : at + 1, 0, removed);
  return moved;
}

/** The position of every page, in the format of the host: it gets the whole order, not only the moved page. */
export const buildBookOrderItems = (bookId: string, structure: BookStructureNode[]): BookStructureItem[] =>
  structure.flatMap(({ id, children }, sortOrder) => [
    { id, parentId: bookId, sortOrder },
    ...children.map((child, index) => ({ id: child.id, parentId: id, sortOrder: index })),
  ]);

/** The drop targets between a book's top-level pages: above the first one and below each. */
export const getManuscriptRootInsertionTargets = (roots: BookStructureNode[]): DropTarget[] => [
  ...roots.slice(0, 1).map(({ id }) => ({ id, position: 'before' as const })),
  ...roots.map(({ id }) => ({ id, position: 'after' as const })),
];

export const byHalf = (verticalRatio: number): 'before' | 'after' =>
  verticalRatio < 0.5 ? 'before' : 'after';

export const getPartHeaderDropPosition = (
  draggedType: DocumentRecord['type'] | null,
  verticalRatio: number,
): DropPosition => (draggedType === 'chapter' ? 'inside' : byHalf(verticalRatio));

/**
 * The drop target for a move by one step with the keyboard. `shown` are the top-level nodes that are listed together. A
 * chapter moves into, through and out of expanded parts, and past collapsed ones.
 */
export function getStepTarget(
  shown: BookStructureNode[],
  id: string,
  direction: 'up' | 'down',
  closedParts: ReadonlySet<string>,
): DropTarget | null {
  const position = direction === 'up' ? 'before' : 'after';
  const neighbourOf = (nodes: BookStructureNode[]) =>
    nodes[nodes.findIndex(hasId(id)) + (direction === 'up' ? -1 : 1)];
  const part = partOf(shown, id);
  if (part) return { id: neighbourOf(part.children)?.id ?? part.id, position };
  const node = shown.find(hasId(id));
  const neighbour = node && neighbourOf(shown);
  if (!neighbour) return null;
  const isEntered = neighbour.document.type === 'part' && !closedParts.has(neighbour.id);
  if (node.document.type !== 'chapter' || !isEntered) return { id: neighbour.id, position };
  const first = neighbour.children[0];
  return first && direction === 'down'
    ? { id: first.id, position: 'before' }
    : { id: neighbour.id, position: 'inside' };
}
