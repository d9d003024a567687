interface WorkspaceFontOption {
  id: WorkspaceFontId;
  label: string;
  /** The value for `font-family`. */
  css: string;
}

type WorkspaceFontId = 'default' | 'jetbrains-mono' | 'roboto' | 'roboto-mono' | 'excalidraw' | 'georgia';

const SANS = 'ui-sans-serif, system-ui, -apple-system, BlinkMacSystemFont, "Segoe UI", sans-serif';
const MONO = 'ui-monospace, SFMono-Regular, Menlo, Monaco, Consolas, monospace';

const APP_DEFAULT_FONT_STACK = `Inter, ${SANS}`;

export const workspaceFontOptions: readonly WorkspaceFontOption[] = [
  { id: 'default', label: 'Default Font', css: APP_DEFAULT_FONT_STACK },
  { id: 'jetbrains-mono', label: 'JetBrains Mono', css: `"JetBrains Mono", ${MONO}` },
  { id: 'roboto', label: 'Roboto', css: `Roboto, ${SANS}` },
  { id: 'roboto-mono', label: 'Roboto Mono', css: `"Roboto Mono", ${MONO}` },
  {
    id: 'excalidraw',
    label: 'Excalidraw',
    css: 'Excalifont, Virgil, cursive, ui-sans-serif, system-ui, sans-serif',
  },
  { id: 'georgia', label: 'Georgia', css: 'Georgia, "Times New Roman", Times, serif' },
];

export const WORKSPACE_FONT_CHANGED_EVENT = 'tessarin:workspace-font-changed';
const STORAGE_KEY = 'lorewick-workspace-font';
const LEGACY_STORAGE_KEY = 'lorewick-vintage-typewriter-font';

/** Fonts that earlier versions offered for one theme only. */
const legacyFontMap = new Map<string | null, WorkspaceFontId>([
  ['default', 'default'],
  ['jetbrains-mono', 'jetbrains-mono'],
  ['ibm-plex-mono', 'jetbrains-mono'],
  ['source-code-pro', 'default'],
  ['ui-monospace', 'default'],
  ['yuyu', 'excalidraw'],
]);

const isWorkspaceFontId = (value: unknown): value is WorkspaceFontId =>
  workspaceFontOptions.some((option) => option.id === value);

/** The font that the author chose, or null. Migrates the keys and names of earlier versions. */
export function readStoredFontId(): WorkspaceFontId | null {
  try {
    const stored = localStorage.getItem(STORAGE_KEY);
    if (isWorkspaceFontId(stored)) return stored;
    const moved =
      stored === 'yuyu' ? 'excalidraw' : legacyFontMap.get(localStorage.getItem(LEGACY_STORAGE_KEY));
    if (!moved) return null;
    localStorage.setItem(STORAGE_KEY, moved);
    return moved;
  } catch {
    return null;
  }
}

export const readWorkspaceFontId = (): WorkspaceFontId => readStoredFontId() ?? 'default';

const getWorkspaceFontCss = (id: string = readWorkspaceFontId()): string =>
  workspaceFontOptions.find((option) => option.id === id)?.css ?? APP_DEFAULT_FONT_STACK;

export function applyWorkspaceFontToDocument(id: string = readWorkspaceFontId()): void {
  const root = document.documentElement;
  root.dataset.workspaceFont = id;
  root.style.setProperty('--workspace-font', getWorkspaceFontCss(id));
}

/** If local storage is full or disabled, this throws before the font has changed. */
export function writeWorkspaceFontId(id: WorkspaceFontId): void {
  localStorage.setItem(STORAGE_KEY, id);
  applyWorkspaceFontToDocument(id);
  window.dispatchEvent(new CustomEvent(WORKSPACE_FONT_CHANGED_EVENT));
}
