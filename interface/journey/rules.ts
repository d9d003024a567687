/** Checks which milestones the author has reached. Nothing is stored here. */

import { isArticleCompleted } from '../../shared/books/articleStatus';
import { sumWords } from '../../shared/books/bookStructure';
import type { DocumentRecord, ProjectRecord } from '../../shared/records';
import { getLocalDateKey, parseLocalDateKey } from '../session/dates';
import {
  getPreviousChainMilestoneId,
  MILESTONE_CATALOG,
  type MilestoneDefinition,
  type MilestoneRule,
} from './catalogue';
import { createWritingSession, getQualifyingMinutesForDay } from './history';
import type { AuthorJourneyProfile } from './profile';
import { EMPTY_STORY_BIBLE_COUNTS, type StoryBibleCounts } from './storyBibleCounts';

/** All figures that milestones depend on, at the time `now`. */
export interface MilestoneContext {
  /**
   * Taken from the totals of the session history, while `projectWords` adds up the documents
   * passed in, so neither figure can be derived from the other.
   */
  lifetimeWords: number;
  projectWords: number;
  currentStreak: number;
  longestStreak: number;
  wordsToday: number;
  /** 0 if too few words were written today: an open editor earns nothing. The other minute figures omit such days. */
  minutesToday: number;
  sessionsToday: number;
  /**
   * The highest word count of a single day in the daily statistics, 0 when there are no days yet.
   */
  maxDayWords: number;
  totalSessions: number;
  totalWritingMinutes: number;
  longestSessionMinutes: number;
  chaptersWithWords: number;
  /** Chapters with the status "final" or "archived". */
  chaptersCompleted: number;
  scenesWithWords: number;
  /**
   * Uses the same test as for chapters, so an archived scene counts too. Words aren't required: an
   * empty scene with a completed status is included.
   */
  scenesCompleted: number;
  /**
   * The words of the largest book, not the sum of all books: with books of 40,000 and 25,000 words
   * this is 40,000.
   */
  maxManuscriptWords: number;
  manuscriptsPublished: number;
  /**
   * Books for which `getBookStatusKey` gives a key: published, archived or with a complete draft.
   * A published book therefore counts here and in `manuscriptsPublished`.
   */
  manuscriptsFinished: number;
  partsCompleted: number;
  chaptersRevised: number;
  locationCount: number;
  characterCount: number;
  projectCount: number;
  manuscriptCount: number;
  /**
   * One instant for the whole evaluation: the hour rules and the once-a-day check of repeatable
   * milestones both read it instead of asking the clock again.
   */
  now: Date;
  /** Whole days without words between the last two days with words; null when there are none. */
  daysSinceLastWriteBeforeToday: number | null;
}

/**
 * `progress` isn't capped at `target`: 1,200 words against a minimum of 1,000 stay 1,200, so code
 * that draws a bar or a percentage has to expect values above the target.
 */
interface RuleProgress {
  progress: number;
  target: number;
  satisfied: boolean;
}

/**
 * The locks are worked out apart from `unlocked`, so a milestone can be unlocked and still have a
 * lock flag set. Test `unlocked` first when choosing what to show.
 */
export interface EvaluatedMilestone {
  definition: MilestoneDefinition;
  unlocked: boolean;
  /** When the milestone was first unlocked. */
  unlockedAt: string | null;
  progress: number;
  target: number;
  chainLocked: boolean;
  prestigeLocked: boolean;
}

export interface MilestoneUnlockReward {
  milestoneId: string;
  xpAwarded: number;
}

/** The members of a document that the journey needs. */
export type JourneyDocument = Pick<
  DocumentRecord,
  | 'id'
  | 'projectId'
  | 'type'
  | 'parentId'
  | 'title'
  | 'status'
  | 'wordCount'
  | 'manuscriptStatus'
  | 'coverImagePath'
>;

const isCompleted = ({ status }: JourneyDocument): boolean => isArticleCompleted(status);

