/** Chooses which of the saved facts about a book are sent with an AI request, and formats them. */
import { normalizeAIMemoryContent } from '../../shared/ai/memoryRules';
import type { StoryMemoryCategory, StoryMemoryRecord } from '../../shared/records';
import { GREEK_STOP_WORDS, wordsOf } from '../../shared/text/words';

const MOST_IN_A_PROMPT = 8;
const MOST_WITHOUT_MATCH = 4;

/** The names of the categories in prompts, which are always in English. */
const LABELS: Record<StoryMemoryCategory, string> = {
  character: 'Character',
  location: 'Location',
  plot: 'Plot',
  world: 'World',
  style: 'Style',
  preference: 'Preference',
  continuity: 'Continuity',
  other: 'Other',
};

const STOP_WORDS = new Set([
  ...[
    'about after again also and are because before chapter characters connect could find for from',
    'have into locations more scene that the their there this with would you your',
  ]
    .join(' ')
    .split(' '),
  ...GREEK_STOP_WORDS,
]);

const tokenizeForMemory = (value: string): Set<string> =>
  new Set(wordsOf(value).filter((term) => term.length >= 3 && !STOP_WORDS.has(term)));

function scoreMemory({ content, category }: StoryMemoryRecord, terms: ReadonlySet<string>): number {
  const text = wordsOf(content).join(' ');
  const isAlwaysRelevant = category === 'preference' || category === 'continuity';
  return [...terms].reduce(
    (score, term) => score + (text.includes(term) ? 2 : 0) + (category.includes(term) ? 1 : 0),
    isAlwaysRelevant ? 1 : 0,
  );
}

/** Returns the facts that share words with the request, and those on preferences or continuity; else the newest. */
export function selectRelevantAIMemories(
  memories: readonly StoryMemoryRecord[],
  query: string,
): StoryMemoryRecord[] {
  const newestFirst = memories.toSorted(
    (one, next) => Date.parse(next.updatedAt) - Date.parse(one.updatedAt),
  );
  const terms = tokenizeForMemory(query);
  const touched = newestFirst
    .map((memory) => ({ memory, score: terms.size > 0 ? scoreMemory(memory, terms) : 0 }))
    .filter(({ score }) => score > 0)
    .sort((one, next) => next.score - one.score)
    .map(({ memory }) => memory);
  return touched.length > 0 ? touched.slice(0, MOST_IN_A_PROMPT) : newestFirst.slice(0, MOST_WITHOUT_MATCH);
}

export const buildAIMemoryContext = (
  memories: readonly StoryMemoryRecord[],
  limit = MOST_IN_A_PROMPT,
): string =>
  memories
    .slice(0, limit)
    .flatMap(({ category, content }) => {
      const text = normalizeAIMemoryContent(content);
      return text ? [`- [${LABELS[category]}] ${text}`] : [];
    })
    .join('\n');
