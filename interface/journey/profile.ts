/** What the author has reached in one workspace. */
import { changeEntry, readEntry } from './entry';
import type { WritingHistoryStore } from './history';

interface MilestoneUnlockRecord {
  milestoneId: string;
  /** When the milestone was unlocked, as ISO time. */
  unlockedAt: string;
}

export interface MilestoneStat {
  unlockCount: number;
  lastUnlockedAt: string;
}

export const PERSONAL_BEST_KINDS = ['longestSessionMinutes', 'bestDayWords', 'longestStreak'] as const;
export type PersonalBestKind = (typeof PERSONAL_BEST_KINDS)[number];
export type PersonalBests = Record<PersonalBestKind, number>;

const STATUS_KEYS = ['published', 'archived', 'draftComplete'] as const;
type LegacyStatusKey = (typeof STATUS_KEYS)[number];

/** A finished book, as it was when it was finished. */
export interface LegacyManuscript {
  documentId: string;
  projectId: string;
  title: string;
  coverImagePath: string | null;
  wordCount: number;
  completedAt: string;
  writingMinutes: number;
  sessionCount: number;
  xpEarned: number;
  characterCount: number;
  locationCount: number;
  noteCount: number;
  streakAtCompletion: number;
  statusKey: LegacyStatusKey;
}

export interface AuthorJourneyProfile {
  /** Experience (XP). Never lowered, not even by a prestige. */
  totalXp: number;
  /** Only `WritingSession` changes it. It is here because profile and history share one storage entry. */
  writingHistory?: WritingHistoryStore;
  /** The result of `fingerprintInputs` in the last `syncAuthorJourney`, to detect changes since. */
  evaluatedInputs?: string;
  /** Credited words that haven't been converted into XP yet. */
  wordXpRemainder: number;
  /** Oldest first. A repeatable milestone can be listed several times. */
  unlocks: MilestoneUnlockRecord[];
  prestigeLevel: number;
  collectionRewardsClaimed: string[];
  /** The day on which the author last claimed the daily fortune. */
  claimedFortuneDate: string | null;
  seasonId: string;
  seasonXp: number;
  personalBests: PersonalBests;
  /** The day on which each kind of personal best was last rewarded. */
  personalBestAwardDates: Partial<Record<PersonalBestKind, string>>;
  milestoneStats: Record<string, MilestoneStat>;
  dynamicTitleId: string | null;
  dynamicTitleExpiresAt: string | null;
  legacyManuscripts: LegacyManuscript[];
  /** The highest word count seen of each document: only what goes beyond it is credited. */
  wordCreditPeakByDocument: Record<string, number>;
  wordCreditSeeded: boolean;
  /** XP from rewards in the current prestige cycle; it has a cap. `cycleWordXp` is the XP for written words. */
  cycleBonusXp: number;
  cycleWordXp: number;
}

export const AUTHOR_JOURNEY_CHANGED_EVENT = 'lorewick:author-journey-changed';
export const notifyAuthorJourneyChanged = () => window.dispatchEvent(new Event(AUTHOR_JOURNEY_CHANGED_EVENT));

const emptyPersonalBests = (): PersonalBests => ({
  longestSessionMinutes: 0,
  bestDayWords: 0,
  longestStreak: 0,
});

type Stored = Readonly<Record<string, unknown>>;
const isObject = (value: unknown): value is Stored => typeof value === 'object' && value !== null;
const objectOr = (value: unknown): Stored => (isObject(value) ? value : {});
const isText = (value: unknown): value is string => typeof value === 'string';
const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);
const numberOr = (value: unknown) => (isFiniteNumber(value) ? value : 0);
const textOrNull = (value: unknown) => (isText(value) ? value : null);
const listOr = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** Removes the invalid members of a stored object. Without any, returns the object itself: copying it can be slow. */
function pick<Value>(stored: unknown, isKept: (value: unknown, name: string) => value is Value) {
  const members = Object.entries(objectOr(stored));
  const kept = members.filter((member): member is [string, Value] => isKept(member[1], member[0]));
  const isSound = kept.length === members.length && isObject(stored) && !Array.isArray(stored);
  return isSound ? (stored as Record<string, Value>) : Object.fromEntries(kept);
}

