const LEGACY_HISTORY_KEY = 'lorewick-writing-session';
const COUNTER_KEY = 'lorewick-writing-session.global-words-v2';

const finite = (value: unknown): number => (typeof value === 'number' && Number.isFinite(value) ? value : 0);

/** The words of the history that belongs to no workspace; earlier versions wrote it, nothing does now. */
function legacyWords(): number {
  try {
    const history = JSON.parse(localStorage.getItem(LEGACY_HISTORY_KEY) ?? '{}');
    const days: Record<string, unknown> = { ...history.dailyWordCounts };
    // The record's own day stands in a member of its own and may not have reached the map.
    if (history.dateKey)
      days[history.dateKey] = Math.max(finite(days[history.dateKey]), finite(history.wordsWrittenToday));
    return Object.values(days).reduce<number>((sum, words) => sum + finite(words), 0);
  } catch {
    return 0;
  }
}

function countedWords(): number {
  try {
    return Math.max(0, finite(Number(localStorage.getItem(COUNTER_KEY))));
  } catch {
    return 0;
  }
}

/** Every word ever credited on this installation. */
export const getGlobalWritingWordTotal = (): number => legacyWords() + countedWords();
