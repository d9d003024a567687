/*
 * Combines the author's rank, XP and prestige in one card. HomeRankCard takes the values from the
 * journey context and passes them on with the "home" variant, while JourneyRankCard works from its
 * properties alone and keeps no state of its own. The figures are computed once per render by
 * getJourneyRankDisplay, and a single percentage then drives the ring, its accessible value, the
 * printed number and the flat track, so the four agree. Clicks leave the card through the two
 * optional callbacks.
 */
import { type LucideIcon, Route, Star, TrendingUp } from 'lucide-react';
import type { CSSProperties } from 'react';
import { useLocale } from '../../i18n';
import { Card } from '../../ui';
import { useAuthorJourney } from '../context';
import { formatMilestoneLabelById } from '../labels';
import { type AuthorRank, MAX_AUTHOR_LEVEL, MAX_LEVEL_XP } from '../levels';
import type { AuthorJourneyProfile } from '../profile';
import styles from './JourneyRankCard.module.css';
import { getJourneyRankDisplay } from './rankDisplay';

interface Properties {
  rank: AuthorRank;
  totalXp: number;
  /**
   * Above 0 this adds the star line under the rank name; at 0 the line is left out.
   */
  prestigeLevel: number;
  /** The milestone whose name is the author's current title. */
  dynamicTitleId?: string | null;
  profile: AuthorJourneyProfile;
  /** "home" has buttons that open the journey; "page" names the next rank. */
  variant: 'home' | 'page';
  /**
   * Adds the map button on the "home" variant. It has an effect only together with onViewJourney,
   * because the whole row of buttons depends on that one.
   */
  onOpenMap?(): void;
  /**
   * Opens the journey from two buttons, the prestige one and the general one. Without it the
   * "home" variant shows no buttons, not even the one for the map.
   */
  onViewJourney?(): void;
}

/** The author's level, and the XP missing for the next one. */
export function JourneyRankCard({
  rank,
  totalXp,
  prestigeLevel,
  dynamicTitleId = null,
  profile,
  variant,
  onOpenMap,
  onViewJourney,
}: Properties) {
  const { t, dateLocale } = useLocale();
  // The XP figures are derived here from the total, the prestige level and the rank, while the
  // level in the ring and the rank's name are read from rank directly. The three arguments must
  // therefore belong to the same state of the profile, or the level and its progress contradict
  // each other.
  const figures = getJourneyRankDisplay(totalXp, prestigeLevel, rank);
  // Besides the XP line, cycleXp feeds the prestige button, which shows MAX_LEVEL_XP minus cycleXp
  // until prestigeReady is set. That difference is cut off at 0, so an author beyond the limit
  // never sees a negative amount.
  const { cycleXp, targetXp, percent, xpRemaining, nextLevel, nextLevelTitleKey } = figures;
  const number = (value: number) => value.toLocaleString(dateLocale);
  // A nextLevel of null means that no level is left. This text names the ring for screen readers,
  // and at the highest level it also replaces the sentence with the remaining XP, which would have
  // no level to mention.
  const toNext = t(nextLevel === null ? 'authorJourney.maxLevel' : 'authorJourney.progressToNext');
  // Without an id the expression stops at the falsy id, the label is not looked up, and the title
  // paragraph is left out.
  const title = dynamicTitleId && formatMilestoneLabelById(t, dynamicTitleId, dateLocale, profile);

  return (
    <div className={styles.rank}>
      <Card className={styles.card}>
        <div className={styles.summary}>
          <div
            role="progressbar"
            aria-label={toNext}
            aria-valuemin={0}
            aria-valuemax={100}
            aria-valuenow={percent}
            className={styles.ring}
            style={{ '--share': `${percent}%` } as CSSProperties}
          >
            <span>
              <small>{t('authorJourney.levelShort')}</small>
              <b>{rank.level}</b>
            </span>
          </div>
          <div className={styles.identity}>
            <p className="caps">{t('authorJourney.rankEyebrow')}</p>
            <h2>{t(`authorJourney.ranks.${rank.titleKey}`)}</h2>
            <p className="meta">
              {t('authorJourney.levelOfMax', { level: rank.level, max: MAX_AUTHOR_LEVEL })}
            </p>
            {title && <p className={styles.title}>{title}</p>}
            {prestigeLevel > 0 && (
              <p className={styles.star}>
                <Star />
                {t('authorJourney.prestige.active', { level: prestigeLevel })}
              </p>
            )}
          </div>
          <div className={styles.experience}>
            <b>
              {number(cycleXp)} / {number(targetXp)} XP
            </b>
            <p className="meta">{t('authorJourney.currentCycle')}</p>
            <p className="meta">{t('authorJourney.lifetimeXpValue', { xp: number(totalXp) })}</p>
          </div>
        </div>
        <div>
          <p className={styles.next}>
            <span>
              {nextLevel === null
                ? toNext
                : t('authorJourney.xpRemainingUntilLevel', { xp: number(xpRemaining), level: nextLevel })}
            </span>
            <span>{percent}%</span>
          </p>
          {/* Hidden from assistive technology, because the ring above is a progress bar with the same value. */}
          <div aria-hidden="true" className={styles.track}>
            <i style={{ width: `${percent}%` }} />
          </div>
          {variant === 'page' && figures.nextLevelRankTitleChanges && nextLevelTitleKey && (
            <p className={styles.nextRank}>
              {t('authorJourney.rankHero.untilNextRank', {
                xp: number(xpRemaining),
                rank: t(`authorJourney.ranks.${nextLevelTitleKey}`),
              })}
            </p>
          )}
          <p className="meta">{t('authorJourney.homeHowXpWorks')}</p>
        </div>
        {variant === 'home' && onViewJourney && (
          <div className={styles.actions}>
            {onOpenMap && (
              <Action
                icon={Route}
                title={t('authorJourney.homeMap')}
                detail={t('authorJourney.homeMapHint')}
                onClick={onOpenMap}
              />
            )}
            <Action
              icon={Star}
              title={t('authorJourney.prestige.progressTitle')}
              detail={
                figures.prestigeReady
                  ? t('authorJourney.prestige.ready')
                  : t('authorJourney.prestige.remaining', {
                      xp: number(Math.max(0, MAX_LEVEL_XP - cycleXp)),
                    })
              }
              onClick={onViewJourney}
            />
            <Action
              icon={TrendingUp}
              title={t('authorJourney.homeViewJourney')}
              detail={t('authorJourney.homeViewHint')}
              onClick={onViewJourney}
            />
          </div>
        )}
      </Card>
    </div>
  );
}

/**
 * One button of the "home" row. The icon is renamed to Icon because JSX takes a lowercase tag for
 * an HTML element, and the explicit button type keeps a click from submitting a surrounding form.
 */
function Action({
  icon: Icon,
  title,
  detail,
  onClick,
}: {
  icon: LucideIcon;
  title: string;
  detail: string;
  onClick(): void;
}) {
  return (
    <button type="button" onClick={onClick}>
      <Icon />
      <b>{title}</b>
      <span className="meta number">{detail}</span>
    </button>
  );
}

/**
 * Takes everything except the callbacks from the context, so it has to be rendered where
 * useAuthorJourney works. The variant is written after the spread actions, so nothing in them can
 * replace it.
 */
export function HomeRankCard(actions: { onOpenMap(): void; onViewJourney(): void }) {
  const { rank, profile, dynamicTitleId } = useAuthorJourney();
  const { totalXp, prestigeLevel } = profile;
  return (
    <JourneyRankCard
      {...{ rank, totalXp, prestigeLevel, dynamicTitleId, profile }}
      {...actions}
      variant="home"
    />
  );
}
