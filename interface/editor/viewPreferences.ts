/** The editor's view settings. They are stored for the installation, not for a workspace. */
import type { DocumentRecord, ParagraphStyle } from '../../shared/records';
import { readRemembered, remember } from '../session/remembered';

const FULL_WIDTH_STORAGE_KEY = 'lorewick.editor.full-width';
const RAIL_KEY = 'lorewick.editor-rail-preferences';
const PARAGRAPH_STYLE_KEY = 'lorewick.editor.default-paragraph-style';

export const EDITOR_FULL_WIDTH_CHANGED_EVENT = 'lorewick:editor-full-width-changed';
export const EDITOR_RAIL_PREFERENCES_CHANGED_EVENT = 'lorewick:editor-rail-preferences-changed';

export const EDITOR_RAIL_MODES = ['assistant', 'analysis', 'preview', 'comments', 'notes'] as const;
export type EditorRailMode = (typeof EDITOR_RAIL_MODES)[number];
export type EditorRailPreferences = Record<EditorRailMode, boolean>;

export const readEditorFullWidth = (): boolean => readRemembered(FULL_WIDTH_STORAGE_KEY) === 'true';

export function writeEditorFullWidth(enabled: boolean, emitEvent = true): void {
  remember(FULL_WIDTH_STORAGE_KEY, String(enabled));
  if (emitEvent)
    window.dispatchEvent(new CustomEvent(EDITOR_FULL_WIDTH_CHANGED_EVENT, { detail: { enabled } }));
}

/** Which tools the rail beside the text offers: all that the author hasn't switched off. */
export function readEditorRailPreferences(): EditorRailPreferences {
  let stored: Partial<Record<EditorRailMode, unknown>> | null = null;
  try {
    stored = JSON.parse(readRemembered(RAIL_KEY) ?? '{}');
  } catch {
    // Stored preferences that aren't valid JSON are ignored.
  }
  return Object.fromEntries(
    EDITOR_RAIL_MODES.map((mode) => [mode, stored?.[mode] !== false]),
  ) as EditorRailPreferences;
}

export function writeEditorRailPreferences(preferences: EditorRailPreferences): void {
  remember(RAIL_KEY, JSON.stringify(preferences));
  window.dispatchEvent(new Event(EDITOR_RAIL_PREFERENCES_CHANGED_EVENT));
}

/** The tab to show in the rail: the chosen one if it is offered, else the first. */
export const resolveEditorRailTab = (
  active: EditorRailMode,
  visible: readonly EditorRailMode[],
): EditorRailMode | null => (visible.includes(active) ? active : (visible[0] ?? null));

const isParagraphStyle = (value: unknown): value is ParagraphStyle =>
  value === 'indented' || value === 'spaced';

function loadDefaultParagraphStyle(): ParagraphStyle {
  const stored = readRemembered(PARAGRAPH_STYLE_KEY);
  return isParagraphStyle(stored) ? stored : 'spaced';
}

export const resolveParagraphStyle = (
  document: Pick<DocumentRecord, 'paragraphStyle'>,
  defaultStyle = loadDefaultParagraphStyle(),
): ParagraphStyle => (isParagraphStyle(document.paragraphStyle) ? document.paragraphStyle : defaultStyle);

/** The CSS class that indents paragraphs or puts space between them. Null counts as "spaced". */
export const getParagraphStyleClassName = (style: ParagraphStyle | null): string =>
  `editor-paragraph-style-${style === 'indented' ? 'indented' : 'spaced'}`;
