/** The writing history of a workspace: words, minutes and sessions of each day. */
import { addDays, getLocalDateKey, parseLocalDateKey } from '../session/dates';
import { afterStored, changeEntry, readEntry, storeTogether } from './entry';
import { recordNightWindowWords } from './nightWindow';

type ByDay = Readonly<Record<string, number>>;

/** The `daily…` maps have the figures of each day, the `…Today` members those of the day `dateKey`. */
export interface WritingHistoryStore {
  /** The day of the `…Today` figures, YYYY-MM-DD. */
  dateKey: string;
  wordsWrittenToday: number;
  writingMinutesToday: number;
  sessionsToday: number;
  /** When words were last recorded on the day `dateKey`, as ISO time. */
  lastSessionAt: string | null;
  dailyWordCounts: ByDay;
  dailyWritingMinutes: ByDay;
  dailySessionCounts: ByDay;
}

export interface DailyWritingStats {
  dateKey: string;
  words: number;
  minutes: number;
  sessions: number;
}

export interface WritingHistoryTotals {
  totalSessions: number;
  totalMinutes: number;
  totalWords: number;
  writingDays: number;
}

/** After a pause of this length, further words start a new writing session. */
const SESSION_GAP_MS = 30 * 60 * 1000;
const LEGACY_HISTORY_KEY = 'lorewick-writing-session';
const COUNTER_KEY = 'lorewick-writing-session.global-words-v2';
export const WRITING_HISTORY_CHANGED_EVENT = 'lorewick:writing-history-changed';

/** Minutes count for the journey only on days with enough words: an open editor alone earns nothing. */
const getMinWordsForMinutesTarget = (minutes: number): number =>
  minutes <= 0 ? 0 : Math.min(500, Math.max(25, Math.floor(2 * minutes)));
const dayMinutesQualifyForMilestones = (words: number, minutes: number): boolean =>
  words >= getMinWordsForMinutesTarget(minutes);
export const getQualifyingMinutesForDay = (words: number, minutes: number): number =>
  minutes > 0 && dayMinutesQualifyForMilestones(words, minutes) ? minutes : 0;

const qualifyingMinutes = (days: readonly DailyWritingStats[]) =>
  days.map(({ words, minutes }) => getQualifyingMinutesForDay(words, minutes));
const getQualifyingTotalMinutes = (days: readonly DailyWritingStats[]): number =>
  qualifyingMinutes(days).reduce((sum, minutes) => sum + minutes, 0);
const getQualifyingLongestDayMinutes = (days: readonly DailyWritingStats[]): number =>
  qualifyingMinutes(days).reduce((most, minutes) => Math.max(most, minutes), 0);

const finite = (value: unknown): number => (Number.isFinite(value) ? (value as number) : 0);
const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

/**
 * If a new day has begun, moves the `…Today` figures into the maps. The same day can come twice, after a flight west
 * or a corrected clock: its figures then continue from the maps.
 */
function rollOver(raw: unknown, today: string): WritingHistoryStore {
  const stored = (isObject(raw) ? raw : {}) as Partial<WritingHistoryStore>;
  const isToday = stored.dateKey === today;
  const day = typeof stored.dateKey === 'string' && !isToday ? stored.dateKey : '';
  const withLastDay = (map: unknown, figure: unknown): ByDay => {
    const days = isObject(map) ? (map as ByDay) : {};
    const count = finite(figure);
    return day && count ? { ...days, [day]: Math.max(finite(days[day]), count) } : days;
  };
  const dailyWordCounts = withLastDay(stored.dailyWordCounts, stored.wordsWrittenToday);
  const dailyWritingMinutes = withLastDay(stored.dailyWritingMinutes, stored.writingMinutesToday);
  const dailySessionCounts = withLastDay(stored.dailySessionCounts, stored.sessionsToday);
  return {
    dateKey: today,
    wordsWrittenToday: finite(isToday ? stored.wordsWrittenToday : dailyWordCounts[today]),
    writingMinutesToday: finite(isToday ? stored.writingMinutesToday : dailyWritingMinutes[today]),
    sessionsToday: finite(isToday ? stored.sessionsToday : dailySessionCounts[today]),
    lastSessionAt: isToday && typeof stored.lastSessionAt === 'string' ? stored.lastSessionAt : null,
    dailyWordCounts,
    dailyWritingMinutes,
    dailySessionCounts,
  };
}

/** The words credited in all workspaces together. */
export function readWordCounter(): number {
  try {
    return finite(Number(localStorage.getItem(COUNTER_KEY)));
  } catch {
    return 0;
  }
}

