/** The writing coach's texts: summaries of the author's statistics for its prompts, and suggestions. */
import type { Translator } from '../../i18n';
import { MILESTONE_CATALOG } from '../../journey/catalogue';
import type { AuthorJourney } from '../../journey/context';
import { formatMilestoneLabel } from '../../journey/labels';
import type { JourneyMission } from '../../journey/missions';
import type { WritingAnalytics } from '../../journey/stats';
import { formatWritingDuration } from '../../session/dates';
import { grouped } from '../contextBlocks';

/** The part of the writing statistics that the coach's prompts contain. */
export type CoachFigures = Pick<
  WritingAnalytics,
  'daily' | 'progress' | 'streaks' | 'productivity' | 'estimatedFinishDays' | 'insights'
>;

export function summarizeStats(figures: CoachFigures): string {
  const { daily, progress, streaks, productivity, estimatedFinishDays, insights } = figures;
  const { bestWritingDay: best } = daily;
  return [
    `Words today: ${grouped(daily.wordsToday)}`,
    `Words this week: ${grouped(daily.wordsThisWeek)}`,
    `Words this month: ${grouped(daily.wordsThisMonth)}`,
    `Lifetime manuscript words in workspace: ${grouped(progress.manuscriptWords)}`,
    `Current streak: ${grouped(streaks.current)} days (longest: ${grouped(streaks.longest)})`,
    `Writing sessions: ${grouped(productivity.totalSessions)}`,
    `Total writing time: ${formatWritingDuration(productivity.totalWritingMinutes, 'en-US')}`,
    `Average words per day: ${grouped(daily.averageWordsPerDay)}`,
    `Chapters completed: ${grouped(progress.chaptersCompleted)}`,
    best && `Best day: ${grouped(best.words)} words on ${best.dateKey}`,
    estimatedFinishDays && `Estimated days to finish at current pace: ${grouped(estimatedFinishDays)}`,
    insights.length > 0 && `Insights: ${insights.map(({ key }) => key).join(', ')}`,
  ]
    .filter(Boolean)
    .join('\n');
}

const MOST_MISSIONS = 5;

export function summarizeJourney(journey: AuthorJourney, t: Translator, dateLocale: string): string {
  const { profile, rank, currentMissions, nearUnlock } = journey;
  const { totalXp, prestigeLevel, seasonId, seasonXp, unlocks, legacyManuscripts } = profile;
  const missions = currentMissions
    .slice(0, MOST_MISSIONS)
    .map(
      (mission) =>
        `- ${missionLabel(mission, t, dateLocale)} (${grouped(mission.remaining)} remaining, +${grouped(mission.rewardXp)} XP)`,
    );
  const hints = nearUnlock.map(
    (hint) =>
      `- ${formatMilestoneLabel(t, hint, dateLocale)}: ${grouped(hint.remaining)} ${hint.unit} away (+${grouped(hint.rewardXp)} XP)`,
  );
  return [
    `Rank: ${t(`authorJourney.ranks.${rank.titleKey}`)} (level ${rank.level})`,
    `Total XP: ${grouped(totalXp)}${prestigeLevel > 0 ? `, prestige ${prestigeLevel}` : ''}`,
    `Season: ${seasonId || 'current'} (${grouped(seasonXp)} season XP)`,
    `Milestones unlocked: ${unlocks.length} / ${MILESTONE_CATALOG.length}`,
    ...(missions.length > 0 ? ['Current missions:', ...missions] : []),
    ...(hints.length > 0 ? ['Near unlock:', ...hints] : []),
    ...(legacyManuscripts.length > 0 ? [`Legacy manuscripts: ${legacyManuscripts.length}`] : []),
  ].join('\n');
}

function missionLabel(mission: JourneyMission, t: Translator, dateLocale: string): string {
  const { kind, labelKey, labelParams, remaining } = mission;
  if (kind === 'collection') return t(`authorJourney.collections.${labelKey}`);
  if (kind === 'fortune') return t('authorJourney.missions.fortuneMission');
  if (kind === 'rank') {
    const rank = t(`authorJourney.ranks.${labelParams?.rank ?? 'storyStarter'}`);
    return t('authorJourney.missions.rankMission', { rank });
  }
  if (kind === 'streak')
    return t('authorJourney.missions.streakMission', { days: labelParams?.days ?? remaining });
  return formatMilestoneLabel(t, mission, dateLocale);
}

/** What the panel shows above the coach's ready-made questions. */
export interface StatsJourneyBrief {
  greeting: string;
  score: number;
  suggestions: string[];
}

const MOST_SUGGESTIONS = 3;

export function suggestNext(
  { wordsToday, goal }: { wordsToday: number; goal: number | null },
  missions: readonly JourneyMission[],
  t: Translator,
  dateLocale: string,
): string[] {
  if (missions.length > 0)
    return missions.slice(0, MOST_SUGGESTIONS).map((mission) => missionLabel(mission, t, dateLocale));
  if (wordsToday === 0) return [t('pages.writingStats.emptyHint')];
  const missing = (goal ?? 0) - wordsToday;
  return missing > 0
    ? [t('authorJourney.nearUnlock.words', { count: missing.toLocaleString(dateLocale) })]
    : [];
}

export function greetingKey(hour: number): string {
  if (hour < 12) return 'statsJourneyGreetingMorning';
  return hour < 18 ? 'statsJourneyGreetingAfternoon' : 'statsJourneyGreetingEvening';
}
