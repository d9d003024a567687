/*
 * Decides which themes can be selected, by measuring a snapshot of the author's figures against a
 * criterion per theme and keeping earned themes in `localStorage`. A sync goes through the
 * unlockable themes, stores those newly met and then dispatches events on the window. The
 * selection checks look at that store before the figures, so a theme stays unlocked when the
 * figures fall. Progress is worked out from the figures alone and ignores the store. The Midnight
 * Writer takes both its unlock and its progress from `nightWindow`, and a sync neither stores nor
 * announces it.
 */
import { type AppThemeMode, isAppThemeMode, themeOptions } from '../../../shared/themes';
import { getGlobalWritingWordTotal } from '../lifetimeWords';
import { getMidnightWriterUnlockProgress, isMidnightWriterUnlocked } from '../nightWindow';

/** The figures that unlock themes. */
export interface ThemeUnlockSnapshot {
  manuscriptCount: number;
  characterCount: number;
  locationCount: number;
  eventCount: number;
  chaptersCompleted: number;
  lifetimeWords: number;
  maxBookLinkedEvents: number;
  /**
   * Starts at 1, not 0, when progress is asked for without a snapshot, so the way to level 3
   * begins at 33 percent.
   */
  authorLevel: number;
}

/**
 * `kind` tells the shapes apart: a level or fraction measures one figure, while a checklist counts
 * met items and has no `current` or `remaining`. `goal` and `percent` exist in both shapes.
 */
export type ThemeUnlockProgress =
  | { kind: 'level' | 'fraction'; current: number; goal: number; remaining: number; percent: number }
  | {
      kind: 'checklist';
      items: readonly { key: string; met: boolean }[];
      metCount: number;
      goal: number;
      percent: number;
    };

/**
 * Dispatched once per newly stored theme, with the theme in `detail`.
 */
export const THEME_UNLOCKED_EVENT = 'tessarin:theme-unlocked';
/**
 * Dispatched at most once per sync and without details; listeners have to read the store again.
 */
export const THEME_UNLOCK_REFRESH_EVENT = 'tessarin:theme-unlock-refresh';
const STORAGE_KEY = 'lorewick-theme-unlocks';

/**
 * Shows 100 percent only once the level is reached: 2 of 3 gives 67, and 399 of 400, which would
 * round to 100, is held at 99.
 */
function levelProgress(current: number, goal: number): ThemeUnlockProgress {
  // A goal of 0 would make the division below yield NaN or infinity.
  const least = Math.max(goal, 1);
  return {
    kind: 'level',
    current: Math.min(current, least),
    goal: least,
    remaining: Math.max(least - current, 0),
    percent: current >= least ? 100 : Math.min(99, Math.round((current / least) * 100)),
  };
}

/**
 * Rounds without the cap of `levelProgress`, so 14,950 of 15,000 gives 100 percent with 50
 * remaining. Whether the goal is met is told by `remaining` being 0, not by `percent`.
 */
function fractionProgress(current: number, goal: number): ThemeUnlockProgress {
  const least = Math.max(goal, 1);
  const reached = Math.min(current, least);
  return {
    kind: 'fraction',
    current: reached,
    goal: least,
    remaining: Math.max(least - current, 0),
    percent: Math.min(100, Math.round((reached / least) * 100)),
  };
}

function checklistProgress(items: readonly { key: string; met: boolean }[]): ThemeUnlockProgress {
  const metCount = items.filter((item) => item.met).length;
  // An empty list counts as 0 percent, since 0 / 0 would be NaN. One of four items gives 25.
  const percent = items.length > 0 ? Math.round((metCount / items.length) * 100) : 0;
  return { kind: 'checklist', items, metCount, goal: items.length, percent };
}

/**
 * `isMet` alone decides about the unlock; `progress` is for display. Both are built from the same
 * goal or list, so a changed goal applies to both.
 */
interface Criterion {
  isMet: (snapshot: ThemeUnlockSnapshot) => boolean;
  progress: (snapshot: ThemeUnlockSnapshot) => ThemeUnlockProgress;
}

const atLeast = (figure: keyof ThemeUnlockSnapshot, goal: number): Criterion => ({
  isMet: (snapshot) => snapshot[figure] >= goal,
  progress: (snapshot) => fractionProgress(snapshot[figure], goal),
});

/**
 * Compares like `atLeast('authorLevel', goal)`, but reports its progress as a level, with the cap
 * at 99 percent.
 */
const level = (goal: number): Criterion => ({
  isMet: (snapshot) => snapshot.authorLevel >= goal,
  progress: (snapshot) => levelProgress(snapshot.authorLevel, goal),
});

/**
 * Serves both the condition and the checklist of `goldleaf`, so an item added here is required and
 * displayed alike.
 */
const firstStoryBible = (snapshot: ThemeUnlockSnapshot) => [
  { key: 'book', met: snapshot.manuscriptCount >= 1 },
  { key: 'character', met: snapshot.characterCount >= 1 },
  { key: 'location', met: snapshot.locationCount >= 1 },
  { key: 'event', met: snapshot.eventCount >= 1 },
];

/** The conditions of all unlockable themes except the Midnight Writer: see `nightWindow.ts`. */
const criteria = new Map<string, Criterion>([
  [
    'goldleaf',
    {
      isMet: (snapshot) => firstStoryBible(snapshot).every((item) => item.met),
      progress: (snapshot) => checklistProgress(firstStoryBible(snapshot)),
    },
  ],
  ['ancientManuscript', atLeast('chaptersCompleted', 6)],
  ['coffeeLover', atLeast('chaptersCompleted', 3)],
  ['deepSpace', atLeast('maxBookLinkedEvents', 5)],
  ['vintageTypewriter', atLeast('lifetimeWords', 15_000)],
  ['modernTypewriter', level(3)],
  ['nordLight', level(5)],
  ['nordDark', level(6)],
  ['catppuccin', level(8)],
  ['dracula', level(10)],
  ['tokyoNight', level(13)],
  ['gruvbox', level(16)],
]);

