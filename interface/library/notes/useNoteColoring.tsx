/*
 * Gives the notes of a list their colours and a menu to change them. No colour is kept in the
 * hook: each is read from `documents`, and a change is sent to the workspace, whose answer goes to
 * `onDocumentsChanged`. The caller must pass that new list back in, or the old colour stays on
 * screen. When first mounted, the hook also starts moving legacy colours into the notes.
 */
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { documentIndex } from '../../../shared/books/documentBooks';
import type { DocumentRecord, NoteColorId } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { useToast } from '../../ui/toasts';
import { moveLegacyNoteColors } from './legacyNoteColors';
import { NoteColorMenu } from './NoteColorMenu';
import { resolveNoteColorId, shouldApplyNoteColor } from './noteColors';
import type { NoteListActions } from './notePieces';
import type { NotesViewMode } from './notesViewMode';

interface NoteColoring extends Pick<NoteListActions, 'getNoteColorId' | 'noteUsesColor'> {
  /** Opens the menu at the position of the pointer. */
  openColorMenu(event: MouseEvent, noteId: string): void;
  /**
   * Null while the menu is closed. The caller has to render it, or `openColorMenu` shows nothing.
   */
  colorMenu: ReactNode;
}

/** The colours of a list's notes, and the menu that changes them. */
export function useNoteColoring(
  documents: DocumentRecord[],
  mode: NotesViewMode,
  onDocumentsChanged: (documents: DocumentRecord[]) => void,
): NoteColoring {
  const t = useTranslation();
  const { showToast } = useToast();
  const [menuTarget, setMenuTarget] = useState<{ noteId: string; x: number; y: number } | null>(null);

  // The effect runs again whenever `documents` changes; the ref keeps it to one migration per
  // mounted list.
  const hasMigrated = useRef(false);
  useEffect(() => {
    if (hasMigrated.current) return;
    hasMigrated.current = true;
    moveLegacyNoteColors(documents).then(
      (changed) => changed && onDocumentsChanged(changed),
      () => {}, // after an error, the migration goes on when a list of notes is next opened
    );
  }, [documents, onDocumentsChanged]);

  async function color(documentId: string, colorId: NoteColorId) {
    try {
      const answer = await window.lorewick.documents.setNoteColor({ documentId, colorId });
      onDocumentsChanged(answer.documents);
      // Reached only after a successful save. After an error the menu stays open, so the author
      // can choose again.
      setMenuTarget(null);
    } catch {
      showToast(t('common.couldNotSave'), 'error');
    }
  }
  const stored = (id: string) => documentIndex(documents)(id)?.noteColorId;
  const getNoteColorId = (id: string) => resolveNoteColorId(id, mode === 'colorful', stored(id));
  return {
    getNoteColorId,
    noteUsesColor: (id) => shouldApplyNoteColor(mode, stored(id)),
    openColorMenu: ({ clientX: x, clientY: y }, noteId) => setMenuTarget({ noteId, x, y }),
    colorMenu: menuTarget && (
      <NoteColorMenu
        at={menuTarget}
        currentColorId={getNoteColorId(menuTarget.noteId)}
        onSelect={(colorId) => void color(menuTarget.noteId, colorId)}
        onClose={() => setMenuTarget(null)}
      />
    ),
  };
}
