/*
 * Checks where the onboarding starts and that it ends after the theme step.
 */
import { expect, test } from 'vitest';
import {
  getInitialOnboardingStep,
  getNextOnboardingStep,
  getPreviousOnboardingStep,
} from './onboardingSteps';

test('onboarding skips the language step if a language is already selected', () => {
  expect(getInitialOnboardingStep(true)).toBe('welcome');
  // The skipped language step can still be reached by going back.
  expect(getPreviousOnboardingStep('welcome')).toBe('language');
  expect(getNextOnboardingStep('theme')).toBeUndefined();
});