const BOOK_WORDS: readonly string[] = ['chapter', 'scene', 'part', 'section'];
/**
 * Parts and sections are left out here although `BOOK_WORDS` has them, and articles are in. The
 * project total and the totals of the books thus cover different documents.
 */
const PROSE: readonly string[] = ['chapter', 'scene', 'article'];
const LEGACY_MIN_WORDS = 10_000;

const getProseWordTotal = (documents: readonly JourneyDocument[]): number =>
  sumWords(documents.filter(({ type }) => PROSE.includes(type)));

/**
 * An archived chapter doesn't count as revised, although it does count as completed in
 * `chaptersCompleted`.
 */
const countChaptersRevised = (documents: readonly JourneyDocument[]): number =>
  documents.filter(({ type, status }) => type === 'chapter' && (status === 'revision' || status === 'final'))
    .length;

interface BookFigures {
  book: JourneyDocument;
  words: number;
  chapters: number;
  completedChapters: number;
}

/** The figures of all books and newsletters. Only documents directly in them count, not those inside parts. */
export function measureBooks(documents: readonly JourneyDocument[]): BookFigures[] {
  const books = new Map<string, BookFigures>();
  // All books are registered before any child is looked at, so the result doesn't depend on
  // whether a book comes before or after its chapters in the list.
  for (const book of documents)
    if (book.type === 'manuscript') books.set(book.id, { book, words: 0, chapters: 0, completedChapters: 0 });
  for (const document of documents) {
    // Undefined both for documents at the top level and for those whose parent isn't a book. A
    // scene inside a chapter has the chapter as its parent and is therefore skipped.
    const figures = document.parentId === null ? undefined : books.get(document.parentId);
    if (!figures || !BOOK_WORDS.includes(document.type)) continue;
    // Every type in `BOOK_WORDS` adds words, but only chapters go on to the chapter counts. A book
    // that directly holds a final chapter of 3,000 words, a scene of 500 and an article of 200
    // gets 3,500 words, 1 chapter and 1 completed chapter.
    figures.words += document.wordCount;
    if (document.type !== 'chapter') continue;
    figures.chapters += 1;
    if (isCompleted(document)) figures.completedChapters += 1;
  }
  return [...books.values()];
}

/** In which way the book is finished, or null if it isn't. */
function getManuscriptStatusKey(
  manuscript: Pick<DocumentRecord, 'status' | 'manuscriptStatus'>,
  wordCount: number,
  completedChapters: number,
  totalChapters: number,
): 'published' | 'archived' | 'draftComplete' | null {
  // The order decides when several cases apply: a published book that was archived later still
  // gives 'published'. Neither of these two cases looks at words or chapters.
  if (manuscript.manuscriptStatus === 'published') return 'published';
  if (manuscript.status === 'archived') return 'archived';
  // `Math.max(1, …)` keeps a book without chapters from passing as 0 of 0. With 12,000 words, 3
  // completed chapters of 4 give null and 4 of 4 give 'draftComplete'; with 9,999 words the result
  // is null in both cases.
  const isDraftComplete = wordCount >= LEGACY_MIN_WORDS && completedChapters >= Math.max(1, totalChapters);
  return isDraftComplete ? 'draftComplete' : null;
}

export const getBookStatusKey = ({ book, words, completedChapters, chapters }: BookFigures) =>
  getManuscriptStatusKey(book, words, completedChapters, chapters);

const getMaxManuscriptWords = (documents: readonly JourneyDocument[]): number =>
  measureBooks(documents).reduce((most, { words }) => Math.max(most, words), 0);

/**
 * The status key itself serves as the filter: its strings are truthy and null is dropped. An empty
 * string as a further key would silently not be counted.
 */
const countManuscriptsFinished = (documents: readonly JourneyDocument[]): number =>
  measureBooks(documents).filter(getBookStatusKey).length;

