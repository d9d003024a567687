import type { DocumentRecord } from '../../../shared/records';
import { loadNoteColorMap } from './noteColors';

/** Migrates note colours that older versions kept in local storage. Returns all documents, or null if none changed. */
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
