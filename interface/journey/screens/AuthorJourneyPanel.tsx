/*
 * Puts together the page on the author's journey: rank, milestones in progress, coverage and
 * prestige at the top, everything else in a fold. The profile, rank and evaluated milestones come
 * from `useAuthorJourney` and are handed down to the panels, which don't report changes back
 * through props. Only the progress bars use a context built here from the documents, the projects
 * and the writing history. `databasePath` selects that history and goes on to the prestige panel
 * and the personal records as well, so all of them have to get the same value.
 */
import { TrendingUp } from 'lucide-react';
import type { DocumentRecord, ProjectRecord } from '../../../shared/records';
import { useLocale } from '../../i18n';
import { Fold } from '../../ui';
import { useAuthorJourney } from '../context';
import { createWritingSession } from '../history';
import { getInProgressJourneyMilestones, getJourneyProgressBars, getMapProgress } from '../mapRules';
import { buildMilestoneContext } from '../rules';
import { EMPTY_STORY_BIBLE_COUNTS } from '../storyBibleCounts';
import styles from './AuthorJourneyPanel.module.css';
import { EvolutionTracksPanel } from './EvolutionTracksPanel';
import { FinisherPathPanel } from './FinisherPathPanel';
import { JourneyRankCard } from './JourneyRankCard';
import { JourneySection } from './JourneySection';
import { MilestoneChainsPanel } from './MilestoneChainsPanel';
import { MilestoneCollectionsGrid } from './MilestoneCollectionsGrid';
import { InProgressMilestones, JourneyCoverage } from './OverviewPanels';
import { PersonalRecords } from './PersonalRecords';
import { ProgressBarsPanel } from './ProgressBarsPanel';
import {
  CollectionRewardsSummary,
  DailyFortuneCard,
  LegacyCardsPanel,
  PrestigePanel,
  WritingSeasonCard,
} from './RewardPanels';
import { UnlockableThemesPanel } from './UnlockableThemesPanel';

/**
 * `documents` and `projects` are used just for the figures behind the progress bars. The
 * milestones shown elsewhere on the page don't follow from these two properties.
 */
interface AuthorJourneyPanelProperties {
  documents: DocumentRecord[];
  projects: ProjectRecord[];
  /** 0 without a daily goal. */
  dailyGoalWords: number;
  /** The workspace's database file. */
  databasePath?: string | null;
  /**
   * Handed to the coverage panel as it is, undefined included.
   */
  onOpenMap?(): void;
}

/** The overview of the author's journey, with rewards and details in a collapsible section. */
export function AuthorJourneyPanel({
  documents,
  projects,
  dailyGoalWords,
  databasePath = null,
  onOpenMap,
}: AuthorJourneyPanelProperties) {
  const { t } = useLocale();
  const { profile, rank, milestones, dynamicTitleId } = useAuthorJourney();
  const { totalXp, prestigeLevel } = profile;
  // Counts the milestones on the map, whereas `JourneyCoverage` also gets the totals of all
  // milestones. The two pairs of numbers can differ.
  const map = getMapProgress(milestones);
  // Built while rendering and without a memo of its own, so it reads the writing history and takes
  // the current time anew. It gets the empty story bible counts: its location and character
  // figures don't reflect the author's story bible and shouldn't be used for milestones.
  const context = buildMilestoneContext(documents, projects, EMPTY_STORY_BIBLE_COUNTS, databasePath);
  // Uses the same database as the context above; with another one, the bar for the daily goal and
  // the other bars would describe different histories.
  const wordsToday = createWritingSession(databasePath).getWordsWrittenToday();
  return (
    <div className={styles.journey}>
      <JourneyRankCard variant="page" {...{ rank, totalXp, prestigeLevel, dynamicTitleId, profile }} />
      <div className={styles.overview}>
        <JourneySection icon={TrendingUp} title={t('authorJourney.overview.howToLevelTitle')}>
          <p>{t('authorJourney.overview.howToLevelBody')}</p>
        </JourneySection>
        <InProgressMilestones milestones={getInProgressJourneyMilestones(milestones)} />
        <JourneyCoverage
          unlockedMilestones={milestones.filter(({ unlocked }) => unlocked).length}
          totalMilestones={milestones.length}
          mapUnlocked={map.unlocked}
          mapTotal={map.total}
          onOpenMap={onOpenMap}
        />
        <PrestigePanel {...{ profile, databasePath }} />
      </div>
      <Fold title={t('authorJourney.overview.rewardsAndDetails')} className={styles.rewards}>
        <div>
          <UnlockableThemesPanel />
          <DailyFortuneCard className={styles.half} />
          <WritingSeasonCard {...{ profile, rank }} className={styles.half} />
          <ProgressBarsPanel
            bars={getJourneyProgressBars(context, profile, { dailyGoalWords, wordsToday })}
          />
          <MilestoneChainsPanel milestones={milestones} />
          <FinisherPathPanel milestones={milestones} />
          <EvolutionTracksPanel profile={profile} />
          <CollectionRewardsSummary profile={profile} />
          <section>
            <h2>{t('authorJourney.journeyPage.recordsTitle')}</h2>
            <PersonalRecords databasePath={databasePath} bests={profile.personalBests} />
          </section>
          <LegacyCardsPanel legacyManuscripts={profile.legacyManuscripts} />
          <section>
            <h2>{t('authorJourney.journeyPage.collectionsTitle')}</h2>
            <MilestoneCollectionsGrid milestones={milestones} profile={profile} />
          </section>
        </div>
      </Fold>
    </div>
  );
}
