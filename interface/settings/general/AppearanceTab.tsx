import { useCallback, useReducer } from 'react';
import type { ThemeOption } from '../../../shared/themes';
import {
  HOME_PREFERENCES_CHANGED_EVENT,
  readHomePreferences,
  writeHomePreferences,
} from '../../books/home/homePreferences';
import { getLocalizedHomeWidgets, getLocalizedThemeOptions, useLocale, useTranslation } from '../../i18n';
import { getThemeLockedDescription } from '../../journey/themes/texts';
import {
  getThemeProgressForUi,
  getThemeProgressPercent,
  isThemeLockedForUi,
  useThemeUnlockSnapshotValue,
} from '../../journey/themes/unlockContext';
import {
  isThemeModeSelectable,
  THEME_UNLOCK_REFRESH_EVENT,
  THEME_UNLOCKED_EVENT,
} from '../../journey/themes/unlocks';
import { CardButton, ProgressBar, useWindowEvent } from '../../ui';
import styles from '../../ui/theme/choices.module.css';
import {
  readWorkspaceFontId,
  WORKSPACE_FONT_CHANGED_EVENT,
  workspaceFontOptions,
  writeWorkspaceFontId,
} from '../../ui/theme/fonts';
import {
  readUiPreferences,
  UI_PREFERENCES_CHANGED_EVENT,
  writeUiPreferences,
} from '../../ui/theme/preferences';
import { ThemeCard } from '../../ui/theme/ThemeCard';
import { useTheme } from '../../ui/theme/ThemeProvider';
import { OnOffSwitch, SettingsSection, SettingsToggleRow, usePreference } from './settingsParts';

export function AppearanceTab({ projectId }: { projectId: string | null }) {
  return (
    <>
      <Themes />
      <WorkspaceFont />
      <Reading />
      <HomeLayout key={projectId} projectId={projectId} />
    </>
  );
}

function Themes() {
  const t = useTranslation();
  // Rerenders when a theme is unlocked.
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  useWindowEvent(THEME_UNLOCKED_EVENT, drawAgain);
  useWindowEvent(THEME_UNLOCK_REFRESH_EVENT, drawAgain);
  const options = getLocalizedThemeOptions(t);
  const cards = (isCommunity: boolean) => (
    <div className={styles.themes}>
      {options
        .filter(({ community = false }) => community === isCommunity)
        .map((option) => (
          <EarnedThemeCard key={option.value} option={option} />
        ))}
    </div>
  );
  return (
    <SettingsSection title={t('settings.theme')} line={t('settings.themeDescription')}>
      {cards(false)}
      <h3 className={styles.community}>{t('themes.communityThemes')}</h3>
      <p className="meta">{t('themes.communityAttribution')}</p>
      {cards(true)}
    </SettingsSection>
  );
}

function EarnedThemeCard({ option }: { option: ThemeOption }) {
  const { t, dateLocale } = useLocale();
  const { mode, setMode } = useTheme();
  const snapshot = useThemeUnlockSnapshotValue();
  const theme = option.value;
  const isLocked = isThemeLockedForUi(theme, snapshot);
  const progress = isLocked ? getThemeProgressForUi(theme, snapshot) : null;
  const missing = progress ? getThemeLockedDescription(t, theme, progress, dateLocale) : option.description;

  function choose() {
    if (!isThemeModeSelectable(theme, snapshot)) return;
    setMode(theme);
    // The host also stores the theme, for the whole installation. If that fails, the theme is still active.
    window.lorewick.workspace.savePreferences({ theme }).catch(console.error);
  }

  return (
    <ThemeCard
      option={option}
      isChosen={theme === mode}
      isLocked={isLocked}
      description={missing}
      onChoose={choose}
    >
      {progress && <ProgressBar value={getThemeProgressPercent(progress)} label={missing} />}
    </ThemeCard>
  );
}

function WorkspaceFont() {
  const t = useTranslation();
  const [font, changeFont] = usePreference(
    readWorkspaceFontId,
    writeWorkspaceFontId,
    WORKSPACE_FONT_CHANGED_EVENT,
  );
  return (
    <SettingsSection title={t('themes.workspaceFont')} line={t('themes.workspaceFontDescription')}>
      <div className={styles.fonts}>
        {workspaceFontOptions.map(({ id, label, css }) => (
          <CardButton
            key={id}
            style={{ fontFamily: css }}
            aria-pressed={id === font}
            onClick={() => changeFont(() => id)}
          >
            <b>{id === 'default' ? t('themes.workspaceFontDefault') : label}</b>
            <small>{t('appInfo.fontSample')}</small>
          </CardButton>
        ))}
      </div>
    </SettingsSection>
  );
}

/** Options for easier reading. "Increase contrast" and "Soft text" exclude each other. */
function Reading() {
  const t = useTranslation();
  const [{ increaseContrast, softTextColors, sidebarNavHierarchy }, change] = usePreference(
    readUiPreferences,
    writeUiPreferences,
    UI_PREFERENCES_CHANGED_EVENT,
  );
  return (
    <>
      <SettingsSection title={t('appInfo.readingComfort')}>
        <SettingsToggleRow
          id="increase-contrast"
          label={t('settings.increaseContrast')}
          description={t('settings.increaseContrastDescription')}
          enabled={increaseContrast}
          onToggle={() =>
            change((stored) => ({
              ...stored,
              increaseContrast: !stored.increaseContrast,
              softTextColors: stored.increaseContrast && stored.softTextColors,
            }))
          }
        />
        <SettingsToggleRow
          id="soft-text"
          label={t('settings.softTextColors')}
          description={t('settings.softTextColorsDescription')}
          enabled={softTextColors}
          disabled={increaseContrast}
          onToggle={() =>
            change((stored) => ({
              ...stored,
              softTextColors: !stored.softTextColors,
              increaseContrast: stored.softTextColors && stored.increaseContrast,
            }))
          }
        />
      </SettingsSection>
      <SettingsSection
        titleId="sidebar-depth-cues"
        title={t('settings.sidebarNavHierarchy')}
        line={t('settings.sidebarNavHierarchyDescription')}
        action={
          <OnOffSwitch
            aria-labelledby="sidebar-depth-cues"
            enabled={sidebarNavHierarchy}
            onToggle={() =>
              change((stored) => ({ ...stored, sidebarNavHierarchy: !stored.sidebarNavHierarchy }))
            }
          />
        }
      />
    </>
  );
}

function HomeLayout({ projectId }: { projectId: string | null }) {
  const t = useTranslation();
  const [{ hiddenWidgets }, change] = usePreference(
    useCallback(() => readHomePreferences(projectId), [projectId]),
    (preferences) => writeHomePreferences(projectId, preferences),
    HOME_PREFERENCES_CHANGED_EVENT,
  );
  return (
    <SettingsSection title={t('settings.homeLayout')} line={t('settings.homeLayoutPerProject')}>
      {getLocalizedHomeWidgets(t).map(({ key, label }) => (
        <SettingsToggleRow
          key={key}
          id={key}
          label={label}
          enabled={!hiddenWidgets.includes(key)}
          onToggle={() =>
            change((stored) => ({
              ...stored,
              hiddenWidgets: stored.hiddenWidgets.includes(key)
                ? stored.hiddenWidgets.filter((hidden) => hidden !== key)
                : [...stored.hiddenWidgets, key],
            }))
          }
        />
      ))}
    </SettingsSection>
  );
}
