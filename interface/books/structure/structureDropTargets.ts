import type { DocumentRecord } from '../../../shared/records';
import { byHalf, type DropTarget } from '../tree/bookTree';

/** Where a page lands that is dropped on a row: over the middle of a part, inside it; else before or after the row. */
export const getStructureDropTarget = (
  { id, type }: Pick<DocumentRecord, 'id' | 'type'>,
  ratio: number,
): DropTarget => ({
  id,
  position: type === 'part' && ratio > 0.3 && ratio < 0.7 ? 'inside' : byHalf(ratio),
});