/** A part counts as completed as soon as one of its chapters has words. */
function countPartsCompleted(documents: readonly JourneyDocument[]): number {
  // Holds the parents of all chapters with words, so each part needs just one lookup. The parent
  // may also be a book or null, which does no harm because only the ids of parts are looked up.
  const drafted = new Set(
    documents.filter(({ type, wordCount }) => type === 'chapter' && wordCount > 0).map((one) => one.parentId),
  );
  return documents.filter(({ type, id }) => type === 'part' && drafted.has(id)).length;
}

const getMaxDayWords = (databasePath: string | null): number =>
  createWritingSession(databasePath)
    .getAllDailyWritingStats()
    .reduce((most, { words }) => Math.max(most, words), 0);

/**
 * Compares the two most recent days with words. Once something has been written today, today is
 * the later of the two, and the result is the length of the break that has just ended.
 */
function getDaysSinceLastWriteBeforeToday(databasePath: string | null): number | null {
  // Relies on the statistics being ordered from the newest day to the oldest; in the other order
  // the difference would be negative. Days with 0 words are removed first, since they would
  // otherwise end a break.
  const [last, before] = createWritingSession(databasePath)
    .getAllDailyWritingStats()
    .filter(({ words }) => words > 0)
    .slice(0, 2)
    .map(({ dateKey }) => parseLocalDateKey(dateKey)?.getTime());
  // Covers fewer than two days with words as well as a date key that can't be parsed.
  if (last === undefined || before === undefined) return null;
  // Rounding absorbs the hour that a change of daylight saving time adds or removes. Words on 1
  // and 10 March give 9 - 1 = 8 days; words on two days in a row give 0, which `||` turns into
  // null.
  return Math.round((last - before) / 86_400_000) - 1 || null;
}

export function buildMilestoneContext(
  documents: readonly JourneyDocument[],
  projects: readonly Pick<ProjectRecord, 'id'>[],
  storyBible: StoryBibleCounts = EMPTY_STORY_BIBLE_COUNTS,
  databasePath: string | null = null,
): MilestoneContext {
  // Read once and also used for the key of today's sessions, so that `sessionsToday` and `now`
  // belong to the same local day.
  const now = new Date();
  const session = createWritingSession(databasePath);
  const history = session.getQualifyingSessionHistoryTotals();
  const count = (type: string, isCounted: (document: JourneyDocument) => boolean = () => true) =>
    documents.filter((document) => document.type === type && isCounted(document)).length;
  const hasWords = ({ wordCount }: JourneyDocument) => wordCount > 0;
  return {
    lifetimeWords: history.totalWords,
    projectWords: getProseWordTotal(documents),
    currentStreak: session.getWritingStreakFromSession(),
    longestStreak: session.getLongestWritingStreak(),
    wordsToday: session.getWordsWrittenToday(),
    minutesToday: session.getQualifyingWritingMinutesToday(),
    sessionsToday: session.getDailySessionCount(getLocalDateKey(now)),
    maxDayWords: getMaxDayWords(databasePath),
    totalSessions: history.totalSessions,
    totalWritingMinutes: history.totalMinutes,
    longestSessionMinutes: session.getQualifyingLongestSessionMinutes(),
    chaptersWithWords: count('chapter', hasWords),
    chaptersCompleted: count('chapter', isCompleted),
    scenesWithWords: count('scene', hasWords),
    scenesCompleted: count('scene', isCompleted),
    maxManuscriptWords: getMaxManuscriptWords(documents),
    manuscriptsPublished: count('manuscript', ({ manuscriptStatus }) => manuscriptStatus === 'published'),
    manuscriptsFinished: countManuscriptsFinished(documents),
    partsCompleted: countPartsCompleted(documents),
    chaptersRevised: countChaptersRevised(documents),
    locationCount: storyBible.locationCount,
    characterCount: storyBible.characterCount,
    projectCount: projects.length,
    manuscriptCount: count('manuscript'),
    now,
    daysSinceLastWriteBeforeToday: getDaysSinceLastWriteBeforeToday(databasePath),
  };
}

type Figure = (context: MilestoneContext) => number;
/**
 * Maps the type of a rule to its figure. A type that has no entry here is looked up in `HABITS` by
 * `getRuleProgress`, so a new numeric rule needs an entry to be measured against its `min`.
 */
