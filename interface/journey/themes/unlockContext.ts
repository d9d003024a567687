/*
 * Shares the latest unlock figures with components and answers their questions about a theme. The
 * helpers take the snapshot as an argument, so they also work outside of components.
 */
import { createContext, useContext } from 'react';
import {
  getThemeUnlockProgress,
  isThemeUnlocked,
  isUnlockableTheme,
  type ThemeUnlockProgress,
  type ThemeUnlockSnapshot,
} from './unlocks';

/** The figures that unlock themes; null before the first load. */
export const ThemeUnlockContext = createContext<ThemeUnlockSnapshot | null>(null);
export const useThemeUnlockSnapshotValue = () => useContext(ThemeUnlockContext);

/**
 * A theme that needs no unlocking is never locked, whatever the snapshot holds.
 */
export const isThemeLockedForUi = (mode: string, snapshot: ThemeUnlockSnapshot | null): boolean =>
  isUnlockableTheme(mode) && !isThemeUnlocked(mode, snapshot);

export const getThemeProgressForUi = (
  mode: string,
  snapshot: ThemeUnlockSnapshot | null,
): ThemeUnlockProgress | null => (isUnlockableTheme(mode) ? getThemeUnlockProgress(mode, snapshot) : null);

/**
 * Missing progress counts as 0 percent.
 */
export const getThemeProgressPercent = (progress: ThemeUnlockProgress | null): number =>
  progress?.percent ?? 0;