const isUnlock = (entry: unknown): entry is MilestoneUnlockRecord =>
  isObject(entry) && isText(entry.milestoneId) && isText(entry.unlockedAt);

function toLegacyManuscripts(stored: unknown): LegacyManuscript[] {
  return listOr(stored).flatMap((entry) => {
    if (!isObject(entry)) return [];
    const { documentId, title, completedAt } = entry;
    if (!isText(documentId) || !isText(title) || !isText(completedAt)) return [];
    return {
      documentId,
      projectId: textOrNull(entry.projectId) ?? '',
      title,
      coverImagePath: textOrNull(entry.coverImagePath),
      wordCount: numberOr(entry.wordCount),
      completedAt,
      writingMinutes: numberOr(entry.writingMinutes),
      sessionCount: numberOr(entry.sessionCount),
      xpEarned: numberOr(entry.xpEarned),
      characterCount: numberOr(entry.characterCount),
      locationCount: numberOr(entry.locationCount),
      noteCount: numberOr(entry.noteCount),
      streakAtCompletion: numberOr(entry.streakAtCompletion),
      statusKey: STATUS_KEYS.find((key) => key === entry.statusKey) ?? 'draftComplete',
    };
  });
}

/** Returns a complete profile, whatever was stored. A member that is missing or of a wrong type gets its default. */
export function normalizeProfile(raw: unknown): AuthorJourneyProfile {
  const stored = objectOr(raw);
  const isAwardDate = (value: unknown, kind: string): value is string =>
    isText(value) && PERSONAL_BEST_KINDS.some((known) => known === kind);
  return {
    totalXp: numberOr(stored.totalXp),
    ...(isObject(stored.writingHistory) && {
      writingHistory: stored.writingHistory as unknown as WritingHistoryStore,
    }),
    ...(isText(stored.evaluatedInputs) && { evaluatedInputs: stored.evaluatedInputs }),
    wordXpRemainder: numberOr(stored.wordXpRemainder),
    unlocks: listOr(stored.unlocks).filter(isUnlock),
    prestigeLevel: numberOr(stored.prestigeLevel),
    collectionRewardsClaimed: listOr(stored.collectionRewardsClaimed).filter(isText),
    claimedFortuneDate: textOrNull(stored.claimedFortuneDate),
    seasonId: textOrNull(stored.seasonId) ?? '',
    seasonXp: numberOr(stored.seasonXp),
    personalBests: { ...emptyPersonalBests(), ...objectOr(stored.personalBests) },
    personalBestAwardDates: pick(stored.personalBestAwardDates, isAwardDate),
    milestoneStats: { ...objectOr(stored.milestoneStats) } as Record<string, MilestoneStat>,
    dynamicTitleId: textOrNull(stored.dynamicTitleId),
    dynamicTitleExpiresAt: textOrNull(stored.dynamicTitleExpiresAt),
    legacyManuscripts: toLegacyManuscripts(stored.legacyManuscripts),
    wordCreditPeakByDocument: pick(stored.wordCreditPeakByDocument, isFiniteNumber),
    wordCreditSeeded: stored.wordCreditSeeded === true,
    cycleBonusXp: numberOr(stored.cycleBonusXp),
    cycleWordXp: numberOr(stored.cycleWordXp),
  };
}

export const readAuthorJourneyProfile = (databasePath: string | null): AuthorJourneyProfile =>
  normalizeProfile(readEntry(databasePath));

/** Compares by value. Profiles are never modified in place, so most members are the same objects and need no JSON. */
export const areSameProfiles = (left: AuthorJourneyProfile, right: AuthorJourneyProfile): boolean =>
  (Object.keys({ ...left, ...right }) as (keyof AuthorJourneyProfile)[]).every(
    (name) => left[name] === right[name] || JSON.stringify(left[name]) === JSON.stringify(right[name]),
  );

/** Keeps the stored writing history, because the one in `profile` may be stale. */
export function writeAuthorJourneyProfile(databasePath: string | null, profile: AuthorJourneyProfile): void {
  if (!databasePath) return;
  changeEntry(databasePath, ({ writingHistory }) =>
    isObject(writingHistory) ? { ...profile, writingHistory } : { ...profile },
  );
}