const FIGURES: Readonly<Record<string, Figure>> = {
  lifetime_words: (context) => context.lifetimeWords,
  project_words: (context) => context.projectWords,
  current_streak: (context) => context.currentStreak,
  longest_streak: (context) => context.longestStreak,
  words_today: (context) => context.wordsToday,
  minutes_today: (context) => getQualifyingMinutesForDay(context.wordsToday, context.minutesToday),
  max_day_words: (context) => context.maxDayWords,
  total_sessions: (context) => context.totalSessions,
  total_writing_minutes: (context) => context.totalWritingMinutes,
  chapters_with_words: (context) => context.chaptersWithWords,
  chapters_completed: (context) => context.chaptersCompleted,
  scenes_with_words: (context) => context.scenesWithWords,
  scenes_completed: (context) => context.scenesCompleted,
  manuscript_words: (context) => context.maxManuscriptWords,
  manuscripts_published: (context) => context.manuscriptsPublished,
  manuscripts_finished: (context) => context.manuscriptsFinished,
  parts_completed: (context) => context.partsCompleted,
  chapters_revised: (context) => context.chaptersRevised,
  location_count: (context) => context.locationCount,
  character_count: (context) => context.characterCount,
  project_count: (context) => context.projectCount,
  manuscript_count: (context) => context.manuscriptCount,
};

/**
 * Conditions without a number. They use the local hour of `now`, the time of the evaluation: at
 * 04:30 both hour rules hold, at 05:30 only `hidden_early_bird`. With words on 1 January and then
 * on 1 February, the break is 31 - 1 = 30 days, just enough for `hidden_comeback`.
 */
const HABITS: Readonly<Record<string, (context: MilestoneContext) => boolean>> = {
  hidden_night_owl: ({ now }) => now.getHours() < 5,
  hidden_early_bird: ({ now }) => now.getHours() < 6,
  hidden_comeback: ({ daysSinceLastWriteBeforeToday: days }) => days !== null && days >= 30,
};

export function getRuleProgress({ type, min = 0 }: MilestoneRule, context: MilestoneContext): RuleProgress {
  const progress = FIGURES[type]?.(context);
  // Compared with undefined because 0 is a valid figure. A numeric rule without `min` has the
  // target 0 and is satisfied from the start.
  if (progress !== undefined) return { progress, target: min, satisfied: progress >= min };
  // A habit needs words written today, whatever the hour. A type that is in neither table ends up
  // here too and is never satisfied.
  const satisfied = context.wordsToday > 0 && (HABITS[type]?.(context) ?? false);
  return { progress: satisfied ? 1 : 0, target: 1, satisfied };
}

const isMilestoneSatisfied = ({ rule }: MilestoneDefinition, context: MilestoneContext): boolean =>
  getRuleProgress(rule, context).satisfied;

export const isUnlocked = ({ unlocks }: AuthorJourneyProfile, milestoneId: string): boolean =>
  unlocks.some((unlock) => unlock.milestoneId === milestoneId);

/** Null for the rules in `HABITS`, which need no number. */
export const getRuleTarget = ({ min }: MilestoneRule): number | null => min ?? null;

export function isChainMilestoneAvailable(milestoneId: string, unlockedIds: ReadonlySet<string>): boolean {
  // Null means that no milestone has to come first, so it's available at once.
  const previous = getPreviousChainMilestoneId(milestoneId);
  return previous === null || unlockedIds.has(previous);
}

export const isPrestigeRequirementMet = (
  { requiresPrestige = 0 }: MilestoneDefinition,
  { prestigeLevel }: AuthorJourneyProfile,
): boolean => prestigeLevel >= requiresPrestige;

