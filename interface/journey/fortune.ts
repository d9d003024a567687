/** The daily fortune: a little XP and an encouraging quote. Authors can claim it once on every day they write. */
import { getLocalDateKey } from '../session/dates';

export const DAILY_FORTUNE_XP = 25;

/** Text keys below "authorJourney.fortune". */
const FORTUNE_QUOTES = [
  'fortune1',
  'fortune2',
  'fortune3',
  'fortune4',
  'fortune5',
  'fortune6',
  'fortune7',
  'fortune8',
] as const;
type FortuneQuoteKey = (typeof FORTUNE_QUOTES)[number];

/** The same quote for the whole day. */
export function getDailyFortuneQuoteKey(date = new Date()): FortuneQuoteKey {
  let hash = 0;
  for (const character of getLocalDateKey(date)) hash = (hash * 31 + character.charCodeAt(0)) % 2 ** 32;
  return FORTUNE_QUOTES[hash % FORTUNE_QUOTES.length] ?? FORTUNE_QUOTES[0];
}

export const isFortuneClaimable = (
  claimedFortuneDate: string | null,
  wordsToday: number,
  date = new Date(),
): boolean => wordsToday > 0 && claimedFortuneDate !== getLocalDateKey(date);
