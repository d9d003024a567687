import type { DocumentRecord } from '../../../shared/records';
import { loadNoteColorMap } from './noteColors';

/** Gives the notes the colours that older versions kept outside them. Answers the documents when any was changed. */
export async function moveLegacyNoteColors(
  documents: readonly DocumentRecord[],
): Promise<DocumentRecord[] | null> {
  const colors = new Map(Object.entries(loadNoteColorMap()));
  let changed: DocumentRecord[] | null = null;
  for (const { id, type, noteColorId } of documents) {
    const colorId = colors.get(id);
    if (type !== 'note' || noteColorId || !colorId || colorId === 'default') continue;
    changed = (await window.lorewick.documents.setNoteColor({ documentId: id, colorId })).documents;
  }
  return changed;
}
