/*
 * Counts words written in the early hours and unlocks a theme once there are 10,000 of them. The
 * state lives in a single `localStorage` entry and isn't cached: every function here that needs it
 * reads and checks the entry anew. `recordNightWindowWords` is the one writer; it reads, adds,
 * stores and, on reaching the goal, dispatches an event on `window`. After that the count stands
 * still.
 */
import { percentOf } from './percent';

/** The words written at night in all workspaces. They unlock the Midnight Writer theme. */
interface MidnightWriterStore {
  nightWindowWords: number;
  unlocked: boolean;
  /** When the theme was unlocked, as ISO time. */
  unlockedAt: string | null;
}

const MIDNIGHT_WRITER_UNLOCK_WORDS = 10_000;
const MIDNIGHT_WINDOW_START_HOUR = 0;
/**
 * Exclusive: 7:59 still counts, 8:00 doesn't.
 */
const MIDNIGHT_WINDOW_END_HOUR = 8;
export const MIDNIGHT_WRITER_UNLOCKED_EVENT = 'tessarin:midnight-writer-unlocked';
const STORAGE_KEY = 'lorewick-midnight-writer';

const emptyMidnightWriterStore = (): MidnightWriterStore => ({
  nightWindowWords: 0,
  unlocked: false,
  unlockedAt: null,
});

export function readMidnightWriterStore(): MidnightWriterStore {
  try {
    // A missing entry is read as an empty object and so yields the defaults. Broken JSON, or a
    // stored `null`, throws and ends in the `catch`.
    const stored = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}');
    // A stored 12.7 becomes 12; text or a missing number becomes 0, and a negative number is
    // raised to 0 below.
    const words = Number.isFinite(stored.nightWindowWords) ? Math.floor(stored.nightWindowWords) : 0;
    return {
      nightWindowWords: Math.max(0, words),
      unlocked: stored.unlocked === true,
      unlockedAt: typeof stored.unlockedAt === 'string' ? stored.unlockedAt : null,
    };
  } catch {
    return emptyMidnightWriterStore();
  }
}

const writeMidnightWriterStore = (store: MidnightWriterStore): void =>
  localStorage.setItem(STORAGE_KEY, JSON.stringify(store));

/**
 * Uses the hour of the device's local time zone.
 */
function isNightWritingWindow(date = new Date()): boolean {
  const hour = date.getHours();
  return hour >= MIDNIGHT_WINDOW_START_HOUR && hour < MIDNIGHT_WINDOW_END_HOUR;
}

export const isMidnightWriterUnlocked = (): boolean => readMidnightWriterStore().unlocked;
const getNightWindowWords = (): number => readMidnightWriterStore().nightWindowWords;

export function getMidnightWriterUnlockProgress() {
  const words = getNightWindowWords();
  const goal = MIDNIGHT_WRITER_UNLOCK_WORDS;
  // The percentage is rounded, so it can show 100 too early: 9,960 words give 100 percent with 40
  // words remaining. Use `unlocked` to tell whether the theme is available.
  return {
    words,
    goal,
    remaining: Math.max(goal - words, 0),
    percent: percentOf(words, goal),
  };
}

/** Counts the words if `time` is between midnight and 8:00, until the theme is unlocked. */
export function recordNightWindowWords(delta: number, time = new Date()) {
  const store = readMidnightWriterStore();
  if (delta <= 0 || store.unlocked || !isNightWritingWindow(time))
    return { nightWindowWords: store.nightWindowWords, newlyUnlocked: false };
  const nightWindowWords = store.nightWindowWords + delta;
  // For example, 9,900 stored words and a delta of 150 make 10,050, which unlocks the theme.
  const newlyUnlocked = nightWindowWords >= MIDNIGHT_WRITER_UNLOCK_WORDS;
  writeMidnightWriterStore({
    nightWindowWords,
    unlocked: newlyUnlocked,
    unlockedAt: newlyUnlocked ? time.toISOString() : store.unlockedAt,
  });
  // Listeners run synchronously, so the store must be written first for them to read `unlocked` as
  // true. If writing throws, no event is sent.
  if (newlyUnlocked) window.dispatchEvent(new CustomEvent(MIDNIGHT_WRITER_UNLOCKED_EVENT));
  return { nightWindowWords, newlyUnlocked };
}
