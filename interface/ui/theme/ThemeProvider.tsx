import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { type AppThemeMode, DEFAULT_THEME, LIGHT_APPEARANCE_THEMES } from '../../../shared/themes';
import { applyThemeButtonTokensFromDocument } from './contrast';
import { applyWorkspaceFontToDocument, WORKSPACE_FONT_CHANGED_EVENT } from './fonts';
import { applyUiPreferencesToDocument, UI_PREFERENCES_CHANGED_EVENT } from './preferences';
import { getStoredTheme, THEME_KEY } from './storedTheme';

type ThemeAppearance = 'light' | 'dark';

const SYSTEM_LIGHT = '(prefers-color-scheme: light)';

const systemPrefersLight = () => window.matchMedia(SYSTEM_LIGHT).matches;

function followSystem(onChange: () => void): () => void {
  const query = window.matchMedia(SYSTEM_LIGHT);
  query.addEventListener('change', onChange);
  return () => query.removeEventListener('change', onChange);
}

function resolveThemeAppearance(mode: string): ThemeAppearance {
  const isLight =
    mode === 'system' ? systemPrefersLight() : LIGHT_APPEARANCE_THEMES.some((id) => id === mode);
  return isLight ? 'light' : 'dark';
}

/** Whether a stored or selected name is that of a theme that the author may use: some must be unlocked first. */
type IsSelectable = (mode: string | null) => mode is AppThemeMode;

/** The stored theme, or the default while it is locked. The stored one is kept for a later start. */
export function getStoredMode(isSelectable: IsSelectable): AppThemeMode {
  const stored = getStoredTheme();
  return isSelectable(stored) ? stored : DEFAULT_THEME;
}

/** Sets the text colours first: the buttons' colours are computed from them. */
function applyColors(appearance: ThemeAppearance): void {
  applyUiPreferencesToDocument();
  applyThemeButtonTokensFromDocument(document.documentElement, appearance);
}

interface ThemeContextValue {
  /** The theme that the author selected; may be "system". */
  mode: AppThemeMode;
  resolved: ThemeAppearance;
  /** Ignores a theme that is unknown or locked. */
  setMode: (next: string) => void;
}

const ThemeContext = createContext<ThemeContextValue | null>(null);

export function useTheme(): ThemeContextValue {
  const context = useContext(ThemeContext);
  if (!context) throw new Error('useTheme must be used within a ThemeProvider');
  return context;
}

export function ThemeProvider({
  isSelectable,
  children,
}: {
  isSelectable: IsSelectable;
  children: ReactNode;
}) {
  const [mode, changeMode] = useState(() => getStoredMode(isSelectable));
  useSyncExternalStore(followSystem, systemPrefersLight);
  const resolved = resolveThemeAppearance(mode);

  const setMode = useCallback(
    (next: string) => {
      if (!isSelectable(next)) return;
      changeMode(next);
      try {
        localStorage.setItem(THEME_KEY, next);
      } catch {
        // without storage, the theme lasts until the window closes
      }
    },
    [isSelectable],
  );

  useLayoutEffect(() => {
    const root = document.documentElement;
    root.dataset.theme = mode;
    root.dataset.appearance = resolved;
    root.style.colorScheme = resolved;
    applyColors(resolved);
    const onPreferences = () => applyColors(resolved);
    window.addEventListener(UI_PREFERENCES_CHANGED_EVENT, onPreferences);
    return () => window.removeEventListener(UI_PREFERENCES_CHANGED_EVENT, onPreferences);
  }, [mode, resolved]);

  useEffect(() => {
    const applyFont = () => applyWorkspaceFontToDocument();
    applyFont();
    window.addEventListener(WORKSPACE_FONT_CHANGED_EVENT, applyFont);
    return () => window.removeEventListener(WORKSPACE_FONT_CHANGED_EVENT, applyFont);
  }, []);

  const value = useMemo(() => ({ mode, resolved, setMode }), [mode, resolved, setMode]);
  return <ThemeContext value={value}>{children}</ThemeContext>;
}
