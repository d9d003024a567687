/*
 * Draws the reward cards of the author's journey from a stored profile. The fortune card reads its
 * profile and its claim action from the journey context, while the other panels are given theirs
 * as properties. What counts as earned is decided in the rule modules; the code here turns those
 * answers into texts, medals and buttons. Only two actions change anything, claiming the fortune
 * and starting a prestige cycle, and neither keeps a result here: the panels change when they are
 * drawn with a new profile.
 */
import { Award, Check, Sparkles, Star, Trophy } from 'lucide-react';
import { useLocale } from '../../i18n';
import { getLocalDateKey } from '../../session/dates';
import { Button, Card, classes, Fold, ProgressBar } from '../../ui';
import { useToast } from '../../ui/toasts';
import { COLLECTION_DEFINITIONS } from '../catalogue';
import { useAuthorJourney } from '../context';
import { DAILY_FORTUNE_XP, getDailyFortuneQuoteKey } from '../fortune';
import { type AuthorRank, canPrestige, getPrestigeCycleXp, MAX_LEVEL_XP } from '../levels';
import type { AuthorJourneyProfile, LegacyManuscript } from '../profile';
import { getRemainingBonusXp } from '../rewards';
import { isUnlocked } from '../rules';
import { formatSeasonLabel, getSeasonBadgeKey } from '../seasons';
import { prestigeAuthorJourney } from '../sync';
import { Emblem } from './Emblem';
import { JourneySection } from './JourneySection';
import styles from './RewardPanels.module.css';

/** The daily fortune: an encouraging quote, and the button that claims it. */
export function DailyFortuneCard({ className }: { className?: string }) {
  // The card has three states. Claimable shows the button, claimed today shows the quote and a
  // note, and otherwise the foot has neither and the text asks the author to write first. The XP
  // figure also needs bonus XP that can still be earned, so the quote can appear without a promise
  // of XP.
  const { t } = useLocale();
  const { profile, fortuneClaimable, claimFortune } = useAuthorJourney();
  // The profile stores the day of the last claim, so yesterday's date no longer matches and the
  // quote is hidden again without any reset.
  const isClaimed = profile.claimedFortuneDate === getLocalDateKey();
  return (
    <JourneySection icon={Sparkles} title={t('authorJourney.fortune.title')} className={className}>
      {isClaimed ? (
        <p className={styles.quote}>{t(`authorJourney.fortune.${getDailyFortuneQuoteKey()}`)}</p>
      ) : (
        <p>{t('authorJourney.fortune.writeToReveal')}</p>
      )}
      <div className={styles.foot}>
        {fortuneClaimable ? (
          <Button onClick={claimFortune}>{t('authorJourney.fortune.claim')}</Button>
        ) : (
          isClaimed && <span className={styles.done}>{t('authorJourney.fortune.claimed')}</span>
        )}
        {(fortuneClaimable || isClaimed) && getRemainingBonusXp(profile) > 0 && (
          <span className="meta number">
            {t('authorJourney.missions.rewardXp', { xp: DAILY_FORTUNE_XP })}
          </span>
        )}
      </div>
    </JourneySection>
  );
}

/**
 * The key type follows the return type of getSeasonBadgeKey, so a badge added there fails type
 * checking until it has a medal here. The two lowest badges share the bronze medal and differ only
 * in their text.
 */
const MEDALS: Record<ReturnType<typeof getSeasonBadgeKey>, string> = {
  seasonStarter: '🥉',
  seasonBronzeQuill: '🥉',
  seasonSilverQuill: '🥈',
  seasonGoldQuill: '🥇',
};

/** The XP and the badge of the season (quarter of the year) in which achievements were last checked. */
export function WritingSeasonCard({
  profile,
  rank,
  className,
}: {
  profile: AuthorJourneyProfile;
  /**
   * Supplies only the level in the last line. Badge and XP come from the season's own count in the
   * profile.
   */
  rank: AuthorRank;
  className?: string;
}) {
  const { t, dateLocale } = useLocale();
  // The badge is derived at each render and not stored: 4,200 season XP passes the step at 4,000
  // but not the one at 8,000, which gives seasonSilverQuill and the silver medal.
  const badge = getSeasonBadgeKey(profile.seasonXp);
  return (
    <section className={classes(styles.season, className)}>
      <div>
        <p className="caps">{t('authorJourney.season.title')}</p>
        <h3>{formatSeasonLabel(profile.seasonId, t)}</h3>
      </div>
      <div className={styles.badge} data-badge={badge}>
        <Emblem>{MEDALS[badge]}</Emblem>
        <b>{t(`authorJourney.season.${badge}`)}</b>
        <small className="meta">{t('authorJourney.season.badge')}</small>
      </div>
      <p className="meta number">
        <span>{t('authorJourney.levelLabel', { level: rank.level })}</span>
        <span>{t('authorJourney.season.xp', { xp: profile.seasonXp.toLocaleString(dateLocale) })}</span>
      </p>
    </section>
  );
}

