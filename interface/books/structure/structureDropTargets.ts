import type { DocumentRecord } from '../../../shared/records';
import { byHalf, type DropTarget } from '../tree/bookTree';

/** On the book's page the middle of a part's row means the part itself, and every other place a row's edge. */
export const getStructureDropTarget = (
  { id, type }: Pick<DocumentRecord, 'id' | 'type'>,
  ratio: number,
): DropTarget => ({
  id,
  position: type === 'part' && ratio > 0.3 && ratio < 0.7 ? 'inside' : byHalf(ratio),
});