/** Adds words to the totals over all workspaces. */
function addToGlobalTotals(words: number, time: Date): void {
  try {
    localStorage.setItem(COUNTER_KEY, String(readWordCounter() + words));
    recordNightWindowWords(words, time);
  } catch {
    // The storage is full. The words are credited to their workspace; only these totals miss them.
  }
}

interface Days {
  store: WritingHistoryStore;
  /** All days by their date, newest first. Today is always included. */
  byKey: ReadonlyMap<string, DailyWritingStats>;
}

const statsOfToday = (store: WritingHistoryStore): DailyWritingStats => ({
  dateKey: store.dateKey,
  words: store.wordsWrittenToday,
  minutes: store.writingMinutesToday,
  sessions: store.sessionsToday,
});

function toDays(store: WritingHistoryStore): Days {
  const { dateKey: today, dailyWordCounts, dailyWritingMinutes, dailySessionCounts } = store;
  const maps = [dailyWordCounts, dailyWritingMinutes, dailySessionCounts];
  const byKey = new Map<string, DailyWritingStats>();
  for (const dateKey of [...new Set([today, ...maps.flatMap(Object.keys)])].sort().reverse())
    byKey.set(dateKey, {
      dateKey,
      words: finite(dailyWordCounts[dateKey]),
      minutes: finite(dailyWritingMinutes[dateKey]),
      sessions: finite(dailySessionCounts[dateKey]),
    });
  return { store, byKey: byKey.set(today, statsOfToday(store)) };
}

const daysCache = new WeakMap<object, Days>();

/** Cached until the history or the date changes, because sorting years of days takes long. */
function readDays(source: unknown, today: string): Days {
  const earlier = isObject(source) ? daysCache.get(source) : undefined;
  if (earlier?.store.dateKey === today) return earlier;
  const days = toDays(rollOver(source, today));
  if (isObject(source)) daysCache.set(source, days);
  return days;
}

/** The writing history of a workspace (empty without a `databasePath`) or of earlier versions ("legacy", read-only). */
export class WritingSession {
  constructor(private readonly source: { databasePath: string | null } | 'legacy') {}

  getWordsWrittenToday = (): number => this.read().store.wordsWrittenToday;
  getWritingMinutesToday = (): number => this.read().store.writingMinutesToday;
  getDailyWordCount = (dateKey: string): number => this.getDailyWritingStats(dateKey).words;
  getDailySessionCount = (dateKey: string): number => this.getDailyWritingStats(dateKey).sessions;

  getDailyWritingStats = (dateKey: string): DailyWritingStats =>
    this.read().byKey.get(dateKey) ?? { dateKey, words: 0, minutes: 0, sessions: 0 };

  /** The figures of all days, newest first. Today is always included. */
  getAllDailyWritingStats = (): DailyWritingStats[] => [...this.read().byKey.values()];

  /** The last seven days, today last. */
  getSevenDayWordMomentum(dateLocale: string): { dayKey: string; label: string; count: number }[] {
    const now = new Date();
    return [6, 5, 4, 3, 2, 1, 0].map((daysAgo) => {
      const date = addDays(now, -daysAgo);
      const dayKey = getLocalDateKey(date);
      const label = date.toLocaleDateString(dateLocale, { weekday: 'short' });
      return { dayKey, label, count: this.getDailyWordCount(dayKey) };
    });
  }

  /** Days in a row with words, up to today. 0 if nothing has been written today. */
  getWritingStreakFromSession(): number {
    const now = new Date();
    const { byKey } = this.read(now);
    let streak = 0;
    while (byKey.get(getLocalDateKey(addDays(now, -streak)))?.words) streak += 1;
    return streak;
  }

  getLongestWritingStreak(): number {
    let longest = 0;
    let run = 0;
    let previous: number | null = null;
    for (const { dateKey, words } of this.getAllDailyWritingStats().reverse()) {
      const noon = parseLocalDateKey(dateKey)?.getTime();
      if (words <= 0 || noon === undefined) continue;
      // Rounded: around daylight saving changes, two noons are 23 or 25 hours apart.
      const isNextDay = previous !== null && Math.round((noon - previous) / 86_400_000) === 1;
      run = isNextDay ? run + 1 : 1;
      longest = Math.max(longest, run);
      previous = noon;
    }
    return longest;
  }

  /** The words from `start` to `end`, both days included. */
  sumWordsInRange = (start: Date, end: Date): number => this.sumInRange(start, end, 'words');
  sumMinutesInRange = (start: Date, end: Date): number => this.sumInRange(start, end, 'minutes');

  getSessionHistoryTotals(): WritingHistoryTotals {
    const days = this.getAllDailyWritingStats().filter(({ words, minutes }) => words > 0 || minutes > 0);
    const total = (figure: (day: DailyWritingStats) => number) =>
      days.reduce((sum, day) => sum + figure(day), 0);
    return {
      totalSessions: total(({ words, sessions }) => Math.max(sessions, words > 0 ? 1 : 0)),
      totalMinutes: total(({ minutes }) => minutes),
      totalWords: total(({ words }) => words),
      writingDays: days.length,
    };
  }

