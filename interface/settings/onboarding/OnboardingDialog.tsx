import { type ReactNode, useEffect, useState } from 'react';
import {
  buildEnabledPluginIdsFromSelection,
  getOnboardingPluginItems,
} from '../../../shared/features/sections';
import { APP_NAME } from '../../../shared/identity';
import type { OnboardingInput } from '../../../shared/records';
import { getLocalizedThemeOptions, hasStoredLocalePreference, useLocale, useTranslation } from '../../i18n';
import { Button, Checkbox, Dialog, SegmentedControl } from '../../ui';
import choices from '../../ui/theme/choices.module.css';
import { ThemeCard } from '../../ui/theme/ThemeCard';
import { useTheme } from '../../ui/theme/ThemeProvider';
import { LanguageChoice } from '../general/LanguageChoice';
import { Brand } from './Brand';
import styles from './OnboardingDialog.module.css';
import {
  OnboardingPluginRow,
  resolveOnboardingPluginDescription,
  resolveOnboardingPluginName,
} from './OnboardingPluginRow';
import {
  getInitialOnboardingStep,
  getNextOnboardingStep,
  getOnboardingStepIndex,
  getPreviousOnboardingStep,
  ONBOARDING_STEPS,
  ONBOARDING_THEME_CHOICES,
  type OnboardingStep,
  type PluginPreset,
  selectionFromPreset,
} from './onboardingSteps';

const TEXTS: Record<OnboardingStep, { title: string; line: string }> = {
  language: {
    title: 'pages.onboarding.chooseLanguage',
    line: 'pages.onboarding.chooseLanguageDesc',
  },
  welcome: { title: 'pages.onboarding.welcomeTitle', line: 'pages.onboarding.welcomeDescription' },
  plugins: { title: 'pages.onboarding.choosePlugins', line: 'pages.onboarding.chooseDesc' },
  theme: { title: 'pages.onboarding.chooseTheme', line: 'pages.onboarding.chooseThemeDesc' },
};

interface OnboardingProperties {
  /** If it rejects, the dialog stays open and shows an error. */
  onComplete(input: OnboardingInput): Promise<void>;
}

/** Shown in a new workspace. It can only be completed, not closed. */
export const OnboardingDialog = ({ open, onComplete }: OnboardingProperties & { open: boolean }) =>
  open && <Onboarding onComplete={onComplete} />;

function Onboarding({ onComplete }: OnboardingProperties) {
  const { t, locale } = useLocale();
  const { mode } = useTheme();
  const [step, setStep] = useState(() => getInitialOnboardingStep(hasStoredLocalePreference()));
  const [preset, setPreset] = useState<PluginPreset>('enable-all');
  const [selection, setSelection] = useState(() => selectionFromPreset('enable-all'));
  const [progress, setProgress] = useState<'choosing' | 'saving' | 'failed'>('choosing');
  const consent = useAnalyticsQuestion();
  const isSaving = progress === 'saving';

  async function finish() {
    if (isSaving) return;
    setProgress('saving');
    try {
      if (consent.isAsked) await window.lorewick.analytics.setConsent(consent.shares);
      await onComplete({
        enabledPluginIds: buildEnabledPluginIdsFromSelection([...selection]),
        choosesTools: true,
        locale,
        theme: mode,
      });
    } catch (error) {
      console.error(error);
      setProgress('failed');
    }
  }

  const previous = step === 'welcome' ? undefined : getPreviousOnboardingStep(step);
  const next = getNextOnboardingStep(step);
  const views: Record<OnboardingStep, () => ReactNode> = {
    language: () => <LanguageChoice onChoose={() => setStep('welcome')} />,
    welcome: () => <p className={styles.promise}>{t('pages.onboarding.localFirstDescription')}</p>,
    plugins: () => (
      <Plugins
        preset={preset}
        selection={selection}
        disabled={isSaving}
        onPreset={(chosen) => {
          setPreset(chosen);
          setSelection(selectionFromPreset(chosen));
        }}
        onSelection={setSelection}
      />
    ),
    theme: () => (
      <>
        <Themes />
        {consent.isAsked && (
          <Checkbox
            className={styles.analytics}
            label={t('settings.analytics.share')}
            hint={t('settings.analytics.prompt')}
            checked={consent.shares}
            onChange={consent.setShares}
          />
        )}
      </>
    ),
  };

  return (
    <Dialog
      size="form"
      className={styles.dialog}
      title={
        <Brand
          caption={step === 'language' ? undefined : t('pages.onboarding.welcome', { appName: APP_NAME })}
          line={step === 'language' ? APP_NAME : t('common.tagline')}
        />
      }
      actions={
        step !== 'language' && (
          <div className={styles.footer}>
            {progress === 'failed' && <p role="alert">{t('common.couldNotSave')}</p>}
            {previous && (
              <Button tone="plain" size="large" disabled={isSaving} onClick={() => setStep(previous)}>
                {t('pages.onboarding.back')}
              </Button>
            )}
            <Button
              tone="accent"
              size="large"
              busy={isSaving}
              onClick={() => (next ? setStep(next) : void finish())}
            >
              {t(`pages.onboarding.${next ? 'continue' : isSaving ? 'starting' : 'getStarted'}`)}
            </Button>
          </div>
        )
      }
    >
      <StepIndicator step={step} />
      <Step key={step} title={t(TEXTS[step].title, { appName: APP_NAME })} line={t(TEXTS[step].line)}>
        {views[step]()}
      </Step>
    </Dialog>
  );
}

