import { NOTE_COLOR_IDS, type NoteColorId, parseNoteColorId } from '../../../shared/records';
import styles from './noteColors.module.css';
import type { NotesViewMode } from './notesViewMode';

/** The local storage key of older versions for colours by note id. It is only read. */
const LEGACY_COLORS_KEY = 'lorewick.note-colors';

const isNoteColorId = (value: unknown): value is NoteColorId => parseNoteColorId(value) !== null;

/** The colours that the colourful view gives to notes without one. */
const colorfulPaletteIds = NOTE_COLOR_IDS.filter((id) => id !== 'default');

/** Derived from the note's id, so that it is the same on every computer. */
function getDefaultColorfulNoteColorId(noteId: string): NoteColorId {
  let sum = 0;
  for (let at = 0; at < noteId.length; at += 1)
    sum = (sum + noteId.charCodeAt(at) * (at + 1)) % colorfulPaletteIds.length;
  return colorfulPaletteIds[sum] ?? 'default';
}

/** The colour of a note in the list, and the one that its colour menu marks. */
export function resolveNoteColorId(
  noteId: string,
  colorfulView: boolean,
  persistedColorId: string | null | undefined,
): NoteColorId {
  if (isNoteColorId(persistedColorId)) return persistedColorId;
  return colorfulView ? getDefaultColorfulNoteColorId(noteId) : 'default';
}

const noteHasExplicitColor = (persistedColorId: string | null | undefined): boolean =>
  Boolean(persistedColorId) && persistedColorId !== 'default';

/** Whether a note has a coloured background, instead of that of the list. */
export const shouldApplyNoteColor = (
  viewMode: NotesViewMode,
  persistedColorId: string | null | undefined,
): boolean => viewMode === 'colorful' || noteHasExplicitColor(persistedColorId);

/** The CSS class with a colour's custom properties for background, border and text. */
export const getNoteColorStyles = (colorId: NoteColorId): string | undefined => styles[colorId];

export function loadNoteColorMap(): Record<string, NoteColorId> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(LEGACY_COLORS_KEY) ?? 'null');
    const entries = Object.entries(stored ?? {});
    return Object.fromEntries(
      entries.filter((entry): entry is [string, NoteColorId] => isNoteColorId(entry[1])),
    );
  } catch {
    return {};
  }
}