  getQualifyingSessionHistoryTotals(): WritingHistoryTotals {
    const totalMinutes = getQualifyingTotalMinutes(this.getAllDailyWritingStats());
    return { ...this.getSessionHistoryTotals(), totalMinutes };
  }

  getQualifyingWritingMinutesToday(): number {
    const { wordsWrittenToday, writingMinutesToday } = this.read().store;
    return getQualifyingMinutesForDay(wordsWrittenToday, writingMinutesToday);
  }

  getQualifyingLongestSessionMinutes = (): number =>
    getQualifyingLongestDayMinutes(this.getAllDailyWritingStats());

  recordWordsAdded(delta: number, time = new Date()): void {
    const databasePath = this.pathForRecording(delta);
    if (!databasePath) return;
    storeTogether(databasePath, () => {
      const { store } = this.read(time);
      const { dateKey, lastSessionAt } = store;
      const words = store.wordsWrittenToday + delta;
      const sinceLast = lastSessionAt ? time.getTime() - Date.parse(lastSessionAt) : Number.POSITIVE_INFINITY;
      const isNewSession = store.sessionsToday === 0 || !(sinceLast < SESSION_GAP_MS);
      const sessions = store.sessionsToday + (isNewSession ? 1 : 0);
      this.write(databasePath, {
        ...store,
        wordsWrittenToday: words,
        sessionsToday: sessions,
        lastSessionAt: time.toISOString(),
        dailyWordCounts: { ...store.dailyWordCounts, [dateKey]: words },
        dailySessionCounts: { ...store.dailySessionCounts, [dateKey]: sessions },
      });
      afterStored(() => addToGlobalTotals(delta, time));
    });
  }

  /** Minutes are ignored until the day has words: an open editor alone isn't writing. */
  recordWritingMinutes(delta: number): void {
    const databasePath = this.pathForRecording(delta);
    if (!databasePath) return;
    const { store } = this.read();
    if (store.wordsWrittenToday <= 0) return;
    const minutes = store.writingMinutesToday + delta;
    this.write(databasePath, {
      ...store,
      writingMinutesToday: minutes,
      dailyWritingMinutes: { ...store.dailyWritingMinutes, [store.dateKey]: minutes },
    });
    afterStored(() => window.dispatchEvent(new Event(WRITING_HISTORY_CHANGED_EVENT)));
  }

  private sumInRange(start: Date, end: Date, figure: 'words' | 'minutes'): number {
    const [first, last] = [getLocalDateKey(start), getLocalDateKey(end)];
    return this.getAllDailyWritingStats()
      .filter(({ dateKey }) => first <= dateKey && dateKey <= last)
      .reduce((sum, day) => sum + day[figure], 0);
  }

  private pathForRecording(delta: number): string | null {
    const isCountable = Number.isFinite(delta) && delta > 0;
    return isCountable && this.source !== 'legacy' ? this.source.databasePath : null;
  }

  private read(now = new Date()): Days {
    return readDays(this.readSource(), getLocalDateKey(now));
  }

  /** The stored history. An unchanged one is usually the same object, which `daysCache` uses as its key. */
  private readSource(): unknown {
    if (this.source === 'legacy') return readLegacyHistory();
    return this.source.databasePath ? readEntry(this.source.databasePath).writingHistory : null;
  }

  private write(databasePath: string, writingHistory: WritingHistoryStore): void {
    const { dateKey } = writingHistory;
    const byKey = new Map(readDays(this.readSource(), dateKey).byKey).set(
      dateKey,
      statsOfToday(writingHistory),
    );
    daysCache.set(writingHistory, { store: writingHistory, byKey });
    changeEntry(databasePath, (entry) => ({ ...entry, writingHistory }));
  }
}

let legacy: { text: string | null; history: unknown } = { text: null, history: null };

/** Earlier versions recorded one history, independent of workspaces. It is only read now. */
function readLegacyHistory(): unknown {
  try {
    const text = localStorage.getItem(LEGACY_HISTORY_KEY);
    if (text !== legacy.text) {
      legacy = { text, history: null };
      legacy.history = JSON.parse(text ?? 'null');
    }
    return legacy.history;
  } catch {
    return null;
  }
}

/** Without an argument: the history that earlier versions recorded independently of workspaces. */
export function createWritingSession(...workspace: [databasePath: string | null] | []): WritingSession {
  return new WritingSession(workspace.length === 0 ? 'legacy' : { databasePath: workspace[0] || null });
}
