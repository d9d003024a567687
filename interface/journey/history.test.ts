// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createWritingSession, getQualifyingMinutesForDay } from './history';
import { getGlobalWritingWordTotal } from './lifetimeWords';
import { readMidnightWriterStore } from './nightWindow';

const KEY = '/library/lorewick.db';
const session = () => createWritingSession(KEY);

/** "Athens 2026-03-05 23:50 +300" records 300 words at that time in that time zone; "+5m" records 5 minutes. */
function live(step: string): void {
  const [, place = '', day, time, amount = '', unit] =
    /^(\w+) (\S+) (\S+)(?: \+(\d+)(m?))?$/.exec(step) ?? [];
  vi.stubEnv('TZ', { Athens: 'Europe/Athens', NewYork: 'America/New_York' }[place] ?? 'UTC');
  vi.setSystemTime(new Date(`${day}T${time}:00`));
  if (unit) session().recordWritingMinutes(Number(amount));
  else if (amount) session().recordWordsAdded(Number(amount));
}

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

describe('each day keeps its own words, minutes and sessions', () => {
  const today = (...figures: number[]) => figures;
  test.each<[string, string[], Record<string, number[]>]>([
    [
      'around midnight',
      ['Athens 2026-03-05 23:50 +300', 'Athens 2026-03-06 00:10 +20'],
      { '2026-03-05': today(300, 0, 1), '2026-03-06': today(20, 0, 1) },
    ],
    [
      'when a flight brings the day back',
      [
        'Athens 2026-03-05 20:00 +900',
        'Athens 2026-03-05 20:01 +30m',
        'Athens 2026-03-06 01:00 +300',
        'NewYork 2026-03-05 21:00 +50',
        'NewYork 2026-03-06 09:00 +7',
      ],
      { '2026-03-05': today(950, 30, 2), '2026-03-06': today(307, 0, 2) },
    ],
    [
      'with a break of half an hour between two sessions',
      ['UTC 2026-03-05 10:00 +10', 'UTC 2026-03-05 10:29 +10', 'UTC 2026-03-05 10:59 +10'],
      { '2026-03-05': today(30, 0, 2) },
    ],
    [
      'without the minutes before its first words',
      ['UTC 2026-03-05 10:00 +5m', 'UTC 2026-03-05 10:06 +80', 'UTC 2026-03-05 10:07 +2m'],
      { '2026-03-05': today(80, 2, 1) },
    ],
  ])('%s', (_, steps, expected) => {
    for (const step of steps) live(step);
    const days = session().getAllDailyWritingStats();
    expect(
      Object.fromEntries(days.map((day) => [day.dateKey, [day.words, day.minutes, day.sessions]])),
    ).toEqual(expected);
  });
});

test.each<[string, string[], { current: number; longest: number }]>([
  [
    'goes on where the clocks change',
    ['Athens 2026-03-28 12:00 +9', 'Athens 2026-03-29 12:00 +9', 'Athens 2026-03-30 12:00 +9'],
    { current: 3, longest: 3 },
  ],
  [
    'waits for the first words of a day',
    ['UTC 2026-03-04 12:00 +9', 'UTC 2026-03-05 12:00 +9', 'UTC 2026-03-06 12:00'],
    { current: 0, longest: 2 },
  ],
  [
    'ends with a day left out',
    ['UTC 2026-03-04 12:00 +9', 'UTC 2026-03-05 12:00 +9', 'UTC 2026-03-07 12:00 +9'],
    { current: 1, longest: 2 },
  ],
])('a streak %s', (_, steps, expected) => {
  for (const step of steps) live(step);
  expect({
    current: session().getWritingStreakFromSession(),
    longest: session().getLongestWritingStreak(),
  }).toEqual(expected);
});

test('a range counts both of its days', () => {
  for (const day of ['03-28', '03-29', '03-30', '03-31']) live(`Athens 2026-${day} 23:30 +10`);
  const sum = (from: string, to: string) => session().sumWordsInRange(new Date(from), new Date(to));
  expect(sum('2026-03-29T23:59', '2026-03-31T00:01')).toBe(30);
  expect(sum('2026-03-29T12:00', '2026-03-29T12:00')).toBe(10);
  expect(sum('2026-03-30T12:00', '2026-03-29T12:00')).toBe(0);
});

test('an open editor earns nothing on a day with few words', () => {
  const cases = [
    [30, 59, 0],
    [30, 60, 30],
    [5, 24, 0],
    [300, 500, 300],
    [0, 500, 0],
  ] as const;
  for (const [minutes, words, expected] of cases)
    expect(getQualifyingMinutesForDay(words, minutes)).toBe(expected);
});

test('words of all workspaces earn the theme for the night, once, and until eight', () => {
  const unlocked = vi.fn();
  window.addEventListener('tessarin:midnight-writer-unlocked', unlocked);
  live('UTC 2026-03-05 03:00 +9990');
  live('UTC 2026-03-05 08:00 +500');
  expect(unlocked).not.toHaveBeenCalled();
  vi.setSystemTime(new Date('2026-03-06T07:59:00'));
  createWritingSession('/other/lorewick.db').recordWordsAdded(20);
  live('UTC 2026-03-07 02:00 +20');
  expect(unlocked).toHaveBeenCalledTimes(1);
  expect(readMidnightWriterStore()).toMatchObject({ nightWindowWords: 10_010, unlocked: true });
  expect(getGlobalWritingWordTotal()).toBe(10_530);
});
