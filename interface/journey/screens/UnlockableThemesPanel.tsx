/*
 * Shows which themes writing can unlock and how far the author is with each. The localized theme
 * options are split in two by a single test: unlockable themes get a card with their progress, and
 * the rest are listed as available from the start. Each card combines its option with a snapshot
 * from the unlock context to decide between locked and unlocked, and only a locked card has
 * progress, hints and a bar. Window events make the panel draw again, since unlocking a theme does
 * not go through its state.
 */
import { Check, Lock, Palette } from 'lucide-react';
import { useReducer } from 'react';
import type { ThemeOption } from '../../../shared/themes';
import { getLocalizedThemeOptions, type Translator, useLocale } from '../../i18n';
import { openSettingsTab } from '../../session/settingsTabs';
import { Button, Card, Chip, classes, ProgressBar, useWindowEvent } from '../../ui';
import { ThemePreviewSwatch } from '../../ui/theme/ThemeCard';
import { getThemeLockedDescription, getThemeUnlockHint } from '../themes/texts';
import {
  getThemeProgressForUi,
  getThemeProgressPercent,
  isThemeLockedForUi,
  useThemeUnlockSnapshotValue,
} from '../themes/unlockContext';
import {
  isUnlockableTheme,
  THEME_UNLOCK_REFRESH_EVENT,
  THEME_UNLOCKED_EVENT,
  type ThemeUnlockProgress,
} from '../themes/unlocks';
import { JourneySection } from './JourneySection';
import styles from './UnlockableThemesPanel.module.css';

/** The themes that writing unlocks, with the progress towards each. */
export function UnlockableThemesPanel({ className }: { className?: string }) {
  const { t } = useLocale();
  // Re-renders when a theme is unlocked: the list of unlocked themes is in local storage and not in React's state.
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  // The reducer ignores its action, so whatever the event passes along does no harm; only the
  // changed count matters, as it forces a render of the panel and the cards in it.
  useWindowEvent(THEME_UNLOCKED_EVENT, drawAgain);
  useWindowEvent(THEME_UNLOCK_REFRESH_EVENT, drawAgain);
  // Both lists below are filtered from these options with opposite tests, so each theme lands in
  // exactly one of them and keeps its relative order.
  const options = getLocalizedThemeOptions(t);
  return (
    <JourneySection
      icon={Palette}
      title={t('authorJourney.themes.title')}
      line={t('authorJourney.themes.subtitle')}
      detail={
        <Button tone="plain" size="small" onClick={() => openSettingsTab('appearance')}>
          {t('authorJourney.themes.openSettings')}
        </Button>
      }
      className={className}
    >
      <div className={styles.themes}>
        {options
          .filter(({ value }) => isUnlockableTheme(value))
          .map((option) => (
            <EarnableTheme key={option.value} option={option} />
          ))}
      </div>
      <div className={styles.always}>
        <h4>{t('authorJourney.themes.alwaysAvailableTitle')}</h4>
        <p className="meta">{t('authorJourney.themes.alwaysAvailableDescription')}</p>
        <p>
          {options
            .filter(({ value }) => !isUnlockableTheme(value))
            .map(({ value, label }) => (
              <Chip key={value}>{label}</Chip>
            ))}
        </p>
      </div>
    </JourneySection>
  );
}

/**
 * Everything about progress hangs on one value that is null for an unlocked theme. The texts
 * derived from it are then null as well, so the card falls back to the theme's description and
 * leaves out the hint and the bar.
 */
function EarnableTheme({ option }: { option: ThemeOption }) {
  const { t, dateLocale } = useLocale();
  const snapshot = useThemeUnlockSnapshotValue();
  const { value: theme, label } = option;
  const isLocked = isThemeLockedForUi(theme, snapshot);
  const progress = isLocked ? getThemeProgressForUi(theme, snapshot) : null;
  // Says what is still missing and takes the place of the description while the theme is locked.
  // The hint below is shown only if it differs, so that the same sentence does not appear twice.
  const missing = progress && getThemeLockedDescription(t, theme, progress, dateLocale);
  const hint = progress && getThemeUnlockHint(t, theme, progress);
  // Starts with a capital because JSX treats a lowercase name as an HTML element.
  const State = isLocked ? Lock : Check;
  return (
    <Card className={classes(styles.theme, isLocked && styles.locked)}>
      <p className={styles.name}>
        <ThemePreviewSwatch option={option} />
        <b>{label}</b>
        <span>
          <State />
          {t(isLocked ? 'authorJourney.themes.locked' : 'authorJourney.themes.unlocked')}
        </span>
      </p>
      <p>{missing ?? option.description}</p>
      {hint && hint !== missing && <p>{hint}</p>}
      {progress && (
        <div className={styles.progress}>
          <p>
            {t('authorJourney.themes.progress')}
            <span className="number">{formatFigures(t, theme, progress, dateLocale)}</span>
          </p>
          <ProgressBar label={label} value={getThemeProgressPercent(progress)} />
        </div>
      )}
    </Card>
  );
}

/** The units for progress of the kind "fraction". For themes without an entry, the unit is chapters. */
const UNITS: Record<string, string> = {
  vintageTypewriter: 'authorJourney.themes.words',
  midnightWriter: 'authorJourney.themes.words',
  deepSpace: 'links.storyLinks.events',
};

/**
 * Writes progress as "current / goal unit". With en-US, 1,200 of 50,000 for midnightWriter becomes
 * "1,200 / 50,000" and the text for words; a theme missing from UNITS gets chapters.
 */
function formatFigures(t: Translator, theme: string, progress: ThemeUnlockProgress, dateLocale: string) {
  // A checklist counts met conditions in metCount and has no unit. Returning here also narrows the
  // type, so that current can be read below.
  if (progress.kind === 'checklist') return `${progress.metCount} / ${progress.goal}`;
  const [current, goal] = [progress.current, progress.goal].map((value) => value.toLocaleString(dateLocale));
  // The kind is checked before the theme, so progress by level has the level text even for a theme
  // that has an entry in UNITS.
  const unit = progress.kind === 'level' ? 'authorJourney.themes.level' : UNITS[theme];
  return `${current} / ${goal} ${t(unit ?? 'terminology.novel.chapters')}`;
}
