import { expect, test } from 'vitest';
import { createTranslator } from '../../i18n';
import type { AuthorJourney } from '../../journey/context';
import type { JourneyMission } from '../../journey/missions';
import { type CoachFigures, suggestNext, summarizeJourney, summarizeStats } from './coachAdvice';

const t = createTranslator('en');

const figures = {
  daily: {
    ...{ wordsToday: 1200, wordsThisWeek: 1200, wordsThisMonth: 3000, averageWordsPerDay: 600 },
    bestWritingDay: { dateKey: '2026-03-05', words: 1800 },
  },
  progress: { manuscriptWords: 41_206, chaptersCompleted: 2 },
  streaks: { current: 3, longest: 9 },
  productivity: { totalSessions: 4, totalWritingMinutes: 135 },
  estimatedFinishDays: null,
  insights: [{ key: 'streak' }, { key: 'pages' }],
} as unknown as CoachFigures;

test('the coach is told the figures that there are', () => {
  expect(summarizeStats(figures)).toBe(
    [
      'Words today: 1,200',
      'Words this week: 1,200',
      'Words this month: 3,000',
      'Lifetime manuscript words in workspace: 41,206',
      'Current streak: 3 days (longest: 9)',
      'Writing sessions: 4',
      'Total writing time: 2h 15m',
      'Average words per day: 600',
      'Chapters completed: 2',
      'Best day: 1,800 words on 2026-03-05',
      'Insights: streak, pages',
    ].join('\n'),
  );
});

const mission = (change: Partial<JourneyMission>) =>
  ({ kind: 'milestone', labelKey: 'firstChapter', remaining: 1, rewardXp: 25, ...change }) as JourneyMission;
const missions = [
  mission({ kind: 'rank', labelKey: 'rankMission', labelParams: { rank: 'noviceWriter' }, remaining: 1500 }),
  mission({ kind: 'streak', labelKey: 'streakMission', labelParams: { days: 4 } }),
  mission({ kind: 'fortune', labelKey: 'fortuneMission' }),
  mission({}),
];

test('the journey is told with its missions by name', () => {
  const journey = {
    profile: {
      ...{ totalXp: 27_000, prestigeLevel: 1, seasonId: '', seasonXp: 40 },
      ...{ unlocks: [{}, {}], legacyManuscripts: [] },
    },
    rank: { titleKey: 'storyStarter', level: 2 },
    currentMissions: missions,
    nearUnlock: [
      {
        labelKey: 'wordMilestone',
        labelParams: { words: 5000 },
        remaining: 300,
        unit: 'words',
        rewardXp: 50,
      },
    ],
  } as unknown as AuthorJourney;
  expect(summarizeJourney(journey, t, 'en-US').split('\n')).toEqual([
    'Rank: Story Starter (level 2)',
    'Total XP: 27,000, prestige 1',
    'Season: current (40 season XP)',
    'Milestones unlocked: 2 / 59',
    'Current missions:',
    '- Reach Novice Writer (1,500 remaining, +25 XP)',
    '- Maintain your 4-day streak tomorrow (1 remaining, +25 XP)',
    "- Claim today's daily fortune (1 remaining, +25 XP)",
    expect.stringMatching(/^- .+ \(1 remaining, \+25 XP\)$/),
    'Near unlock:',
    expect.stringMatching(/^- .*5,000.*: 300 words away \(\+50 XP\)$/),
  ]);
});

test.each([
  ['missions', { wordsToday: 0, goal: null }, missions, 3, 'Reach Novice Writer'],
  ['to begin', { wordsToday: 0, goal: 500 }, [], 1, 'Start drafting in the editor'],
  ['the words that are missing', { wordsToday: 500, goal: 80_000 }, [], 1, '79,500 words'],
  ['nothing more', { wordsToday: 500, goal: 400 }, [], 0, undefined],
])('the brief suggests %s', (_, day, open, count, first) => {
  const suggestions = suggestNext(day, open, t, 'en-US');
  expect([suggestions.length, suggestions[0]?.slice(0, first?.length)]).toEqual([count, first]);
});
