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

/** Moves a window that no screen shows to the nearest one: the screen that it was on last may have been unplugged. */
export async function bringOntoScreen(cdp: DevtoolsSession): Promise<void> {
  const { windowId, bounds } = await cdp.send('Browser.getWindowForTarget');
  const { result } = await cdp.send('Runtime.evaluate', {
    expression: '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]',
    returnByValue: true,
  });
  const [left, top, width, height] = result.value as [number, number, number, number];
  const { left: x = left, top: y = top, width: ownWidth = width, height: ownHeight = height } = bounds;
  // The author can drag the window if this much of its title bar is visible.
  const isInReach =
    x + ownWidth > left + 100 && x < left + width - 100 && y > top - 50 && y < top + height - 50;
  if (isInReach || bounds.windowState !== 'normal') return;
  const size = { width: Math.min(ownWidth, width), height: Math.min(ownHeight, height) };
  await cdp.send('Browser.setWindowBounds', { windowId, bounds: { left, top, ...size } });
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
