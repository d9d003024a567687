/*
 * Defines the steps of the onboarding, the themes on offer and the plugins that a preset selects.
 * Going forward and back are lookups in one array, so its order alone decides the path between the
 * steps.
 */
import { getOnboardingPluginItems } from '../../../shared/features/sections';
import type { AppThemeMode } from '../../../shared/themes';

export type OnboardingStep = 'language' | 'welcome' | 'plugins' | 'theme';

export const ONBOARDING_STEPS: readonly OnboardingStep[] = ['language', 'welcome', 'plugins', 'theme'];

export type PluginPreset = 'enable-all' | 'disable-all' | 'custom';

export const ONBOARDING_THEME_CHOICES: readonly AppThemeMode[] = [
  'system',
  'dark',
  'light',
  'atlantic',
  'aegean',
];

export const getInitialOnboardingStep = (languageAlreadySelected: boolean): OnboardingStep =>
  languageAlreadySelected ? 'welcome' : 'language';

export const getOnboardingStepIndex = (step: OnboardingStep): number => ONBOARDING_STEPS.indexOf(step);

/**
 * Reading past the end gives `undefined`, which means that there is no further step: "theme" has
 * index 3, and nothing is at 4.
 */
export const getNextOnboardingStep = (step: OnboardingStep): OnboardingStep | undefined =>
  ONBOARDING_STEPS[getOnboardingStepIndex(step) + 1];

/**
 * For "language" this reads index -1, which is `undefined` too, so there is no way back from it.
 */
export const getPreviousOnboardingStep = (step: OnboardingStep): OnboardingStep | undefined =>
  ONBOARDING_STEPS[getOnboardingStepIndex(step) - 1];

/** The plugins that a preset selects. "custom" starts with all available ones. */
export const selectionFromPreset = (preset: PluginPreset): Set<string> =>
  new Set(
    preset === 'disable-all'
      ? []
      : getOnboardingPluginItems()
          .filter((item) => item.status === 'available')
          .map((item) => item.id),
  );