/** Asks for consent to usage statistics, if the author was never asked. If that is unknown, it doesn't ask. */
function useAnalyticsQuestion() {
  const [isAsked, setAsked] = useState(false);
  const [shares, setShares] = useState(false);
  useEffect(() => {
    window.lorewick.analytics.getConsent().then(
      ({ choiceShown, enabled }) => {
        setAsked(!choiceShown);
        setShares(enabled);
      },
      () => {},
    );
  }, []);
  return { isAsked, shares, setShares };
}

function StepIndicator({ step }: { step: OnboardingStep }) {
  const t = useTranslation();
  return (
    <ol className={styles.steps}>
      {ONBOARDING_STEPS.map((name, index) => (
        <li
          key={name}
          aria-label={`${t('pages.onboarding.step')} ${index + 1}`}
          aria-current={name === step ? 'step' : undefined}
          data-reached={index <= getOnboardingStepIndex(step) || undefined}
        />
      ))}
    </ol>
  );
}

// Defined outside the component: React calls a new `ref` function after every render, which would take the focus again.
const takeFocus = (element: HTMLElement | null) => element?.focus();

/** A step of the dialog. It takes the focus, which may have been on a button of the previous step. */
function Step({ title, line, children }: { title: string; line: string; children: ReactNode }) {
  return (
    <section ref={takeFocus} tabIndex={-1} aria-label={title} className={styles.step}>
      <h3>{title}</h3>
      <p>{line}</p>
      {children}
    </section>
  );
}

function Plugins({
  preset,
  selection,
  disabled,
  onPreset,
  onSelection,
}: {
  preset: PluginPreset;
  selection: ReadonlySet<string>;
  disabled: boolean;
  onPreset(preset: PluginPreset): void;
  onSelection(selection: Set<string>): void;
}) {
  const t = useTranslation();
  const presets = [
    { value: 'enable-all', label: t('pages.onboarding.enableAll') },
    { value: 'disable-all', label: t('pages.onboarding.disableAll') },
    { value: 'custom', label: t('pages.onboarding.custom') },
  ] as const;

  function togglePlugin(id: string, enabled: boolean) {
    const changed = new Set(selection);
    if (enabled) changed.add(id);
    else changed.delete(id);
    onSelection(changed);
  }

  return (
    <>
      <SegmentedControl
        label={t('pages.onboarding.choosePlugins')}
        value={preset}
        onChange={onPreset}
        options={presets}
        className={styles.presets}
      />
      {preset === 'enable-all' && <p className="meta">{t('pages.onboarding.enableAllHint')}</p>}
      <ul className={styles.plugins}>
        {getOnboardingPluginItems().map((item) => (
          <OnboardingPluginRow
            key={item.id}
            item={item}
            name={resolveOnboardingPluginName(item, t)}
            description={resolveOnboardingPluginDescription(item, t)}
            enabled={selection.has(item.id)}
            disabled={disabled || preset !== 'custom'}
            onToggle={togglePlugin}
          />
        ))}
      </ul>
    </>
  );
}

function Themes() {
  const t = useTranslation();
  const { mode, setMode } = useTheme();
  const options = getLocalizedThemeOptions(t).filter(({ value }) => ONBOARDING_THEME_CHOICES.includes(value));
  return (
    <div className={choices.themes}>
      {options.map((option) => (
        <ThemeCard
          key={option.value}
          option={option}
          isChosen={option.value === mode}
          onChoose={() => setMode(option.value)}
        />
      ))}
    </div>
  );
}