/** Whether a repeatable milestone can unlock again: at most once a day. */
function isRepeatableUnlockDue(
  { id, repeatable }: MilestoneDefinition,
  { milestoneStats }: AuthorJourneyProfile,
  { now }: MilestoneContext,
): boolean {
  // Without a recorded unlock there is nothing to repeat, and the first unlock goes through the
  // other branch in `findNewlyUnlockedMilestones`. `unlockMilestones` doesn't change
  // `milestoneStats`, so the daily limit depends on that record being updated separately.
  const stat = milestoneStats[id];
  // Calendar days in local time are compared, not 24 hours: an unlock at 23:50 can be followed by
  // another at 00:10.
  return !!repeatable && !!stat && getLocalDateKey(new Date(stat.lastUnlockedAt)) !== getLocalDateKey(now);
}

/**
 * A repeatable milestone can have several entries in `unlocks`; the set reduces them to one id.
 */
export const unlockedIdsOf = ({ unlocks }: AuthorJourneyProfile): ReadonlySet<string> =>
  new Set(unlocks.map(({ milestoneId }) => milestoneId));

function evaluateMilestone(
  definition: MilestoneDefinition,
  context: MilestoneContext,
  profile: AuthorJourneyProfile,
): EvaluatedMilestone {
  // New unlocks are appended to the list, so the first match is the oldest. The entry alone makes
  // a milestone unlocked: it stays so when the figures drop later, for instance after a chapter is
  // deleted.
  const first = profile.unlocks.find(({ milestoneId }) => milestoneId === definition.id);
  const { progress, target } = getRuleProgress(definition.rule, context);
  return {
    definition,
    unlocked: first !== undefined,
    unlockedAt: first?.unlockedAt ?? null,
    progress,
    target,
    chainLocked: !isChainMilestoneAvailable(definition.id, unlockedIdsOf(profile)),
    prestigeLocked: !isPrestigeRequirementMet(definition, profile),
  };
}

export const evaluateAllMilestones = (
  context: MilestoneContext,
  profile: AuthorJourneyProfile,
): EvaluatedMilestone[] =>
  MILESTONE_CATALOG.map((definition) => evaluateMilestone(definition, context, profile));

/** Finds at most one new milestone per chain, because the next one requires it to be unlocked in `profile`. */
export function findNewlyUnlockedMilestones(
  context: MilestoneContext,
  profile: AuthorJourneyProfile,
): MilestoneDefinition[] {
  // Fixed for the whole pass: what is found here doesn't open the next link of a chain. If the
  // first two of a chain are both satisfied, the second is found only when called again with the
  // updated profile.
  const unlockedIds = unlockedIdsOf(profile);
  return MILESTONE_CATALOG.filter(
    (definition) =>
      isPrestigeRequirementMet(definition, profile) &&
      isChainMilestoneAvailable(definition.id, unlockedIds) &&
      isMilestoneSatisfied(definition, context) &&
      (!unlockedIds.has(definition.id) || isRepeatableUnlockDue(definition, profile, context)),
  );
}

/** Returns the rewards but doesn't add their XP: `applyBonusXpBatch` does, up to the cap on bonus XP. */
export function unlockMilestones(
  profile: AuthorJourneyProfile,
  definitions: readonly MilestoneDefinition[],
  now = new Date(),
): { profile: AuthorJourneyProfile; rewards: MilestoneUnlockReward[] } {
  // Gives back the same profile object when nothing was unlocked; otherwise a new one is built and
  // the old one is left unchanged.
  if (definitions.length === 0) return { profile, rewards: [] };
  const unlockedIds = unlockedIdsOf(profile);
  // Repeatable milestones get another entry with each unlock, while the others are entered once.
  const taken = definitions.filter(({ id, repeatable }) => repeatable || !unlockedIds.has(id));
  const unlocks = taken.map(({ id }) => ({ milestoneId: id, unlockedAt: now.toISOString() }));
  return {
    profile: { ...profile, unlocks: [...profile.unlocks, ...unlocks] },
    rewards: definitions.map(({ id, xp, repeatable }) => ({
      milestoneId: id,
      xpAwarded: repeatable && unlockedIds.has(id) ? 0 : xp,
    })),
  };
}
