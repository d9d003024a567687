/*
 * Combines the records stored in the profile with those found in the writing history and shows
 * them as a list of labels and values. PersonalRecords calls getPersonalRecords, which picks the
 * better figure from the two sources, and then formats the result for the reader's language.
 */
import type { Translator } from '../../i18n';
import { nounFor, useLocale } from '../../i18n';
import { createWritingSession } from '../history';
import type { PersonalBests } from '../profile';
import styles from './PersonalRecords.module.css';

const RecordStat = ({ label, value }: { label: string; value: string }) => (
  <div className={styles.record}>
    <dt>{label}</dt>
    <dd>{value}</dd>
  </div>
);

/** The words of the author's best day, with its date if that is known. */
export function formatBestDayValue(
  words: number,
  dateKey: string | null,
  dateLocale: string,
  t: Translator,
): string {
  const count = words.toLocaleString(dateLocale);
  // A key has the form year-month-day. Null becomes an empty string, which yields a single 0 and
  // no month or day, so the check below returns the words without a date.
  const [year, month, day] = (dateKey ?? '').split('-').map(Number);
  if (!(words > 0 && year && month && day)) return count;
  // Months count from 0 here, so 3 for March is passed as 2. Building the date from its parts
  // keeps it in local time; parsing the key as a string would mean midnight UTC and show the day
  // before in zones west of it.
  const date = new Date(year, month - 1, day).toLocaleDateString(dateLocale, {
    month: 'short',
    day: 'numeric',
    year: 'numeric',
  });
  return t('authorJourney.journeyPage.records.bestDayValue', { words: count, date });
}

/** The author's records. Best day and longest streak come from the writing history if it has better ones. */
function getPersonalRecords(databasePath: string | null, bests: PersonalBests) {
  const session = createWritingSession(databasePath);
  // The days come newest first, so that the sort keeps the newest of equal days first.
  const [bestDay] = session.getAllDailyWritingStats().toSorted((left, right) => right.words - left.words);
  // The date is kept just when the history accounts for the record. With 1,200 words stored and
  // 900 as the best day of the history, the result is 1,200 without a date; with 800 stored it is
  // 900 with its date.
  const bestDayWords = Math.max(bests.bestDayWords, bestDay?.words ?? 0);
  return {
    bestDayWords,
    bestDayDateKey: bestDay && bestDay.words >= bestDayWords ? bestDay.dateKey : null,
    longestStreak: Math.max(bests.longestStreak, session.getLongestWritingStreak()),
    longestSessionMinutes: bests.longestSessionMinutes,
    ...session.getSessionHistoryTotals(),
  };
}

export function PersonalRecords({
  databasePath,
  bests,
}: {
  databasePath: string | null;
  bests: PersonalBests;
}) {
  const { t, dateLocale } = useLocale();
  const number = (value: number) => value.toLocaleString(dateLocale);
  // Runs on every render, so the figures follow the history as it is at that moment.
  const records = getPersonalRecords(databasePath, bests);
  const minutes = records.longestSessionMinutes;
  // The keys are also the last part of the translation keys, and their order is the order on the
  // screen. A renamed key needs a renamed translation. Hours are rounded, so 89 minutes give 1 and
  // 90 give 2.
  const values = {
    longestStreak: `${number(records.longestStreak)} ${nounFor(records.longestStreak, t('pages.home.days'))}`,
    bestDay: formatBestDayValue(records.bestDayWords, records.bestDayDateKey, dateLocale, t),
    longestSession:
      minutes > 0 ? t('authorJourney.journeyPage.records.minutesValue', { minutes: number(minutes) }) : '—',
    totalWords: number(records.totalWords),
    totalSessions: number(records.totalSessions),
    totalHours: number(Math.round(records.totalMinutes / 60)),
  };
  return (
    <dl className={styles.records}>
      {Object.entries(values).map(([record, value]) => (
        <RecordStat key={record} label={t(`authorJourney.journeyPage.records.${record}`)} value={value} />
      ))}
    </dl>
  );
}
