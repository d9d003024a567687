import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type AppLocale, isAppLocale } from '../../../shared/locales';
import type { DevtoolsSession } from './devtools';

interface Placement {
  left: number;
  top: number;
  width: number;
  height: number;
  maximized: boolean;
  /** The interface's language, also used for the browser's menus. */
  language?: string;
  /** The system's colour scheme, if the author has chosen a dark theme instead of the system's; otherwise null. */
  scheme?: 'light' | 'dark' | null;
}

const file = (profile: string) => join(profile, 'window.json');

function savedPlacement(profile: string): Placement | null {
  try {
    const saved = JSON.parse(readFileSync(file(profile), 'utf8')) as Placement;
    return [saved.left, saved.top, saved.width, saved.height].every(Number.isInteger) ? saved : null;
  } catch {
    return null;
  }
}

/** The window's last position. Chromium's own memory of it moves the window down by a title bar at every start. */
export function placementArguments(profile: string, first: { width: number; height: number }): string[] {
  const saved = savedPlacement(profile);
  if (!saved) return [`--window-size=${first.width},${first.height}`];
  return [`--window-size=${saved.width},${saved.height}`, `--window-position=${saved.left},${saved.top}`];
}

/** Maximises the window if it was before: `--start-maximized` has no effect on windows opened with `--app`. */
export async function maximizeAsBefore(cdp: DevtoolsSession, profile: string): Promise<void> {
  if (!savedPlacement(profile)?.maximized) return;
  const { windowId } = await cdp.send('Browser.getWindowForTarget');
  await cdp.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'maximized' } });
}

/** The system's colour scheme, which `--force-dark-mode` hides from the page; null without that switch. */
export const savedScheme = (profile: string) => savedPlacement(profile)?.scheme ?? null;

export function savedLanguage(profile: string): AppLocale | null {
  const language = savedPlacement(profile)?.language;
  return isAppLocale(language) ? language : null;
}

export async function rememberPlacement(cdp: DevtoolsSession, profile: string): Promise<void> {
  const { bounds } = await cdp.send('Browser.getWindowForTarget');
  const maximized = bounds.windowState === 'maximized';
  if (!maximized && bounds.windowState !== 'normal') return;
  // For a maximised window, the size from before is kept, for when it is restored.
  const size = maximized ? savedPlacement(profile) : null;
  const { left = 0, top = 0, width = 1440, height = 940 } = size ?? bounds;
  const { result } = await cdp.send('Runtime.evaluate', {
    expression: `(({ lang: language, dataset: { theme, appearance } }) => ({
      language,
      scheme: theme !== 'system' && appearance === 'dark'
        ? matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light'
        : null,
    }))(document.documentElement)`,
    returnByValue: true,
  });
  const placement: Placement = { left, top, width, height, maximized, ...result.value };
  writeFileSync(file(profile), JSON.stringify(placement));
}
