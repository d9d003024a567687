import type { DocumentRecord } from '../../../shared/records';
import {
  byHalf,
  type DropPosition,
  type DropTarget,
  getPartHeaderDropPosition,
} from '../../books/tree/bookTree';

/** What lies under the pointer in the writing sidebar. `part` is the part that holds a row. */
export type SidebarPlace =
  | { kind: 'row'; id: string; part?: string }
  | { kind: 'part header' | 'part chapters' | 'part'; id: string }
  | { kind: 'slot'; id: string; position: DropPosition };

/**
 * Where a node lands that is let go here; null when this place takes no such node and the place around it is asked.
 * `ratio` is the pointer's height within the place, 0 at its top.
 */
export function getSidebarDropTarget(
  place: SidebarPlace,
  dragged: DocumentRecord['type'] | null,
  ratio: number,
): DropTarget | null {
  const { id } = place;
  switch (place.kind) {
    case 'slot':
      return { id, position: place.position };
    case 'row':
      if (place.part && dragged === 'part') return { id: place.part, position: 'after' };
      return { id, position: byHalf(ratio) };
    case 'part header':
      return { id, position: getPartHeaderDropPosition(dragged, ratio) };
    case 'part chapters':
    case 'part':
      if (dragged === 'chapter') return { id, position: 'inside' };
      return dragged === 'part' ? { id, position: 'after' } : null;
  }
}
