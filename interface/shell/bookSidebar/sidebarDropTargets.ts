import type { DocumentRecord } from '../../../shared/records';
import {
  byHalf,
  type DropPosition,
  type DropTarget,
  getPartHeaderDropPosition,
} from '../../books/tree/bookTree';

/** An element of the writing sidebar that a page can be dropped on. `part`: the part that contains the row. */
export type SidebarDropZone =
  | { kind: 'row'; id: string; part?: string }
  | { kind: 'part header' | 'part chapters' | 'part'; id: string }
  | { kind: 'slot'; id: string; position: DropPosition };

/**
 * Where a page goes that is dropped on `zone`; null if the zone doesn't accept it, and the zone around it is tried.
 * `ratio`: the vertical position of the pointer within the zone, from 0 at its top to 1.
 */
export function getSidebarDropTarget(
  zone: SidebarDropZone,
  dragged: DocumentRecord['type'] | null,
  ratio: number,
): DropTarget | null {
  const { id } = zone;
  switch (zone.kind) {
    case 'slot':
      return { id, position: zone.position };
    case 'row':
      if (zone.part && dragged === 'part') return { id: zone.part, position: 'after' };
      return { id, position: byHalf(ratio) };
    case 'part header':
      return { id, position: getPartHeaderDropPosition(dragged, ratio) };
    case 'part chapters':
    case 'part':
      if (dragged === 'chapter') return { id, position: 'inside' };
      return dragged === 'part' ? { id, position: 'after' } : null;
  }
}
