/*
 * Defines the views a list of notes can have and remembers the chosen one in local storage,
 * falling back to the default when nothing usable is stored.
 */
import { Grid2x2, LayoutList, type LucideIcon, Palette, Rows3 } from 'lucide-react';

/**
 * `NotesViewMode` is derived from these values, so a new entry extends the type and is accepted
 * when loading.
 */
export const notesViewOptions = [
  {
    value: 'comfortable',
    label: 'pages.notes.viewComfortable',
    hint: 'pages.notes.viewHints.comfortable',
    icon: LayoutList,
  },
  {
    value: 'grid',
    label: 'pages.notes.viewGrid',
    hint: 'pages.notes.viewHints.grid',
    icon: Grid2x2,
  },
  {
    value: 'compact',
    label: 'pages.notes.viewCompact',
    hint: 'pages.notes.viewHints.compact',
    icon: Rows3,
  },
  {
    value: 'colorful',
    label: 'pages.notes.viewColorful',
    hint: 'pages.notes.viewHints.colorful',
    icon: Palette,
  },
] as const satisfies { value: string; label: string; hint: string; icon: LucideIcon }[];

export type NotesViewMode = (typeof notesViewOptions)[number]['value'];

const DEFAULT_NOTES_VIEW_MODE: NotesViewMode = 'comfortable';
const VIEW_KEY = 'lorewick.notes-view';

export function loadNotesViewMode(): NotesViewMode {
  try {
    // A missing key becomes the text "null" and parses to null, while broken JSON throws and ends
    // in the catch.
    const stored: { mode?: unknown } | null = JSON.parse(localStorage.getItem(VIEW_KEY) ?? 'null');
    // "keep" is the name of the colourful view in older versions.
    const mode = stored?.mode === 'keep' ? 'colorful' : stored?.mode;
    // A stored mode that matches no option gives undefined here, hence the default.
    return notesViewOptions.find(({ value }) => value === mode)?.value ?? DEFAULT_NOTES_VIEW_MODE;
  } catch {
    return DEFAULT_NOTES_VIEW_MODE;
  }
}

export function saveNotesViewMode(mode: NotesViewMode): void {
  try {
    localStorage.setItem(VIEW_KEY, JSON.stringify({ mode }));
  } catch {
    // Local storage is full or disabled: the view is only kept until the author leaves the page.
  }
}