/** The progress to the last level, and the button that starts the next prestige cycle. */
export function PrestigePanel({
  profile: { totalXp, prestigeLevel },
  databasePath,
  className,
}: {
  profile: AuthorJourneyProfile;
  /**
   * Passed on unchanged when a cycle starts, to say whose journey is saved. It has no part in the
   * figures shown.
   */
  databasePath: string | null;
  className?: string;
}) {
  const { t, dateLocale } = useLocale();
  const { showToast } = useToast();
  const number = (value: number) => value.toLocaleString(dateLocale);
  // Counts only the XP since the last prestige: 60,000 in total after two cycles of 26,000 leaves
  // 8,000. The total itself never goes down.
  const cycleXp = getPrestigeCycleXp(totalXp, prestigeLevel);
  // Switches the text from the missing XP to "ready" and brings in the button. The missing XP is
  // shown only while this is false; with 25,999 of 26,000 it reads 1.
  const isReady = canPrestige(totalXp, prestigeLevel);
  // The returned value is not used. The panel shows the new cycle once it receives a profile with
  // a higher prestige level.
  const startCycle = () => {
    try {
      prestigeAuthorJourney(databasePath);
    } catch {
      // A failure to save ends here as a message, and the button stays because the profile passed
      // in has not changed.
      showToast(t('common.couldNotSave'), 'error');
    }
  };
  return (
    <JourneySection
      icon={Star}
      title={t('authorJourney.prestige.progressTitle')}
      line={
        prestigeLevel > 0
          ? t('authorJourney.prestige.active', { level: prestigeLevel })
          : t('authorJourney.prestige.noStars')
      }
      className={className}
    >
      <div className={styles.cycle}>
        <p className={classes('number', isReady && styles.done)}>
          {isReady
            ? t('authorJourney.prestige.ready')
            : t('authorJourney.prestige.remaining', { xp: number(MAX_LEVEL_XP - cycleXp) })}
        </p>
        <ProgressBar
          label={t('authorJourney.prestige.progressTitle')}
          value={cycleXp}
          max={MAX_LEVEL_XP}
          isGoal
        />
        <p className="meta number">
          {t('authorJourney.currentCycle')}{' '}
          <span>
            {number(cycleXp)} / {number(MAX_LEVEL_XP)} XP
          </span>
        </p>
      </div>
      <Fold title={t('authorJourney.prestige.howItWorks')} className={styles.how}>
        <p>{t('authorJourney.prestige.description')}</p>
      </Fold>
      {isReady && (
        <Button tone="accent" onClick={startCycle} className={styles.start}>
          {t('authorJourney.prestige.action')}
        </Button>
      )}
    </JourneySection>
  );
}

/** The badges for all collections of milestones, earned or not. */
export function CollectionRewardsSummary({
  profile,
  className,
}: {
  profile: AuthorJourneyProfile;
  className?: string;
}) {
  const { t } = useLocale();
  return (
    <JourneySection icon={Award} title={t('authorJourney.collections.rewardsTitle')} className={className}>
      <ul className={styles.badges}>
        {COLLECTION_DEFINITIONS.map(({ id, milestoneIds, rewardBadgeKey }) => {
          // Claimed is what the profile records, and complete is worked out from the unlocked
          // milestones, so a collection can be complete before its reward is recorded.
          const isClaimed = profile.collectionRewardsClaimed.includes(id);
          const isComplete = milestoneIds.every((milestoneId) => isUnlocked(profile, milestoneId));
          // Claimed is tested first, so a recorded reward stays claimed even if the collection's
          // milestones would no longer all count as unlocked. Only claimed badges get the check
          // mark; the other states differ through data-state.
          const state = isClaimed ? 'claimed' : isComplete ? 'complete' : 'locked';
          return (
            <li key={id} data-state={state}>
              {isClaimed && <Check />}
              {t(`authorJourney.collectionBadges.${rewardBadgeKey}`)}
            </li>
          );
        })}
      </ul>
    </JourneySection>
  );
}

/** The author's finished books, as they were when they were finished. */
export function LegacyCardsPanel({
  legacyManuscripts,
  className,
}: {
  legacyManuscripts: readonly LegacyManuscript[];
  className?: string;
}) {
  const { t, dateLocale } = useLocale();
  // Without finished books the heading disappears too. The return comes after the hook, because
  // React needs the same hooks in each render.
  if (legacyManuscripts.length === 0) return null;
  return (
    <JourneySection icon={Trophy} title={t('authorJourney.legacy.title')} className={className}>
      <div className={styles.legacy}>
        {legacyManuscripts.map((book) => {
          // The property names double as text keys below "authorJourney.legacy", and their order
          // is the order on the card. Renaming one here needs the same change in the translations.
          const figures = {
            words: book.wordCount,
            hours: Math.round(book.writingMinutes / 60),
            sessions: book.sessionCount,
            characters: book.characterCount,
            locations: book.locationCount,
          };
          const date = new Date(book.completedAt).toLocaleDateString(dateLocale);
          // The document's id identifies the card, so the list should hold each document once.
          return (
            <Card key={book.documentId}>
              <h4>{book.title}</h4>
              <ul className="number">
                <li>{t('authorJourney.legacy.completed', { date })}</li>
                {Object.entries(figures).map(([unit, count]) => (
                  <li key={unit}>
                    {count.toLocaleString(dateLocale)} {t(`authorJourney.legacy.${unit}`)}
                  </li>
                ))}
              </ul>
              <p className={styles.done}>{t(`authorJourney.legacy.statuses.${book.statusKey}`)}</p>
            </Card>
          );
        })}
      </div>
    </JourneySection>
  );
}