/**
 * The order of `themeOptions` is also the order in which a sync returns and announces themes. An
 * option marked unlockable needs an entry in `criteria` too, or no sync can ever earn it; the
 * Midnight Writer is the exception.
 */
const UNLOCKABLE_THEME_MODES: readonly AppThemeMode[] = themeOptions
  .filter((option) => option.unlockable)
  .map((option) => option.value);

/**
 * Kept by hand: these must be the themes that have a `level(...)` criterion above.
 */
const LEVEL_UNLOCKABLE_THEME_MODES: readonly AppThemeMode[] = [
  'modernTypewriter',
  'nordLight',
  'nordDark',
  'catppuccin',
  'dracula',
  'tokyoNight',
  'gruvbox',
];

export const isUnlockableTheme = (mode: string): boolean => UNLOCKABLE_THEME_MODES.some((id) => id === mode);
export const isLevelUnlockableTheme = (mode: string): boolean =>
  LEVEL_UNLOCKABLE_THEME_MODES.some((id) => id === mode);

interface ThemeUnlockStore {
  unlocked: AppThemeMode[];
}

/**
 * Falls back to an empty list if nothing is stored, if the JSON is malformed or if `unlocked` is
 * no array. Ids that are no theme are dropped, so a single bad entry doesn't cost the author the
 * others.
 */
export function readStore(): ThemeUnlockStore {
  try {
    // A stored `null` parses well but can't be destructured; that error ends in the same `catch`
    // as malformed JSON.
    const { unlocked } = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}');
    return { unlocked: Array.isArray(unlocked) ? unlocked.filter(isAppThemeMode) : [] };
  } catch {
    return { unlocked: [] };
  }
}

/**
 * Replaces the whole list, so callers must pass the themes stored before as well. An error of the
 * storage, such as a full quota, reaches the caller.
 */
export const writeStore = (store: ThemeUnlockStore): void =>
  localStorage.setItem(STORAGE_KEY, JSON.stringify(store));

/** Unlocks a theme for good. Returns false if it was already unlocked. */
function persistThemeUnlock(mode: AppThemeMode): boolean {
  const { unlocked } = readStore();
  if (unlocked.includes(mode)) return false;
  writeStore({ unlocked: [...unlocked, mode] });
  return true;
}

/**
 * An id without a criterion counts as not met.
 */
const isThemeCriteriaMet = (mode: string, snapshot: ThemeUnlockSnapshot): boolean =>
  mode === 'midnightWriter' ? isMidnightWriterUnlocked() : (criteria.get(mode)?.isMet(snapshot) ?? false);

/** Without a snapshot, an unlockable theme counts as unlocked only if that is stored. */
export function isThemeUnlocked(mode: string, snapshot?: ThemeUnlockSnapshot | null): boolean {
  // Also true for strings that are no theme at all. `isThemeModeSelectable` therefore checks
  // `isAppThemeMode` first.
  if (!isUnlockableTheme(mode)) return true;
  if (mode === 'midnightWriter') return isMidnightWriterUnlocked();
  // A snapshot that meets the criterion is enough even before a sync has stored the theme, but
  // asking here stores nothing.
  return readStore().unlocked.some((id) => id === mode) || (!!snapshot && isThemeCriteriaMet(mode, snapshot));
}

export const isThemeModeSelectable = (
  mode: unknown,
  snapshot?: ThemeUnlockSnapshot | null,
): mode is AppThemeMode => isAppThemeMode(mode) && isThemeUnlocked(mode, snapshot);

/** Stores all themes that the figures unlock, and returns the new ones. */
export function syncThemeUnlocksFromSnapshot(
  snapshot: ThemeUnlockSnapshot,
  { notify = true }: { notify?: boolean } = {},
): AppThemeMode[] {
  // The filter has a side effect: themes that meet their criterion are stored, and those stored
  // just now are kept. Each call reads the store afresh, so several themes earned at once don't
  // overwrite each other. All are stored before the first event, so listeners find the complete
  // list.
  const earned = UNLOCKABLE_THEME_MODES.filter(
    (mode) => criteria.get(mode)?.isMet(snapshot) && persistThemeUnlock(mode),
  );
  if (notify)
    for (const theme of earned)
      window.dispatchEvent(new CustomEvent(THEME_UNLOCKED_EVENT, { detail: { theme } }));
  // Not tied to `notify`: even a silent sync changes what can be selected.
  if (earned.length > 0) window.dispatchEvent(new CustomEvent(THEME_UNLOCK_REFRESH_EVENT));
  return earned;
}

/** The progress by the current figures, even for a theme that was unlocked earlier. */
export function getThemeUnlockProgress(
  mode: string,
  snapshot?: ThemeUnlockSnapshot | null,
): ThemeUnlockProgress {
  if (mode === 'midnightWriter') {
    const { words, goal } = getMidnightWriterUnlockProgress();
    return fractionProgress(words, goal);
  }
  // Without a snapshot, the lifetime words are still available locally, so `vintageTypewriter`
  // shows real progress while the other themes show that of a beginner.
  const figures = snapshot ?? {
    manuscriptCount: 0,
    characterCount: 0,
    locationCount: 0,
    eventCount: 0,
    chaptersCompleted: 0,
    lifetimeWords: getGlobalWritingWordTotal(),
    maxBookLinkedEvents: 0,
    authorLevel: 1,
  };
  return criteria.get(mode)?.progress(figures) ?? fractionProgress(0, 1);
}
